/*
 * Gives one element the behaviour of a button, whatever tag it is drawn as. Pointer, mouse and key
 * events arrive at the handlers at the end of `ClassicButtonBase`. A key press is turned into a
 * real click by `clickByKey`, so mouse and keyboard share the path through `click`. `useLongPress`
 * keeps a timer and a flag in refs, and `click` reads that flag to swallow the click that ends a
 * long press.
 */
import {
  createElement,
  type ElementType,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useRef,
} from 'react'
import { isTextEntryTarget } from '@/core/keyboard/streams'

/**
 * In milliseconds.
 */
const LONG_PRESS_DELAY = 500

type Handler<E> = ((event: E) => unknown) | undefined

export interface ClassicButtonBaseProps {
  component?: ElementType | undefined
  asLabel?: boolean | undefined
  type?: string | undefined
  tabIndex?: number | undefined
  role?: string | undefined
  disabled?: boolean | undefined
  onPress?: Handler<MouseEvent>
  onLongPress?: Handler<PointerEvent>
  onDoublePress?: Handler<MouseEvent>
  onClick?: Handler<MouseEvent>
  onDoubleClick?: Handler<MouseEvent>
  onKeyDown?: Handler<KeyboardEvent>
  onPointerDown?: Handler<PointerEvent>
  onPointerUp?: Handler<PointerEvent>
  onPointerMove?: Handler<PointerEvent>
  children?: ReactNode
  [prop: string]: unknown
}

// Buttons may lie inside each other: one key press is one click.
const handledKeys = new WeakSet<Event>()

function clickByKey(event: KeyboardEvent, isNative: boolean): void {
  const { key, nativeEvent, target } = event
  // Enter is left to elements other than the plain div, since a real button already clicks on
  // Enter and would otherwise do so twice.
  const isPress = key === ' ' || (key === 'Enter' && !isNative)
  // Text fields inside a button keep their spaces and line ends. The same native event bubbles to
  // outer buttons, which find it in `handledKeys` and leave it alone.
  if (!isPress || handledKeys.has(nativeEvent) || isTextEntryTarget(nativeEvent)) return
  handledKeys.add(nativeEvent)
  event.preventDefault()
  if (target instanceof HTMLElement) target.click()
}

function useLongPress(onLongPress: Handler<PointerEvent>) {
  const press = useRef<{ x: number; y: number; timer: ReturnType<typeof setTimeout> }>(null)
  // Outlives the timer on purpose: the click comes after the pointer is released, and `click`
  // resets the flag.
  const hasFired = useRef(false)
  const cancel = () => {
    clearTimeout(press.current?.timer)
    press.current = null
  }
  return {
    hasFired,
    cancel,
    start(event: PointerEvent) {
      if (!onLongPress) return
      event.preventDefault()
      cancel()
      const timer = setTimeout(() => {
        press.current = null
        hasFired.current = true
        onLongPress(event)
      }, LONG_PRESS_DELAY)
      press.current = { x: event.clientX, y: event.clientY, timer }
    },
    move({ clientX, clientY }: PointerEvent) {
      // Movement by a single pixel ends the long press.
      if (press.current && (clientX !== press.current.x || clientY !== press.current.y)) cancel()
    },
  }
}

/** A bare element that can be pressed, also long and twice, by pointer and keyboard. */
export function ClassicButtonBase({
  component,
  asLabel = false,
  type,
  tabIndex,
  role,
  disabled = false,
  onPress,
  onLongPress,
  onDoublePress,
  onClick,
  onDoubleClick,
  onKeyDown,
  onPointerDown,
  onPointerUp,
  onPointerMove,
  // Toggles hand their dialog on, for those that read it.
  dialog: _dialog,
  ...rest
}: ClassicButtonBaseProps) {
  const longPress = useLongPress(disabled ? undefined : onLongPress)
  // An explicit `component` wins over `asLabel`, and that wins over `type`. Only the div gets the
  // role of a button by default.
  const element = component ?? (asLabel ? 'label' : type === 'submit' ? 'button' : 'div')
  const isPlain = element === 'div'
  const focusable = asLabel ? undefined : disabled ? -1 : 0

  // A button that is busy keeps the focus, which a disabled element would lose.
  const isBusy = Boolean(rest['aria-busy'])
  const submits = element === 'button' && type === 'submit'

  function click(event: MouseEvent) {
    // A busy submit button has no real `disabled` attribute, so sending the form is stopped here.
    if (submits && disabled) event.preventDefault()
    // After a long press neither `onPress` nor the click handlers of outer elements run. `onClick`
    // still does, also when disabled.
    if (longPress.hasFired.current) event.stopPropagation()
    else if (!disabled) onPress?.(event)
    longPress.hasFired.current = false
    onClick?.(event)
  }
  return createElement(element, {
    ...rest,
    type,
    // Only the real attribute keeps the form from being sent, also by Enter in a field.
    ...(submits && disabled && !isBusy && { disabled }),
    role: role ?? (isPlain ? 'button' : undefined),
    tabIndex: tabIndex ?? focusable,
    'aria-disabled': disabled || undefined,
    onClick: click,
    onDoubleClick(event: MouseEvent) {
      if (!disabled) onDoublePress?.(event)
      onDoubleClick?.(event)
    },
    onKeyDown(event: KeyboardEvent) {
      clickByKey(event, !isPlain)
      onKeyDown?.(event)
    },
    onPointerDown(event: PointerEvent) {
      if (!disabled) onPointerDown?.(event)
      // Needs no check of its own: when disabled, `useLongPress` was given no handler and `start`
      // returns at once.
      longPress.start(event)
    },
    onPointerMove(event: PointerEvent) {
      longPress.move(event)
      onPointerMove?.(event)
    },
    onPointerUp(event: PointerEvent) {
      longPress.cancel()
      if (!disabled) onPointerUp?.(event)
    },
  })
}
ClassicButtonBase.displayName = 'Button'
