import { isTextType, kindOf } from '@/annotations/kinds'
import { eventClientPoint } from '@/core/geometry/event-points'
import { transformPoint } from '@/core/geometry/matrices'
import { type PagePoint, pointBeyond, pointDistance, subtractPoints } from '@/core/geometry/points'
import {
  type Quad,
  quadContainsPoint,
  quadHeight,
  quadToPoints,
  quadToRect,
  quadWidth,
  transformQuad,
} from '@/core/geometry/quads'
import { closestPointOnRect, deflateRect, rectCorners, rectFromPoints } from '@/core/geometry/rectangles'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { PlaygroundGestureEvent } from '../../viewport/pointer-surface/gesture-events'
import { type DragGesture, type DragOptions, followDrag } from '../../viewport/pointer-surface/gestures'
import { axisDistance } from '../../viewport/pointer-surface/pointer-surface'
import { captionsOf } from '../caption-drags'
import { type DisplayPoint, frameAround } from '../grippers/frame-layout'
import { targetSize } from '../grippers/gripper'
import type { GripperName } from '../selection-geometry'
import type { PageInteraction } from './page-interaction'

/*
 * While the tool in hand draws, a press begins the next markup. What was drawn last is still selected, and keeps only these:
 *
 * | where                               | which                                            | does             |
 * | ----------------------------------- | ------------------------------------------------ | ---------------- |
 * | in it, but for its corners; if it   | any, but none while something is measured        | moves it         |
 * | is a line or a callout, on that     |                                                  |                  |
 * | on a handle                         | going a little way, inwards, straight outwards,  | corrects it      |
 * |                                     | or from a corner away from its sides             |                  |
 * | on its number                       | any; of something short, after a rest there      | moves the number |
 */

/** Screen pixels around a selection within which it is grasped */
const REACH = 8

/** As long as systems wait for it */
const SLOW_DOUBLE_CLICK_TIME = 500

/** Screen pixels along either axis that a correction leads, but no more than half of what is corrected */
const CORRECTION = 24
/** Screen pixels that a hand strays which pulls straight; at a side, also this part of its way */
const DRIFT = 8
const SIDE_DRIFT = 1 / 4

/** With these, people go on from a point of the last one. What an arrow points at, and bends, are only corrected. */
const CHAINING_TOOLS: ReadonlySet<string> = new Set(['length', 'line', 'area', 'volume'])

/** Along the leader, round the box and back: the next one often begins in the room that these leave. */
function aroundCallout([tip, knee, corner, opposite]: readonly DisplayPoint[], reach: number): readonly DisplayPoint[] {
  if (!tip || !knee || !corner || !opposite) return []
  // It ends at its lines: the next tip may be right beside it.
  const box = deflateRect(rectFromPoints(corner, opposite), reach)
  const join = closestPointOnRect(box, knee)
  const corners = rectCorners(box)
  return [tip, knee, join, ...corners, corners[0], join, knee]
}

const hasInside = ({ markups }: PageInteraction['state']) =>
  kindOf(markups.selectedAnnotations[0]?.type)?.has.includes('fill') === true

const longestSide = (quad: Quad) => Math.max(quadWidth(quad), quadHeight(quad))

/** What the selection is moved by: a polygon, and the width of its line */
export function graspOf(
  { isDrawing, isMeasuring, givesWay, transform, state }: PageInteraction,
  frame: Quad<'display'>,
  vertices: readonly PagePoint[],
  scale: number,
) {
  const polygon = (points: readonly DisplayPoint[], reach = 0) => ({ points, strokeWidth: (2 * reach) / scale })
  // Rooms are a wall apart, or lie within each other.
  if (isMeasuring) return polygon([])
  // Fingers may miss what somebody chose.
  const isExact = isDrawing && !matchMedia('(pointer: coarse)').matches
  if (!givesWay) return polygon(quadToPoints(frame), isExact ? 0 : REACH)
  const { matrix } = state.dimensions
  const there = vertices.map((vertex): DisplayPoint => transformPoint(vertex, matrix))
  if (vertices.length > 0 && !hasInside(state)) return polygon([...there, ...there.toReversed()], targetSize() / 4)
  const [last] = state.markups.selectedAnnotations
  if (last?.type === 'callout') return polygon(aroundCallout(there, targetSize() / 4 / scale), targetSize() / 4)
  const { bounds } = transform
  const corners = quadToPoints(transformQuad(bounds, matrix))
  if (isTextType(last?.type)) return polygon(corners)
  const withoutCorners = corners.flatMap((corner, index) => {
    const next = corners[(index + 1) % corners.length] ?? corner
    const cut = Math.min(CORRECTION / scale, pointDistance(corner, next) / 3)
    return [pointBeyond(corner, next, -cut), pointBeyond(next, corner, -cut)]
  })
  const isFlat = Math.min(quadWidth(bounds), quadHeight(bounds)) * scale < 2 * CORRECTION
  return polygon(withoutCorners, isFlat ? 0 : targetSize() / 4)
}

/** The number of something short covers the place where the next one often begins; that of an area lies mostly in it. */
export function isNumberInWay({ state, transform }: PageInteraction): boolean {
  const [last] = state.markups.selectedAnnotations
  const { x = 0 } = (last && captionsOf(last).main?.backgroundDimensions) ?? {}
  return longestSide(transform.bounds) < (hasInside(state) ? x : 2 * x)
}

/** Corrects the selection. A drag that leads away from the last one draws the next. */
export function dragHandle(
  { state, surface, transform, givesWay, isMeasuring, drawnBy }: PageInteraction,
  handle: GripperName | 'vertex',
  press: PointerEvent,
  begin: (at: PlaygroundGestureEvent) => DragGesture,
  options: DragOptions,
): void {
  const scale = state.viewport?.getScale() || 1
  const { bounds } = transform
  const frame = frameAround(bounds, scale)
  const half = (longestSide(bounds) * scale) / 2
  const little = Math.min(CORRECTION, half)
  const straight = (way: number) => Math.max(DRIFT, handle.endsWith('C') ? way * SIDE_DRIFT : 0)
  const leadsAway = (at: PlaygroundGestureEvent) => {
    if (quadContainsPoint(frame, at)) return false
    const { x, y } = subtractPoints(eventClientPoint(at.event), eventClientPoint(press))
    const way = Math.max(Math.abs(x), Math.abs(y))
    // The next room, dragged from a corner that clicks have set, is larger than what people correct there.
    if (handle === 'vertex') return CHAINING_TOOLS.has(state.tool.name) && way > (hasInside(state) ? half : little)
    // The next box lies along a side of the last one. To make that larger, people drag straight, or away from all sides.
    const { left, top, right, bottom } = quadToRect(frame)
    const isAlongSide = (at.x > left && at.x < right) || (at.y > top && at.y < bottom)
    // Hands draw most boxes along the same diagonal, but rooms from any corner.
    const isAcross = !isMeasuring && x * y * drawnBy.x * drawnBy.y < 0
    return isAlongSide && way > (isAcross ? half : little) && Math.min(Math.abs(x), Math.abs(y)) > straight(way)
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

/** A click on a handle of the last one may set the first corner of the next. */
export function leaveClick({ surface, isDrawing }: PageInteraction, press: PointerEvent): void {
  if (!isDrawing || hasModifiers(press, keyboardShortcuts.alternateSnapKeyModifiers)) return
  const { lastUpEvent: last } = surface
  const isSamePlace = last && axisDistance(eventClientPoint(last), eventClientPoint(press)) <= CORRECTION
  // The second half of a double click, slow ones too, has only ended this one.
  if (!isSamePlace || press.timeStamp - last.timeStamp > SLOW_DOUBLE_CLICK_TIME) surface.start$.next(press)
}
