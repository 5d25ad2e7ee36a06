import { eventClientPoint } from '@/core/geometry/event-points'
import { type ClientPoint, subtractPoints } from '@/core/geometry/points'
import { quadContainsPoint, quadToRect } from '@/core/geometry/quads'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { PlaygroundGestureEvent } from '../../viewport/pointer-surface/gesture-events'
import { type DragGesture, type DragOptions, followDrag } from '../../viewport/pointer-surface/gestures'
import { axisDistance } from '../../viewport/pointer-surface/pointer-surface'
import { frameAround } from '../grippers/frame-layout'
import type { PageInteraction } from './page-interaction'

/** As long as systems wait for it */
const SLOW_DOUBLE_CLICK_TIME = 500

/** Screen pixels along either axis: so far a correction leads, and so far from its middle a handle is what was meant. */
const CORRECTION = 24
const HANDLE_REACH = 8

/** Of its way. So far a hand strays that pulls a side outwards. */
const SIDE_DRIFT = 1 / 4

/** With these, people go on from the end of the last one. What an arrow points at is only corrected. */
const LINE_TOOLS: ReadonlySet<string> = new Set(['length', 'line'])

interface HandleDragOptions extends DragOptions {
  /** It makes the selection only wider or only higher. */
  readonly isSide?: boolean
}

/**
 * Lines and lengths are drawn end to end, and rooms dragged from a corner that they share; fingers begin the next shape beside
 * a handle. Of what was just drawn, such a press corrects by a little, or inwards. A drag that leads away draws the next one.
 */
export function dragHandle(
  { state, surface, transform, isDrawing, lastDrawn }: PageInteraction,
  press: PointerEvent,
  center: ClientPoint,
  begin: (at: PlaygroundGestureEvent) => DragGesture,
  { isSide = false, ...options }: HandleDragOptions,
): void {
  const { tool, markups, viewport } = state
  const [last] = markups.selectedAnnotations
  const isLine = LINE_TOOLS.has(tool.name)
  const isBeside = axisDistance(eventClientPoint(press), center) > HANDLE_REACH
  const isShared = isLine || last?.type === 'rectangleArea' || (isBeside && tool.name !== 'arrow')
  const givesWay = isDrawing && last?.id === lastDrawn && isShared
  const frame = frameAround(transform.boundsOf(markups.selectedAnnotations), viewport?.getScale() || 1)
  const leadsAway = (at: PlaygroundGestureEvent) => {
    const { x, y } = subtractPoints(eventClientPoint(at.event), eventClientPoint(press))
    const way = Math.max(Math.abs(x), Math.abs(y))
    if (way <= CORRECTION || quadContainsPoint(frame, at)) return false
    // The next box lies along a side of the last one. To make that larger, people drag straight, or away from all sides.
    const { left, top, right, bottom } = quadToRect(frame)
    const isAlongSide = (at.x > left && at.x < right) || (at.y > top && at.y < bottom)
    const drift = Math.min(Math.abs(x), Math.abs(y))
    const isStraight = drift <= HANDLE_REACH || (isSide && drift <= way * SIDE_DRIFT)
    return isLine || (isAlongSide && !isStraight)
  }
  const correct = (start: PlaygroundGestureEvent): DragGesture => {
    const correction = begin(start)
    const move = (at: PlaygroundGestureEvent) => {
      if (!leadsAway(at)) return correction.move?.(at)
      surface.interrupt$.next('taken')
      surface.start$.next(press)
      surface.replayMove()
    }
    return { ...correction, move }
  }
  followDrag(surface, press, givesWay ? correct : begin, options)
}

/** A click on a handle of the last markup may set the first corner of the next one. */
export function leaveClick({ surface, isDrawing }: PageInteraction, press: PointerEvent): void {
  if (!isDrawing || hasModifiers(press, keyboardShortcuts.alternateSnapKeyModifiers)) return
  const { lastUpEvent: last } = surface
  const isSamePlace = last && axisDistance(eventClientPoint(last), eventClientPoint(press)) <= CORRECTION
  // The second half of a double click, slow ones too, has only ended this one.
  if (!isSamePlace || press.timeStamp - last.timeStamp > SLOW_DOUBLE_CLICK_TIME) surface.start$.next(press)
}
