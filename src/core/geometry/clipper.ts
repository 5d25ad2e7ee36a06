import {
  ClipperBase,
  ClipperOffset,
  difference,
  EndType,
  FillRule,
  inflatePaths,
  JoinType,
  type Path64,
  union,
  xor,
} from 'clipper2-ts'
import { groupByOverlap } from './overlap-groups'
import { FIXED_POINT_SCALE, type FixedPoint, type Polygons } from './polygons'
import { simplifyRingsMut } from './polylines'
import { boundsOfPoints, extendRectToPointsMut, makeRect, rectHeight, rectWidth, unionRectList } from './rectangles'

export { EndType, JoinType }

interface Joins {
  doSquare(path: Path64, j: number, k: number): void
  doBevel(path: Path64, j: number, k: number): void
}

// A corner too sharp for a miter shall be cut off flat, where the library would square it and let it stick out. The
// ends of open paths, told by equal indices, stay square.
const joins = ClipperOffset.prototype as unknown as Joins
const squareEnd = joins.doSquare
joins.doSquare = function (path, j, k) {
  if (j === k) squareEnd.call(this, path, j, k)
  else this.doBevel(path, j, k)
}

interface Edge {
  readonly bot: FixedPoint
  readonly top: FixedPoint
  /** How far x moves for each unit of y. */
  readonly dx: number
  curX: number
  nextInAEL: Edge | null
}

interface Engine {
  actives: Edge | null
  intersectList: unknown[]
  buildIntersectList(y: number): boolean
  addNewIntersectNode(left: Edge, right: Edge, y: number): void
}

// At every corner the library sorts all edges that are crossed at its height, to learn which of them cross each other on
// the way there. They are in order nearly always: moving only those that aren't saves a third of the time of a large union.
const engine = ClipperBase.prototype as unknown as Engine
const sorted: Edge[] = []

/** Halves go to the even side, as everywhere in the library. */
function xAt({ bot, top, dx }: Edge, y: number): number {
  if (y === top.y) return top.x
  const x = bot.x + dx * (y - bot.y)
  const rounded = Math.floor(x + 0.5)
  return rounded - x === 0.5 && rounded % 2 !== 0 ? rounded - 1 : rounded
}

engine.buildIntersectList = function (y) {
  let count = 0
  for (let edge = this.actives; edge !== null; edge = edge.nextInAEL) {
    edge.curX = xAt(edge, y)
    let place = count++
    for (; place > 0; place--) {
      const left = sorted[place - 1]
      if (!left || left.curX <= edge.curX) break
      this.addNewIntersectNode(left, edge, y)
      sorted[place] = left
    }
    sorted[place] = edge
  }
  return this.intersectList.length > 0
}

type Rings = readonly (readonly FixedPoint[])[]

/**
 * Curve samples and mapped rings are fractional; the library counts in whole units. It runs a fifth faster when all points
 * have the third member that its own ones have.
 */
const toPaths = (rings: Rings): Path64[] =>
  rings.map((ring) => ring.map(({ x, y }) => ({ x: Math.round(x), y: Math.round(y), z: 0 })))

/** The library's rings may share point objects: whoever changes one needs copies. */
const fromPaths = (paths: Path64[]): Polygons => paths.map((path) => path.map(({ x, y }) => ({ x, y })))

export const clipperInflate = (
  rings: Rings,
  delta: number,
  join = JoinType.Miter,
  end = EndType.Polygon,
  miterLimit = 8,
  arcTolerance = 0,
) => fromPaths(inflatePaths(toPaths(rings), delta, join, end, miterLimit, arcTolerance))

/**
 * The library sweeps upwards and at every corner looks at all edges that it crosses there: writing along a line has few
 * of them only when it is swept from one end to the other.
 */
function isWide(rings: Rings) {
  const bounds = makeRect(Infinity, Infinity, -Infinity, -Infinity)
  for (const ring of rings) extendRectToPointsMut(bounds, ring)
  return rectWidth(bounds) > 2 * rectHeight(bounds)
}

/** Mirrored about the diagonal, and turned round so that outlines stay outlines and holes stay holes. */
const transpose = (paths: Path64[]): Path64[] =>
  paths.map((path) => path.map(({ x, y }) => ({ x: y, y: x, z: 0 })).reverse())

export function clipperUnion(subject: Rings, clip: Rings = [], fillRule = FillRule.NonZero): Polygons {
  const [subjects, clips] = [toPaths(subject), toPaths(clip)]
  return isWide(subject)
    ? fromPaths(transpose(union(transpose(subjects), transpose(clips), fillRule)))
    : fromPaths(union(subjects, clips, fillRule))
}

export const clipperDifference = (subject: Rings, clip: Rings, fillRule = FillRule.NonZero) =>
  fromPaths(difference(toPaths(subject), toPaths(clip), fillRule))

export const clipperXor = (subject: Rings, clip: Rings, fillRule = FillRule.NonZero) =>
  fromPaths(xor(toPaths(subject), toPaths(clip), fillRule))

/** From here on a union takes long enough to be noticed. */
const MANY_CORNERS = 10_000
const GRID = FIXED_POINT_SCALE / 10

/**
 * Prepares areas that are only hit, and not drawn or stored, for their union. The library stops at every height at which
 * there is a corner, and handwriting has one at nearly all: a page full of it is united five times as fast when corners
 * may only lie at every tenth of a point, which no pointer can tell.
 */
export function roughenLargeAreas(polygons: readonly Polygons[]): readonly Polygons[] {
  const corners = polygons.reduce((count, rings) => count + rings.reduce((sum, ring) => sum + ring.length, 0), 0)
  if (corners < MANY_CORNERS) return polygons
  const toGrid = (value: number) => Math.round(value / GRID) * GRID
  return polygons.map((rings) => rings.map((ring) => ring.map(({ x, y }) => ({ x: toGrid(x), y: toGrid(y) }))))
}

/**
 * Unites many areas, each of which has no overlaps of its own and runs round as unions do. Those that no other comes near
 * stay as they are.
 */
export function clipperUnionAll(polygons: readonly Polygons[]): Polygons {
  const groups = groupByOverlap(polygons, (rings) => unionRectList(rings.map(boundsOfPoints)))
  return groups.flatMap((group) => (group.length === 1 ? group.flat() : clipperUnion(group.flat())))
}

/** Larger batches cost more for their many crossing edges, smaller ones for repeated work. */
const BATCH = 8

function uniteBatches(polygons: readonly Polygons[]): Polygons[] {
  const united: Polygons[] = []
  for (let i = 0; i < polygons.length; i += BATCH) united.push(clipperUnion(polygons.slice(i, i + BATCH).flat()))
  return united
}

/**
 * Unites the pieces of a line, each of which covers part of the next. Merging neighbours first keeps every single union
 * small: one union of all takes twenty times as long. Corners that matter less than the tolerance are left out on the way.
 */
export function clipperUnionAlong(pieces: Polygons, tolerance: number): Polygons {
  let groups = uniteBatches(pieces.map((ring) => [ring]))
  for (const group of groups) simplifyRingsMut(group, tolerance)
  while (groups.length > 1) groups = uniteBatches(groups)
  return groups[0] ?? []
}
