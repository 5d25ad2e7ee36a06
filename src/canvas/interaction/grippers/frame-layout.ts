import type { PageDimensions } from '@/annotations/page-dimensions'
import { addPoints, normalizeVector, type Point, scalePoint, subtractPoints } from '@/core/geometry/points'
import {
  inflateQuadBy,
  type Quad,
  quadCenter,
  quadEdgeMidpoints,
  quadHeight,
  quadToPoints,
  quadWidth,
  transformQuad,
} from '@/core/geometry/quads'
import type { ScaleName } from '../selection-geometry'

/** Of the page as it is displayed: y grows downwards, whichever way the page is turned. */
export type DisplayPoint = Point<'display'>

interface GripperPlace {
  readonly point: DisplayPoint
  /** Away from the selection; one unit long */
  readonly outward: DisplayPoint
}

/** The frame of a selection as it is seen */
export interface FrameLayout {
  readonly quad: Quad<'display'>
  readonly center: DisplayPoint
  /** Screen pixels, along the frame's own sides */
  readonly width: number
  readonly height: number
  readonly grippers: Readonly<Record<ScaleName, GripperPlace>>
  /** The buttons stand beyond the middle of the lowest side, in a row along it. */
  readonly row: GripperPlace & { readonly along: DisplayPoint }
  readonly upperLeft: DisplayPoint
}

/** So wide and high a frame is at least, in screen pixels: one can get hold of a single line. */
const LEAST_FRAME_SIZE = 16

/** Screen pixels from what is selected: the outline of a markup lies between its line and the frame, and neither hides it. */
const FRAME_DISTANCE = 3

/** The frame around a selection that reaches as far as the quad. */
export function frameAround(quad: Quad<'page'>, scale: number): Quad<'page'> {
  const margin = (size: number) => Math.max(FRAME_DISTANCE, (LEAST_FRAME_SIZE - size * scale) / 2) / scale
  const [x, y] = [margin(quadWidth(quad)), margin(quadHeight(quad))]
  return inflateQuadBy(quad, y, x, y, x)
}

const directionOf = (from: DisplayPoint, to: DisplayPoint): DisplayPoint => normalizeVector(subtractPoints(to, from))

const lowest = (a: GripperPlace, b: GripperPlace) => (b.point.y > a.point.y + 1e-6 ? b : a)

export function layoutFrame(
  onPage: Quad<'page'>,
  { matrix }: Pick<PageDimensions, 'matrix'>,
  scale: number,
): FrameLayout {
  const quad: Quad<'display'> = transformQuad(onPage, matrix)
  const sides = quadEdgeMidpoints(quad)
  const right = directionOf(sides.left, sides.right)
  // Page space is y-up: the side that it calls bottom is the upper one of an upright page.
  const up = directionOf(sides.top, sides.bottom)
  const [left, down] = [scalePoint(right, -1), scalePoint(up, -1)]
  const corner = (point: DisplayPoint, a: DisplayPoint, b: DisplayPoint): GripperPlace => ({
    point,
    outward: normalizeVector(addPoints(a, b)),
  })
  const edges = {
    scaleTC: { point: sides.bottom, outward: up },
    scaleBC: { point: sides.top, outward: down },
    scaleRC: { point: sides.right, outward: right },
    scaleLC: { point: sides.left, outward: left },
  }
  const { scaleTC, scaleBC, scaleRC, scaleLC } = edges
  const side = [scaleRC, scaleLC, scaleTC].reduce(lowest, scaleBC)
  return {
    quad,
    center: quadCenter(quad),
    width: quadWidth(quad) * scale,
    height: quadHeight(quad) * scale,
    grippers: {
      ...edges,
      scaleTL: corner(quad.bottomLeft, left, up),
      scaleTR: corner(quad.bottomRight, right, up),
      scaleBL: corner(quad.topLeft, left, down),
      scaleBR: corner(quad.topRight, right, down),
    },
    row: { ...side, along: { x: side.outward.y, y: -side.outward.x } },
    upperLeft: quadToPoints(quad).reduce((a, b) => (b.x + b.y < a.x + a.y ? b : a)),
  }
}

// ---- which grippers there is room for ----

const MINIMAL_SELECTION_SIZE = 36
const NARROW_SELECTION_SIZE = 60

export interface FrameRoom {
  readonly isMinimal: boolean
  readonly isNarrowX: boolean
  readonly isNarrowY: boolean
}

export function roomOf({ width, height }: Pick<FrameLayout, 'width' | 'height'>): FrameRoom {
  const isMinimal = Math.min(width, height) <= MINIMAL_SELECTION_SIZE
  return {
    isMinimal,
    isNarrowX: isMinimal || width <= NARROW_SELECTION_SIZE,
    isNarrowY: isMinimal || height <= NARROW_SELECTION_SIZE,
  }
}

/** The smallest frames keep one corner. Text boxes keep the sides that make them wider. */
export function hasRoomFor(name: ScaleName, { isMinimal, isNarrowX, isNarrowY }: FrameRoom, hasText: boolean): boolean {
  if (name === 'scaleTC' || name === 'scaleBC') return !isNarrowX
  if (name === 'scaleRC' || name === 'scaleLC') return !isNarrowY || hasText
  return name === 'scaleBR' || !isMinimal
}

// ---- the row of buttons ----

export const SATELLITE_DISTANCE = 32
const SATELLITE_SPACING = 30

/** Along the row, in the order of the list; in screen pixels from its middle */
export const satelliteOffsets = (count: number): readonly number[] =>
  Array.from({ length: count }, (_, index) => SATELLITE_SPACING * (index - (count - 1) / 2))

/** A place in the row on the displayed page */
export function pointInRow({ row }: FrameLayout, offset: number, scale: number): DisplayPoint {
  const { point, outward, along } = row
  return addPoints(
    point,
    scalePoint(addPoints(scalePoint(outward, SATELLITE_DISTANCE), scalePoint(along, offset)), 1 / scale),
  )
}
