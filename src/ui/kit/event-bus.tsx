import {
  type ComponentProps,
  createContext,
  createElement,
  type ElementType,
  type FocusEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { HELD_KEYS } from '@/core/keyboard/held-keys'
import { createEventEmitter, type EventEmitter } from '@/core/messaging/event-emitter'
import { ClassicBackdrop } from './backdrop'
import { View } from './view'

/** An event as the bus hands it on: from an element of the screen, or from the bare body of the page. */
export type BusEvent = Event | SyntheticEvent
/** Names of handler props: "onClick", "onKeyDown". */
type BusEventName = `on${Capitalize<string>}`
type BusListener = (event: BusEvent) => void

interface EventBus extends EventEmitter<Record<string, BusEvent>> {
  /** One emitting function for each event that the provider passes on */
  events: Readonly<Record<string, BusListener>>
}

export const nativeEventOf = (event: BusEvent): Event => ('nativeEvent' in event ? event.nativeEvent : event)

function createEventBus(names: readonly string[]): EventBus {
  const emitter = createEventEmitter<Record<string, BusEvent>>()
  const emitting = (name: string) => [name, (event: BusEvent) => emitter.emit(name, event)] as const
  return Object.assign(emitter, { events: Object.fromEntries(names.map(emitting)) })
}

const EventBusContext = createContext<EventBus | null>(null)

interface EventProviderProps {
  /** Read once, when the provider first draws */
  events: readonly BusEventName[]
  /** Also hears what happens on the bare page, such as a key while nothing has the focus. */
  root?: boolean
  component?: ElementType
  children?: ReactNode
  [prop: string]: unknown
}

/** Turns what bubbles up to its element, also out of portals, into events that any component below can hear. */
function EventProvider({ events, root = false, component = 'div', children, ...rest }: EventProviderProps) {
  const [bus] = useState(() => createEventBus(events))
  useEffect(() => {
    if (!root) return
    const { body } = document
    const listeners = Object.entries(bus.events).map(([name, emit]) => {
      const listener = (event: Event) => {
        if (event.target === body) emit(event)
      }
      return [name.slice(2).toLowerCase(), listener] as const
    })
    for (const [type, listener] of listeners) body.addEventListener(type, listener)
    return () => {
      for (const [type, listener] of listeners) body.removeEventListener(type, listener)
    }
  }, [root, bus])
  // Scroll events don't bubble, so they are caught on their way down.
  const { onScroll: onScrollCapture, ...handlers } = bus.events
  const props = { ...handlers, ...(onScrollCapture && { onScrollCapture }), ...rest }
  return <EventBusContext value={bus}>{createElement(component, props, children)}</EventBusContext>
}

/** Hears an event of the nearest provider while the component is mounted. Without a provider there is silence. */
export function useBusEvent(name: BusEventName, handler: BusListener): void {
  const bus = useContext(EventBusContext)
  // With the drawing, not after it: what can be seen also hears.
  useLayoutEffect(() => bus?.on(name, handler), [bus, name, handler])
}

/** Keeps an event from everybody who would hear it later. */
export function stopEvent<E extends BusEvent>(event: E): E {
  event.stopPropagation()
  if ('nativeEvent' in event) event.nativeEvent.stopImmediatePropagation()
  return event
}

const stopping = <Name extends BusEventName>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, stopEvent])) as Record<Name, typeof stopEvent>

/** Spread over an element's props, this keeps its events to itself. */
export const STOP_DRAG_EVENTS = stopping(
  ...(['onMouseUp', 'onMouseMove', 'onMouseDown'] as const),
  ...(['onTouchEnd', 'onTouchMove', 'onTouchStart'] as const),
)

/** True while the component is mounted: timers ask it before they change state. */
export function useMountedRef(): RefObject<boolean> {
  const mounted = useRef(false)
  useEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  return mounted
}

const NAVIGATION_KEYS = ['Tab', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown']

/** "key" when the keyboard brought the focus: only then is it drawn as a ring. */
export type FocusKind = boolean | 'key'

interface KeyFocusProps {
  mounted: RefObject<boolean>
  setIsFocus: (isFocus: FocusKind) => void
  onFocus?: ((event: FocusEvent) => void) | undefined
}

export function useKeyFocus({ mounted, setIsFocus, onFocus }: KeyFocusProps) {
  return (event: FocusEvent, element?: Element | null) => {
    if (!element || event.target === element) {
      const kind = NAVIGATION_KEYS.some((key) => HELD_KEYS.has(key)) ? 'key' : true
      setTimeout(() => {
        if (mounted.current) setIsFocus(kind)
      })
    }
    onFocus?.(event)
  }
}

const KIT_ROOT_EVENTS = [
  'onClick',
  'onScroll',
  'onKeyDown',
  'onKeyUp',
  'onMouseDown',
  'onTouchStart',
] as const satisfies BusEventName[]

/** Stands once around all screens. */
export function ComponentsRoot({ children, ...rest }: ComponentProps<typeof View>) {
  return (
    <EventProvider events={KIT_ROOT_EVENTS} root component={View} {...rest}>
      <ClassicBackdrop backdropStyle={{ zIndex: 999 }}>{children as ReactNode}</ClassicBackdrop>
    </EventProvider>
  )
}
