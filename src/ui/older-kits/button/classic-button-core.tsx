/*
 * Draws a button whose look follows its state and which shows a spinner while it is loading.
 * `ClassicButtonCore` splits the variants from the other props, then gathers the state from the
 * press, hover and focus hooks and the caller's flags. `stylesInState` turns look, caller's styles
 * and state into one style for the box and one for the text. `PressableView` does the actual
 * pressing, and the text style also goes down through a context to whatever lies inside.
 */
import {
  type ComponentType,
  createContext,
  createElement,
  type ElementType,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react'
import { usePress } from '../../kit/button/press'
import type { FocusKind } from '../../kit/event-bus'
import { ClassicTransition } from '../../kit/transition/transition'
import { View } from '../../kit/view'
import { styledElement } from '../../style/engine'
import type { StyleValue } from '../../style/style-values'
import { ClassicLoading } from '../classic-loading'
import { useHoverAndFocus } from '../hover-and-focus'
import { ClassicButtonBase, type ClassicButtonBaseProps } from './classic-button-base'
import { type ClassicVariantProps, classicButtonLook, parseClassicVariants } from './classic-looks'

type StyleLayer =
  | 'style'
  | 'textStyle'
  | 'hoverStyle'
  | 'focusStyle'
  | 'keyFocusStyle'
  | 'pressedStyle'
  | 'loadingStyle'
  | 'hoverTextStyle'
  | 'focusTextStyle'
  | 'pressedTextStyle'
/**
 * Each of the ten layers gives three props, such as `hoverStyle`, `hoverStyleLeft` and
 * `hoverStyleRight`.
 */
type LayerProps = { [Name in StyleLayer | `${StyleLayer}Left` | `${StyleLayer}Right`]?: StyleValue }

export type ButtonText = ReactNode | ((props: object) => ReactNode)

export interface ClassicButtonProps
  extends ClassicButtonBaseProps,
    LayerProps,
    Omit<ClassicVariantProps, 'outlineFocus'> {
  isLoading?: boolean | undefined
  loading?: boolean | undefined
  /** Looks enabled, does nothing. */
  inert?: boolean | undefined
  /** False leaves the ring of a focused button inside its edge. */
  outlineFocus?: boolean | undefined
  isHover?: boolean | undefined
  text?: ButtonText
  textComponent?: ElementType | undefined
  beforeChildren?: ReactNode
  renderChildren?: ((state: { isHover: boolean }) => ReactNode) | undefined
  loadingText?: ReactNode
  loadingViewStyle?: StyleValue
  showLoadingOverlay?: boolean | undefined
  /** Further props while the button is pressed */
  pressedProps?: object | undefined
}

/** A quick click is seen, too. */
const PRESS_MIN_DURATION = 100

/**
 * The pressed look starts at once and ends when the pointer is released or cancelled anywhere in
 * the document, since the pointer may have left the button by then. `release` holds the clean-up
 * of the latest press.
 */
function usePressedLook(): [isPressed: boolean, press: () => void] {
  const [isPressed, setIsPressed] = useState(false)
  const release = useRef<() => void>(undefined)
  // Clears the timer and the document listeners when the button unmounts during a press.
  useEffect(() => () => release.current?.(), [])
  function press() {
    // A second press within the minimum time must drop the timer of the first, or that would end
    // the new look too early.
    release.current?.()
    const start = performance.now()
    let timer: ReturnType<typeof setTimeout> | undefined
    const events = ['pointerup', 'pointercancel'] as const
    const stop = () => {
      clearTimeout(timer)
      for (const type of events) document.removeEventListener(type, finish)
    }
    const finish = () => {
      stop()
      // Waits for what is left of the minimum: a release after 30 ms keeps the look for 70 ms
      // more, and one after 250 ms ends it without further delay.
      timer = setTimeout(() => setIsPressed(false), Math.max(0, PRESS_MIN_DURATION - (performance.now() - start)))
    }
    for (const type of events) document.addEventListener(type, finish)
    release.current = stop
    setIsPressed(true)
  }
  return [isPressed, press]
}

/** A text in the button's text style, or whatever a function or component makes of it. */
export function renderText(
  text: ButtonText,
  { textComponent, ...props }: { textComponent?: ElementType; style?: StyleValue },
) {
  // The component wins over `text` and gets only the remaining props, here the style.
  if (textComponent) return createElement(textComponent, props)
  return View.Text.invoke(text as ReactNode, props as object)
}

interface OverlayProps {
  style: StyleValue
  textStyle: StyleValue
  text: ReactNode
}

function LoadingOverlay({ style, textStyle, text }: OverlayProps) {
  return (
    <ClassicTransition>
      <View style={['absolute absolute-fill flex-center', style]}>
        <ClassicLoading style={textStyle} />
        {text && <View.Text style={[textStyle, 'ml-5']}>{text}</View.Text>}
      </View>
    </ClassicTransition>
  )
}

/** Icons take the colours that the text has in each state. */
export const ButtonTextStyleContext = createContext<StyleValue>(null)

const PressableView = styledElement(ClassicButtonBase as ComponentType<ClassicButtonBaseProps>)

interface ButtonStates {
  readonly inert: boolean
  readonly isFocus: FocusKind
  readonly isHovered: boolean
  readonly isPressed: boolean
  readonly isLoading: boolean
}

/** The caller's styles lie over the button's own, and each state over the one at rest. */
function stylesInState(
  given: ClassicButtonProps,
  look: ReturnType<typeof classicButtonLook>,
  { inert, isFocus, isHovered, isPressed, isLoading }: ButtonStates,
) {
  // From bottom to top: the look's own style, then the caller's left, plain and right ones.
  // `loadingStyle` comes from the caller alone.
  const layer = (name: StyleLayer): StyleValue => [
    name !== 'loadingStyle' && look[name],
    given[`${name}Left`],
    given[name],
    given[`${name}Right`],
  ]
  // Later entries lie over earlier ones, so pressed covers hover and hover covers focus.
  // `loadingStyle` stands outside the `inert` check because a loading button is itself inert and
  // would otherwise never show it.
  const style = [
    'relative',
    layer('style'),
    !inert && [
      isFocus && layer('focusStyle'),
      isFocus === 'key' && layer('keyFocusStyle'),
      isHovered && layer('hoverStyle'),
      isPressed && layer('pressedStyle'),
    ],
    isLoading && layer('loadingStyle'),
  ]
  // Here focus lies over hover, the other way round than for the box.
  const textStyle = [
    layer('textStyle'),
    !inert && [
      isHovered && layer('hoverTextStyle'),
      isFocus && layer('focusTextStyle'),
      isPressed && layer('pressedTextStyle'),
    ],
  ]
  return { style, textStyle }
}

/** The button of the older screens: a look for each state, a text, and a spinner while a press is being carried out. */
export function ClassicButtonCore(props: ClassicButtonProps) {
  const [parsed, variants] = parseClassicVariants(props as object)
  // `loading` counts only while `isLoading` is undefined, so `isLoading={false}` wins over
  // `loading`. Both are taken out and don't reach the element.
  const { loading, isLoading: givenLoading = loading, ...given } = parsed as ClassicButtonProps
  const [isPressed, press] = usePressedLook()
  const { press: onPress, isPending } = usePress<MouseEvent>({ onPress: given.onPress, inert: Boolean(given.inert) })
  const isLoading = Boolean(givenLoading || isPending)
  // Loading blocks the button, but the look is told only about the caller's own `disabled`.
  const disabled = Boolean(given.disabled || isLoading)
  const inert = Boolean(given.inert || isLoading)

  // While pressed, `pressedProps` replace props of the same name, text and styles among them.
  // `disabled`, `inert` and `onPress` were read from `given` before this and don't change with the
  // press.
  const {
    text,
    textComponent,
    beforeChildren,
    renderChildren,
    loadingText,
    loadingViewStyle,
    showLoadingOverlay = true,
    pressedProps,
    isHover: isHoverGiven,
    inert: _inert,
    children,
    ...rest
  } = { ...given, ...(isPressed && given.pressedProps) } as ClassicButtonProps
  const { isHover, isFocus, handlers } = useHoverAndFocus(rest as Parameters<typeof useHoverAndFocus>[0])

  const box = variants.plain || variants.outline
  // False always turns the ring off and true always turns it on. When the prop is left out, plain
  // and outline buttons have a ring and others don't.
  const ring = props.outlineFocus !== false && Boolean(props.outlineFocus || box)
  const look = classicButtonLook({ ...variants, disabled: Boolean(given.disabled), ring }, inert)
  const isShownHovered = Boolean(isHover || isHoverGiven)
  const states = { inert, isFocus, isHovered: isShownHovered, isPressed, isLoading }
  const { style, textStyle } = stylesInState(rest, look, states)
  const hasOverlay = isLoading && showLoadingOverlay
  // Drops the layer props, which are already merged into `style` and `textStyle`: `style`,
  // `hoverStyle` and `focusTextStyleLeft` go, while `tabIndex` stays.
  const elementProps = Object.fromEntries(
    Object.entries(rest).filter(([name]) => !/Style(Left|Right)?$|^style/.test(name)),
  )
  return (
    <PressableView
      {...elementProps}
      data-loading={hasOverlay || undefined}
      disabled={disabled}
      aria-busy={isLoading || undefined}
      style={style}
      onPress={onPress}
      {...handlers}
      onPointerDown={(event: PointerEvent) => {
        // The base calls this handler only when the button is not disabled, so a disabled or
        // loading button never starts the pressed look.
        press()
        rest.onPointerDown?.(event)
      }}
    >
      {hasOverlay && <LoadingOverlay style={loadingViewStyle} textStyle={textStyle} text={loadingText} />}
      <ButtonTextStyleContext value={textStyle}>
        {beforeChildren}
        {renderText(text, { style: textStyle, ...(textComponent && { textComponent }) })}
        {children}
        {renderChildren?.({ isHover: isShownHovered })}
      </ButtonTextStyleContext>
    </PressableView>
  )
}
