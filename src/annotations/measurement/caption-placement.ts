import {
  normalizeRadians,
  type QuarterTurns,
  quarterTurnsToRadians,
  type Radians,
  rotatePoint,
  vectorAngle,
} from '@/core/geometry/angles'
import {
  composeMatrices,
  flipVerticalMatrix,
  type Matrix2D,
  rotationMatrix,
  transformPoint,
  translationFromPoint,
} from '@/core/geometry/matrices'
import { type Path, pointsToPath } from '@/core/geometry/path-commands'
import {
  addPoints,
  dot,
  midpoint,
  NEGATIVE_UNIT_Y,
  normalizeVector,
  ORIGIN,
  type Point,
  perpendicular,
  pointDistance,
  pointsNearlyEqual,
  scalePoint,
  subtractPoints,
  UNIT_X,
  UNIT_Y,
} from '@/core/geometry/points'
import { subtractQuadFromPolyline } from '@/core/geometry/polylines'
import { type Quad, quadAroundPoint, quadContainsPoint, transformQuad } from '@/core/geometry/quads'
import type { Segment } from '@/core/geometry/segments'
import type { SegmentCaptionPlacement } from '../records'
import { type CaptionBox, captionMargin, captionStemLength, measureCaptionBox } from './captions'

interface LineCaptionAnchor {
  readonly type: 'line'
  readonly start: Point
  readonly end: Point
  /** "Upright" text stands upright on the screen instead of running along the line. */
  readonly display?: SegmentCaptionPlacement
  /** How far the measurement's line is drawn from the measured points. */
  readonly leaderLength?: number
  /** What the text needs besides its own width to fit on the line. */
  readonly liftMargin?: number
  readonly forceLiftAboveLine?: boolean
  /** Thickness of what a lifted caption must clear: the stroke, an arrow's head, a lower caption. */
  readonly width?: number
}

/** What a caption stands on. */
type CaptionAnchor = LineCaptionAnchor | { readonly type: 'point'; readonly point: Point }

/**
 * The caption's own frame: offsets count from its origin, x along the line.
 *
 *        ▲ y     ┌─────────┐
 *        │       │ 12.5 m  │  ← lifted above the line
 *   start●───────┴────●────┴──────● end ──▶ x
 *                   origin
 */
interface CaptionFrame {
  readonly origin: Point
  readonly xAxis: Point
  readonly yAxis: Point
  readonly baseAngle: Radians
  readonly armStart: Point
  readonly defaultAngle: Radians
  readonly defaultOffset: Point
}

function getCaptionAnchor(
  anchor: CaptionAnchor,
  turns: QuarterTurns,
  box: CaptionBox,
  fontSize: number,
  arrowHeadHeight = 0,
): CaptionFrame {
  const pageAngle = quarterTurnsToRadians(turns)
  const origin = anchor.type === 'line' ? midpoint(anchor.start, anchor.end) : anchor.point
  const xAxis =
    anchor.type === 'line' ? normalizeVector(subtractPoints(anchor.end, anchor.start)) : rotatePoint(UNIT_X, pageAngle)
  const yAxis = perpendicular(xAxis)
  const frame = { origin, xAxis, yAxis }

  if (anchor.type === 'point') {
    return { ...frame, baseAngle: pageAngle, armStart: origin, defaultAngle: 0, defaultOffset: ORIGIN }
  }
  const leaderLength = anchor.leaderLength ?? 0
  const armStart = addPoints(origin, scalePoint(yAxis, leaderLength))
  if (anchor.display === 'Upright') {
    return { ...frame, baseAngle: pageAngle, armStart, defaultAngle: 0, defaultOffset: ORIGIN }
  }
  const onScreen = rotatePoint(xAxis, -pageAngle)
  // Text on a line that was drawn from right to left would stand on its head.
  const pointsBack = onScreen.x < -0.0001 || pointsNearlyEqual(onScreen, NEGATIVE_UNIT_Y)
  const isBelow = leaderLength === 0 ? pointsBack : leaderLength < 0
  const lift = getLift(anchor, box, fontSize, arrowHeadHeight)
  return {
    ...frame,
    armStart,
    baseAngle: normalizeRadians(vectorAngle(xAxis)),
    defaultAngle: pointsBack ? Math.PI : 0,
    defaultOffset: { x: 0, y: leaderLength + (isBelow ? -lift : lift) },
  }
}

/** How far the caption moves off the line: not at all where it fits between the line's ends. */
function getLift(anchor: LineCaptionAnchor, box: CaptionBox, fontSize: number, arrowHeadHeight: number): number {
  const { liftMargin = 0.75 * fontSize, width = 0 } = anchor
  const fits = box.width + liftMargin <= pointDistance(anchor.start, anchor.end)
  if (fits && !anchor.forceLiftAboveLine) return 0
  return (width + box.height + arrowHeadHeight) / 2 + captionMargin(fontSize)
}

export interface CaptionPlacementInput {
  readonly anchor: CaptionAnchor
  readonly turns: QuarterTurns
  /** Where the user moved the caption, in its frame. */
  readonly offset?: Point | null
  /** Comes on top of the offset in use. */
  readonly delta?: Point
  readonly captionAngle?: Radians | null
  readonly textLines: readonly string[]
  readonly fontSize: number
  readonly arrowHeadHeight?: number
}

/** A caption laid out on the page. */
export interface CaptionHelpers {
  readonly origin: Point
  readonly offset: Point
  readonly isDefaultOffset: boolean
  readonly baseAngle: Radians
  readonly angle: Radians
  readonly renderedAngle: Radians
  /** Draws text that is centred on the origin. */
  readonly transform: Matrix2D
  readonly captionCenterPoint: Point
  /** Attributes of the drawn text. */
  readonly captionProps: {
    readonly x: number
    readonly y: number
    readonly transform: Matrix2D
    readonly textAnchor: 'middle'
    readonly width: number
    readonly height: number
  }
  /** Width in x, height in y. */
  readonly backgroundDimensions: Point
  readonly backgroundQuad: Quad
  /** From the line to a caption that was moved away from it. */
  readonly armPath: Path | undefined
  /** A movement on the page as one in the caption's frame. */
  worldToLocalDelta(delta: Point): Point
  /** The handle by which the caption is turned; none without text. */
  stem(zoom: number): { readonly start: Point; readonly end: Point } | undefined
}

const NEARLY_THE_SAME = 0.000001

export function createCaptionHelpers(input: CaptionPlacementInput): CaptionHelpers {
  const { anchor, turns, textLines, fontSize } = input
  const box = measureCaptionBox(textLines, fontSize)
  const frame = getCaptionAnchor(anchor, turns, box, fontSize, input.arrowHeadHeight)
  const { origin, xAxis, yAxis, baseAngle } = frame
  const toPage = (offset: Point) => addPoints(scalePoint(xAxis, offset.x), scalePoint(yAxis, offset.y))

  const offset = input.offset ?? frame.defaultOffset
  const effectiveOffset = addPoints(offset, input.delta ?? ORIGIN)
  const angle = input.captionAngle ?? frame.defaultAngle
  const renderedAngle = normalizeRadians(baseAngle - angle)
  // Pages grow upwards, letters downwards.
  const transform = composeMatrices(
    flipVerticalMatrix(origin),
    rotationMatrix(renderedAngle, origin),
    translationFromPoint(toPage(effectiveOffset)),
  )
  const center = transformPoint(origin, transform)
  const backgroundQuad = transformQuad(quadAroundPoint(origin, box.width, box.height), transform)
  const elbow = addPoints(origin, toPage({ x: 0, y: effectiveOffset.y }))

  return {
    origin,
    offset,
    isDefaultOffset: !input.offset,
    baseAngle,
    angle,
    renderedAngle,
    transform,
    captionCenterPoint: center,
    captionProps: { x: origin.x, y: origin.y, transform, textAnchor: 'middle', ...box },
    backgroundDimensions: { x: box.width, y: box.height },
    backgroundQuad,
    armPath: input.offset ? getArm([frame.armStart, center], elbow, backgroundQuad) : undefined,
    worldToLocalDelta: (delta) => ({ x: dot(delta, xAxis), y: dot(delta, yAxis) }),
    stem(zoom) {
      if (box.height === 0) return undefined
      const up = rotatePoint(UNIT_Y, renderedAngle)
      const start = addPoints(center, scalePoint(up, box.height / 2))
      return { start, end: addPoints(start, scalePoint(up, captionStemLength(zoom))) }
    },
  }
}

/** Leaves the line at a right angle, then runs along it, and ends where the caption's background begins. */
function getArm([start, center]: Segment, elbow: Point, background: Quad): Path | undefined {
  if (pointDistance(start, center) < NEARLY_THE_SAME || quadContainsPoint(background, start)) return undefined
  const hasElbow = [start, center].every((end) => pointDistance(elbow, end) > NEARLY_THE_SAME)
  const [piece] = subtractQuadFromPolyline(hasElbow ? [start, elbow, center] : [start, center], background)
  return piece && pointsToPath(piece)
}

/** Keeps a moved caption where it stands beside the line when the line itself is dragged. */
export const shiftCaptionOffset = <Offset extends Point | null | undefined>(deltaY: number, offset: Offset) =>
  deltaY && offset ? { x: offset.x, y: offset.y + deltaY } : offset
