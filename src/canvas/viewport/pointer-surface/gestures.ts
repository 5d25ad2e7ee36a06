import { mouseClientPoint } from '@/core/geometry/event-points'
import { matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { hasEventMark, markEvent } from '@/core/messaging/event-marks'
import { tellPageToolStop } from '../tool-events'
import type { PlaygroundGestureEvent } from './gesture-events'
import { axisDistance, type Interruption, JITTER, type PointerSurface } from './pointer-surface'

/** What a press has begun. It ends in one of two ways, and then must leave nothing behind but its result. */
export interface DragGesture {
  readonly move?: ((at: PlaygroundGestureEvent) => void) | undefined
  /** The pointer was let go; there is no last move when it never moved. */
  readonly commit: (last: PlaygroundGestureEvent | undefined) => void
  /** Escape, a second finger, or a drag too short to be meant */
  readonly cancel?: (() => void) | undefined
  /** By default the gesture is cancelled. */
  readonly interrupt?: ((why: Interruption) => void) | undefined
}

export interface DragOptions {
  /** Pixels along either axis that make it a drag. Without them, the time decides. */
  readonly minDelta?: number
  /** Milliseconds that make it a drag */
  readonly minDeltaTime?: number
  /** Places beside the page count as they are, not as the nearest on its edge. */
  readonly noBounds?: boolean
}

/** With any tool, the middle button pans. */
const MIDDLE_BUTTON = 1
const RIGHT_BUTTON = 2
const MIN_DRAG_TIME = 150

/**
 * Follows the pressed pointer until it is let go. `begin` may return nothing: then the press is left to others, such as
 * the viewport, which pans.
 */
export function followDrag(
  surface: PointerSurface,
  press: PointerEvent,
  begin: (at: PlaygroundGestureEvent) => DragGesture | undefined,
  { minDelta = 0, minDeltaTime = MIN_DRAG_TIME, noBounds = false }: DragOptions = {},
): void {
  const isOnButton = press.target instanceof HTMLButtonElement
  if (press.button === MIDDLE_BUTTON || press.button === RIGHT_BUTTON || isOnButton || isTextEntryTarget(press)) return
  if (surface.dragAndDropInProgress !== false) return
  const gesture = begin(surface.mapEvent(press, noBounds))
  if (!gesture) return
  markEvent(press, 'dragAndDropPrevented')
  surface.startDragAndDrop(press.pointerId)

  const start = mouseClientPoint(press)
  let travelled = 0
  let last: PlaygroundGestureEvent | undefined
  // By the times of the events: a busy page hears of a mere flick later than it took.
  const isBeyondThreshold = ({ timeStamp }: PointerEvent) => {
    if (travelled <= JITTER && hasEventMark(press, 'popoverClosed')) return false
    return minDelta ? travelled > minDelta : timeStamp - press.timeStamp > minDeltaTime
  }

  const move = surface.move$.subscribe((event) => {
    if (event.pointerId !== press.pointerId) return
    travelled = Math.max(travelled, axisDistance(mouseClientPoint(event), start))
    surface.dragAndDropBeyondThreshold = isBeyondThreshold(event)
    last = surface.mapEvent(event, noBounds)
    gesture.move?.(last)
  })
  const end = (finish: (() => void) | undefined) => {
    for (const subscription of subscriptions) subscription.unsubscribe()
    document.removeEventListener('keyup', onKey, true)
    document.removeEventListener('keydown', onUndo, true)
    surface.stopDragAndDrop()
    finish?.()
    tellPageToolStop()
  }
  const subscriptions = [
    move,
    surface.stop$.subscribe((event) => end(isBeyondThreshold(event) ? () => gesture.commit(last) : gesture.cancel)),
    surface.interrupt$.subscribe((why) => end(() => (gesture.interrupt ?? gesture.cancel)?.(why))),
  ]
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    // It has cancelled the gesture and does nothing else.
    event.stopPropagation()
    end(gesture.cancel)
  }
  document.addEventListener('keyup', onKey, true)
  /** It takes back what the hand is just doing, and nothing from before. */
  const onUndo = (event: KeyboardEvent) => {
    if (!surface.dragAndDropBeyondThreshold || !matchesShortcut(event, keyboardShortcuts.undo)) return
    event.preventDefault()
    event.stopPropagation()
    end(gesture.cancel)
  }
  document.addEventListener('keydown', onUndo, true)
}

export interface ClickOptions {
  readonly button?: 'any' | 'left' | 'right'
  /** Pixels along either axis up to which it is a click, as a drag of so many is none */
  readonly minDelta?: number
  /** Lets the viewport pan when the pointer moves on. */
  readonly noSilence?: boolean
}

/** Calls back when the pressed pointer is let go where it was pressed. */
export function followClick(
  surface: PointerSurface,
  press: PointerEvent,
  onClick: (at: PlaygroundGestureEvent) => void,
  { button = 'any', minDelta = JITTER, noSilence = false }: ClickOptions = {},
): void {
  const isRight = press.button === RIGHT_BUTTON
  if (press.button === MIDDLE_BUTTON || isTextEntryTarget(press)) return
  if ((button === 'right' && !isRight) || (button === 'left' && press.button !== 0)) return
  if (!noSilence) markEvent(press, 'dragAndDropPrevented')
  // The click that closes a menu does nothing else.
  const hadMenu = button !== 'right' && document.querySelector(CONTEXT_MENU_SELECTOR) !== null
  const start = mouseClientPoint(press)
  const forget = () => {
    for (const subscription of subscriptions) subscription.unsubscribe()
  }
  const subscriptions = [
    surface.move$.subscribe((event) => {
      if (event.pointerId === press.pointerId && axisDistance(mouseClientPoint(event), start) > minDelta) forget()
    }),
    surface.interrupt$.subscribe(forget),
    surface.stop$.subscribe((event) => {
      if (event.pointerId !== press.pointerId) return
      forget()
      if (hadMenu || !surface.isClick) return
      markEvent(event, 'viewportClickPrevented')
      onClick(surface.mapMouse(event))
    }),
  ]
}

/** An open menu of the canvas */
export const CONTEXT_MENU_SELECTOR = '[data-context-menu]'
