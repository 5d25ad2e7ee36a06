import { HELD_KEYS } from '@/core/keyboard/held-keys'

/** No mouse's wheel turns by less. */
export const WHEEL_NOTCH = 50

/** How browsers count the way of two fingers on a trackpad: with this, the scene follows them exactly. */
const PIXELS_PER_DOUBLING = 100 * Math.LN2

export const trackpadZoom = (pixels: number) => 2 ** (-pixels / PIXELS_PER_DOUBLING)

/** Browsers report fingers that part on a trackpad as a wheel with Ctrl, though nobody holds that key. */
export const isTrackpadPinch = ({ ctrlKey, deltaMode, deltaY }: WheelEvent) =>
  ctrlKey && !HELD_KEYS.has('Control') && deltaMode === WheelEvent.DOM_DELTA_PIXEL && Math.abs(deltaY) < WHEEL_NOTCH

/** Safari's own event, for two fingers on a trackpad and on the screen alike */
interface GestureEvent extends Event {
  /** Since the gesture began */
  readonly scale: number
  readonly clientX: number
  readonly clientY: number
}

/** Safari alone reports a pinch in events of its own. With this, the element hears of it as in other browsers. */
export function hearTrackpadPinches(element: HTMLElement, signal: AbortSignal): void {
  let fingersOnScreen = 0
  let lastScale = 1
  const countFingers = ({ touches }: TouchEvent) => {
    fingersOnScreen = touches.length
  }
  const tellAsWheel = (event: Event) => {
    if (fingersOnScreen > 0) return
    const { type, scale, clientX, clientY } = event as GestureEvent
    const growth = type === 'gesturestart' ? 1 : scale / lastScale
    lastScale = scale
    // An element inside this one has heard it.
    if (event.defaultPrevented) return
    const deltaY = -Math.log2(growth) * PIXELS_PER_DOUBLING
    const wheel = new WheelEvent('wheel', { ctrlKey: true, deltaY, clientX, clientY, cancelable: true })
    // Else the browser enlarges the whole window.
    if (!element.dispatchEvent(wheel)) event.preventDefault()
  }
  for (const type of ['touchstart', 'touchend', 'touchcancel'] as const)
    element.addEventListener(type, countFingers, { signal, capture: true, passive: true })
  for (const type of ['gesturestart', 'gesturechange', 'gestureend'])
    element.addEventListener(type, tellAsWheel, { signal, passive: false })
}
