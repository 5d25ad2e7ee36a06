import {
  type CSSProperties,
  createContext,
  type ElementType,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { type BackdropOptions, useClassicBackdrop } from '../../kit/backdrop'
import { STOP_DRAG_EVENTS } from '../../kit/event-bus'
import { useThemeClass } from '../../kit/theme-class'
import type { TransitionPresetName } from '../../kit/transition/presets'
import { restingRect } from '../../kit/transition/runner'
import { ClassicTransition, type ClassicTransitionProps } from '../../kit/transition/transition'
import type { TransitionHandle } from '../../kit/transition/use-transition'
import { View } from '../../kit/view'
import type { StyleValue } from '../../style/style-values'
import { type ClosingRules, useClosing, useInsideEvents } from './closing'
import { DialogAnchor, DialogToggle } from './dialog-anchor'
import { DialogArrow } from './dialog-arrow'
import {
  DialogContext,
  DialogProvider,
  DialogRootContext,
  DialogRootProvider,
  dialogFromProvider,
} from './dialog-provider'
import { type DialogInstance, type DialogSettings, type DialogState, withAnchor, withDialog } from './dialog-state'
import { FocusTrap } from './focus-trap'
import { placementTransform } from './placement'
import { ScreenBoundaries, type ScreenShift } from './screen-boundaries'

const DIALOG_Z_INDEX = 1000

const ParentContext = createContext<DialogInstance | null>(null)

type AnchorLength = boolean | number | ((anchorLength: number) => number) | undefined

export interface ClassicDialogProps extends DialogSettings, ClosingRules {
  dialog?: DialogState | undefined
  top?: number | string | undefined
  left?: number | string | undefined
  zIndex?: number | undefined
  /** Pixels kept free at the edges of the window */
  screenMargin?: number | undefined
  /** True: as wide as the anchor. */
  dynamicWidth?: AnchorLength
  dynamicHeight?: AnchorLength
  fallbackWidth?: number | undefined
  style?: StyleValue
  styleRight?: StyleValue
  containerStyle?: StyleValue
  transition?: TransitionPresetName | 'none' | undefined
  transitionProps?: Partial<ClassicTransitionProps> | undefined
  transitionFn?: ClassicTransitionProps['transition']
  withArrow?: boolean | undefined
  arrowSize?: number | undefined
  arrowStyle?: CSSProperties | undefined
  withBackdrop?: boolean | undefined
  withoutBackdropMouseEvents?: boolean | undefined
  noAutoFocus?: boolean | undefined
  /** Lets pointer events inside the dialog reach what is around it. */
  notIsolated?: boolean | undefined
  openOnMount?: boolean | undefined
  withHiddenParent?: boolean | undefined
  component?: ElementType | undefined
  /** For a box component of the caller's own */
  boxProps?: object | undefined
  updateOnChange?: unknown
  updateOnChanges?: readonly unknown[] | undefined
  children?: ReactNode
  [prop: string]: unknown
}

/** Where a dialog that would leave the window on one side goes instead. */
const FLIPPED: Readonly<Record<string, string>> = {
  left: 'right',
  right: 'left',
  leftTopRightTop: 'rightTopLeftTop',
  rightTopLeftTop: 'leftTopRightTop',
}

function anchoredLength(rule: AnchorLength, length: number): number | undefined {
  if (rule === undefined || rule === false) return undefined
  if (typeof rule === 'function') return rule(length)
  return length + (rule === true ? 0 : rule)
}

function containerStyleOf(props: ClassicDialogProps, dialog: DialogState, placement: string | undefined): StyleValue {
  const { top, left, zIndex = DIALOG_Z_INDEX, screenMargin = 8, dynamicWidth, dynamicHeight, fallbackWidth = 0 } = props
  const rect = dialog.anchor && restingRect(dialog.anchor)
  return [
    {
      position: 'absolute',
      zIndex: zIndex || 42,
      top: top ?? dialog.position.top,
      left: left ?? dialog.position.left,
      transform: placementTransform(placement),
      maxWidth: `calc(100vw - ${2 * screenMargin}px)`,
      maxHeight: `calc(100vh - ${2 * screenMargin}px)`,
      width: anchoredLength(dynamicWidth, rect?.width || fallbackWidth),
      height: anchoredLength(dynamicHeight, rect?.height ?? 0),
    },
    props.containerStyle,
  ]
}

/** The dialog as others see it; the object stays the same while the component is mounted. */
function useInstance(props: ClassicDialogProps, dialog: DialogState | null, transition: TransitionRef): DialogInstance {
  const latest = useLatestRef({ props, dialog })
  const [instance] = useState((): DialogInstance => {
    const childDialogs = new Set<DialogInstance>()
    return {
      get settings() {
        return latest.current.props
      },
      get isOpen() {
        return latest.current.dialog?.isOpen ?? false
      },
      get transition() {
        return transition.current
      },
      childDialogs,
      registerChildDialog: (child) => void childDialogs.add(child),
      unregisterChildDialog: (child) => void childDialogs.delete(child),
      hide: () => latest.current.dialog?.hide(),
      show: () => latest.current.dialog?.show(),
    }
  })
  return instance
}
type TransitionRef = { current: TransitionHandle | null }

interface OpenDialogProps {
  props: ClassicDialogProps
  dialog: DialogState
  instance: DialogInstance
  transition: TransitionRef
  placement: string | undefined
  flip: (shift: ScreenShift) => ScreenShift
}

function Backdrop({ withoutMouseEvents }: BackdropOptions) {
  useClassicBackdrop({ withoutMouseEvents })
  return null
}

function OpenDialog({ props, dialog, instance, transition, placement, flip }: OpenDialogProps) {
  const { marks, isInside } = useInsideEvents()
  useClosing(props, dialog, instance, isInside)
  const theme = useThemeClass()
  const { screenMargin = 8, transition: preset = 'slideFadeTopSmall', component = ScreenBoundaries } = props
  const updatePosition = useStableCallback(dialog.updatePosition)
  const isFirst = useRef(true)
  useEffect(() => {
    window.addEventListener('resize', updatePosition)
    return () => window.removeEventListener('resize', updatePosition)
  }, [updatePosition])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another placement is another position.
  useEffect(() => {
    if (!isFirst.current) updatePosition()
    isFirst.current = false
  }, [placement, updatePosition])

  useEffect(() => {
    if (!dialog.isHidden) return
    const handle = transition.current
    handle?.runLeave()
    return () => handle?.runEnter()
  }, [dialog.isHidden, transition])

  const { arrowSize, arrowStyle, withArrow, withBackdrop, updateOnChange, updateOnChanges } = props
  const content = withArrow ? (
    <DialogArrow placement={placement} arrowStyle={arrowStyle} {...(arrowSize && { size: arrowSize })}>
      {props.children}
    </DialogArrow>
  ) : (
    props.children
  )
  return (
    <ClassicTransition
      ref={transition}
      delay={1}
      disabled={preset === 'none'}
      transition={props.transitionFn}
      {...(preset !== 'none' && { name: preset })}
      {...props.transitionProps}
    >
      <View
        component={FocusTrap}
        noAutoFocus={props.noAutoFocus ?? false}
        data-dialog=""
        style={containerStyleOf(props, dialog, placement)}
        {...(!props.notIsolated && STOP_DRAG_EVENTS)}
        {...marks}
      >
        <View
          component={component as typeof ScreenBoundaries}
          className={theme}
          margin={screenMargin}
          onScreenUpdate={flip}
          updateOnChange={updateOnChange}
          updateOnChanges={updateOnChanges ?? []}
          style={['relative', props.style]}
          styleRight={props.styleRight}
          {...props.boxProps}
        >
          {withBackdrop && <Backdrop withoutMouseEvents={props.withoutBackdropMouseEvents} />}
          <ParentContext value={instance}>{content}</ParentContext>
        </View>
      </View>
    </ClassicTransition>
  )
}

/** Shows its content over the screen while its state is open, beside what it belongs to. */
export function ClassicDialog(props: ClassicDialogProps) {
  const provided = useContext(DialogContext)
  const dialog = props.dialog ?? provided
  const parent = useContext(ParentContext)
  const root = useContext(DialogRootContext)
  const transition = useRef<TransitionHandle>(null)
  const [flipped, setFlipped] = useState<string>()
  const placement = flipped ?? props.placement
  const instance = useInstance({ ...props, placement }, dialog, transition)
  const isOpen = dialog?.isOpen ?? false

  const attach = dialog?.attachDialog
  useLayoutEffect(() => attach?.(instance), [attach, instance])
  useEffect(() => {
    parent?.registerChildDialog(instance)
    return () => parent?.unregisterChildDialog(instance)
  }, [parent, instance])
  const openOnMount = useRef(props.openOnMount ? dialog?.open : undefined)
  useEffect(() => openOnMount.current?.(), [])
  useEffect(() => {
    if (!isOpen || !props.withHiddenParent) return
    parent?.hide()
    return () => parent?.show()
  }, [isOpen, props.withHiddenParent, parent])

  function flip(shift: ScreenShift): ScreenShift {
    const other = placement && FLIPPED[placement]
    if (shift.left === 0 || !other) return shift
    setFlipped(other)
    return { left: 0, top: shift.top }
  }
  if (!dialog || !isOpen) return null
  return createPortal(
    <OpenDialog {...{ props, dialog, instance, transition, placement, flip }} />,
    root ?? document.body,
  )
}

ClassicDialog.Anchor = DialogAnchor
ClassicDialog.Toggle = DialogToggle
ClassicDialog.Provider = Object.assign(DialogProvider, { hook: dialogFromProvider })
ClassicDialog.RootProvider = DialogRootProvider
ClassicDialog.withDialog = withDialog
ClassicDialog.withAnchor = withAnchor
ClassicDialog.zIndex = DIALOG_Z_INDEX
