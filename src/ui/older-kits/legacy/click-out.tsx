import {
  type ComponentProps,
  createElement,
  type ElementType,
  type Ref,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useRef,
  useState,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useMergedRefs } from '@/core/hooks/refs'

const CLICK_OUT_EVENTS = ['mousedown', 'touchstart', 'focusin', 'keydown', 'wheel'] as const
type ClickOutEvent = (typeof CLICK_OUT_EVENTS)[number]

/** The answer of who leaves an event to those that were opened earlier. */
export const clickoutIgnored = Symbol('clickoutIgnored')

/** Tells whether it took the event. */
type Listener = (event: Event) => boolean

const listeners = new Map<string, Listener[]>()
let lastTaken: Event | undefined

/** One press comes as several events, in this order. */
const PRESS = ['touchstart', 'mousedown', 'focusin']
const PRESS_MS = 500

function isSamePress(event: Event): boolean {
  if (!lastTaken || !PRESS.includes(lastTaken.type)) return false
  const isLaterPart = PRESS.indexOf(event.type) > PRESS.indexOf(lastTaken.type)
  return isLaterPart && event.timeStamp - lastTaken.timeStamp < PRESS_MS
}

/** Asks the newest first: one press outside closes one thing. */
function ask(event: Event) {
  if (isSamePress(event)) return
  if (
    listeners
      .get(event.type)
      ?.toReversed()
      .some((take) => take(event))
  )
    lastTaken = event
}

function listen(type: ClickOutEvent, listener: Listener) {
  const before = listeners.get(type) ?? []
  if (before.length === 0) window.addEventListener(type, ask)
  listeners.set(type, [...before, listener])
  return () => {
    const left = (listeners.get(type) ?? []).filter((other) => other !== listener)
    listeners.set(type, left)
    if (left.length === 0) window.removeEventListener(type, ask)
  }
}

const isOutside = ({ target }: Event) =>
  target !== window && !(target instanceof Element && target.getAttribute('data-transition-scrolled'))

export interface ClickOutProps extends ComponentProps<'div'> {
  onClickOut?: ((event: Event) => unknown) | undefined
  active?: boolean | undefined
  /** Turning the wheel outside counts too. */
  withScroll?: boolean | undefined
  innerRef?: Ref<HTMLDivElement> | undefined
}

/** Hears of presses, focus moves and Escape outside its content, menus and dialogs that this opened included. */
function ClickOutArea({ onClickOut, active = true, withScroll = false, innerRef, ref, ...rest }: ClickOutProps) {
  const [inside] = useState(() => new WeakSet<Event>())
  const mark = (event: SyntheticEvent) => void inside.add(event.nativeEvent)
  const take = useStableCallback((event: Event) => {
    const counts =
      event.type === 'keydown'
        ? (event as KeyboardEvent).key === 'Escape' && !event.defaultPrevented
        : isOutside(event) && !inside.has(event)
    return counts && onClickOut?.(event) !== clickoutIgnored
  })
  useEffect(() => {
    if (!active) return
    const types = CLICK_OUT_EVENTS.filter((type) => type !== 'wheel' || withScroll)
    const stops = types.map((type) => listen(type, take))
    return () => {
      for (const stop of stops) stop()
    }
  }, [active, withScroll, take])
  return (
    <div
      {...rest}
      ref={useMergedRefs(ref, innerRef)}
      onMouseDownCapture={mark}
      onTouchStartCapture={mark}
      onFocusCapture={mark}
      onWheelCapture={mark}
    />
  )
}

/** Stops events before React hears of them, and so before any listener of the window does. */
export function useStoppedEvents(
  element: RefObject<HTMLElement | null>,
  types: string,
  action: (event: Event) => void = (event) => event.stopPropagation(),
): void {
  const act = useStableCallback(action)
  useEffect(() => {
    const node = element.current
    const names = types.split(' ').filter(Boolean)
    for (const name of names) node?.addEventListener(name, act)
    return () => {
      for (const name of names) node?.removeEventListener(name, act)
    }
  }, [element, types, act])
}

interface StopPropagationProps {
  stopPropagation?: string | readonly string[] | undefined
  /** In place of stopping the event */
  action?: ((event: Event) => void) | undefined
  component?: ElementType | undefined
  [prop: string]: unknown
}

function StopPropagation({ stopPropagation = '', action, component = 'div', ...rest }: StopPropagationProps) {
  const element = useRef<HTMLElement>(null)
  useStoppedEvents(element, [stopPropagation].flat().join(' '), action)
  return createElement(component, { ...rest, ref: element })
}

export const ClickOut = Object.assign(ClickOutArea, {
  displayName: 'ClickOut',
  /** What happens inside it is outside of nothing. */
  Prevent: (props: StopPropagationProps) => <StopPropagation {...props} stopPropagation={CLICK_OUT_EVENTS} />,
})
