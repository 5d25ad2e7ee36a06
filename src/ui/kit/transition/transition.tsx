import { cloneElement, type ElementType, isValidElement, type ReactElement, type ReactNode, type Ref } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import {
  TRANSITION_CLASSES,
  TRANSITION_PRESETS,
  type TransitionPreset,
  type TransitionPresetName,
  type TransitionStyle,
} from './presets'
import { classLook, inlineLook, type Phase, type PhaseEvents } from './runner'
import { type TransitionHandle, type TransitionProps, useTransition } from './use-transition'

type Named<Name> = Name | ((phase: Phase) => Name)

interface CommonProps<Name> extends TransitionProps {
  /** Without a name, elements fade. */
  name?: Named<Name> | undefined
  enterName?: Named<Name> | undefined
  leaveName?: Named<Name> | undefined
  disabled?: boolean | ((element: HTMLElement) => boolean) | undefined
  /** Drawn around the child, with all further props; without it the child alone is drawn and must take a ref. */
  component?: ElementType | undefined
  children?: ReactNode
  ref?: Ref<TransitionHandle>
  [prop: string]: unknown
}

const resolveName = <Name,>(name: Named<Name> | undefined, phase: Phase): Name | undefined =>
  typeof name === 'function' ? (name as (phase: Phase) => Name)(phase) : name

const isDisabled = (disabled: CommonProps<string>['disabled'], element: HTMLElement) =>
  typeof disabled === 'function' ? disabled(element) : Boolean(disabled)

interface FrameProps {
  component: ElementType | undefined
  elementRef: (element: HTMLElement | null) => void
  children: ReactNode
  [prop: string]: unknown
}

function Frame({ component: Component, elementRef, children, ...rest }: FrameProps) {
  const child = isValidElement(children) ? (children as ReactElement<{ ref?: Ref<HTMLElement> }>) : null
  const childRef = useMergedRefs(elementRef, child?.props.ref)
  if (Component) {
    return (
      <Component {...rest} ref={elementRef}>
        {children}
      </Component>
    )
  }
  return child ? cloneElement(child, { ...rest, ref: childRef }) : children
}

export interface ClassicTransitionProps extends CommonProps<TransitionPresetName> {
  custom?: TransitionPreset | ((phase: Phase) => TransitionPreset) | undefined
  /** Wins over every name. */
  transition?: ((phase: Phase) => TransitionPreset) | undefined
  /** Milliseconds before the element enters; until then it can't be seen. */
  delay?: number | undefined
  nodeStyle?: TransitionStyle | undefined
}

/** Animates its child in and out with inline styles. */
export function ClassicTransition({
  name,
  enterName,
  leaveName,
  custom,
  transition,
  delay,
  nodeStyle,
  disabled,
  component,
  children,
  ref,
  noEnter,
  noLeave,
  onEnter,
  onEnterDone,
  onLeave,
  onLeaveDone,
  changesLayout,
  ...rest
}: ClassicTransitionProps) {
  function presetOf(phase: Phase): TransitionPreset {
    const phaseName = resolveName(phase === 'enter' ? enterName : leaveName, phase)
    return (
      transition?.(phase) ??
      (phaseName && TRANSITION_PRESETS[phaseName]) ??
      (typeof custom === 'function' ? custom(phase) : custom) ??
      TRANSITION_PRESETS[resolveName(name, phase) ?? 'fade'] ??
      TRANSITION_PRESETS.fade
    )
  }
  const setNode = useTransition(
    {
      ...{ noEnter, noLeave, onEnter, onEnterDone, onLeave, onLeaveDone, changesLayout, delay },
      lookOf: (phase, element) =>
        isDisabled(disabled, element) ? null : inlineLook(presetOf(phase), phase, nodeStyle),
    },
    ref,
  )
  return (
    <Frame {...rest} component={component} elementRef={setNode}>
      {children}
    </Frame>
  )
}

const Fade = (props: ClassicTransitionProps) => <ClassicTransition {...props} name="fade" />
const FadeIn = (props: ClassicTransitionProps) => <ClassicTransition {...props} name="fade" noLeave />
ClassicTransition.Fade = Fade
ClassicTransition.FadeIn = FadeIn

export interface CssTransitionProps extends CommonProps<string> {
  /** A set of class names of the caller's own */
  custom?: string | undefined
  /** True draws a "div" around the child, an element type that type. */
  wrap?: boolean | ElementType | undefined
  onEnterActive?: PhaseEvents['onStart']
  onLeaveActive?: PhaseEvents['onStart']
}

/**
 * Animates its child in and out by the name of a move, or with class names of the caller's: the set's name, the phase,
 * and "active" for its end.
 */
export function CssTransition({
  name,
  enterName,
  leaveName,
  custom,
  wrap,
  disabled,
  component,
  children,
  ref,
  noEnter,
  noLeave,
  onEnter,
  onEnterActive,
  onEnterDone,
  onLeave,
  onLeaveActive,
  onLeaveDone,
  changesLayout,
  ...rest
}: CssTransitionProps) {
  function lookOf(phase: Phase) {
    const set =
      resolveName(phase === 'enter' ? enterName : leaveName, phase) ?? custom ?? resolveName(name, phase) ?? 'fade'
    const preset = TRANSITION_CLASSES[set]
    return preset ? inlineLook(preset, phase) : classLook(set, phase)
  }
  const setNode = useTransition(
    {
      ...{ noEnter, noLeave, onEnter, onEnterActive, onEnterDone, onLeave, onLeaveActive, onLeaveDone, changesLayout },
      lookOf: (phase, element) => (phase === 'enter' && isDisabled(disabled, element) ? null : lookOf(phase)),
    },
    ref,
  )
  return (
    <Frame {...rest} component={wrap === true ? 'div' : wrap || component} elementRef={setNode}>
      {children}
    </Frame>
  )
}
CssTransition.Fade = (props: CssTransitionProps) => <CssTransition {...props} name="fade" />
CssTransition.styles = TRANSITION_CLASSES
CssTransition.FadeIn = (props: CssTransitionProps) => <CssTransition {...props} name="fade" noLeave />
