import {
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
import type { FixedPoint, Polygons } from './polygons'

export { EndType, FillRule, JoinType }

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

type Rings = readonly (readonly FixedPoint[])[]

const isWhole = ({ x, y }: FixedPoint) => Number.isInteger(x) && Number.isInteger(y)

/** Curve samples and mapped rings are fractional; the library counts in whole units. */
const toPaths = (rings: Rings): Path64[] =>
  rings.map((ring) =>
    ring.every(isWhole) ? (ring as Path64) : ring.map(({ x, y }) => ({ x: Math.round(x), y: Math.round(y) })),
  )

/** The library's rings share point objects with each other and with its input: whoever changes them needs copies. */
const fromPaths = (paths: Path64[]): Polygons => paths.map((path) => path.map(({ x, y }) => ({ x, y })))

export const clipperInflate = (
  rings: Rings,
  delta: number,
  join = JoinType.Miter,
  end = EndType.Polygon,
  miterLimit = 8,
  arcTolerance = 0,
) => fromPaths(inflatePaths(toPaths(rings), delta, join, end, miterLimit, arcTolerance))

export const clipperUnion = (subject: Rings, clip: Rings = [], fillRule = FillRule.NonZero) =>
  fromPaths(union(toPaths(subject), toPaths(clip), fillRule))

export const clipperDifference = (subject: Rings, clip: Rings, fillRule = FillRule.NonZero) =>
  fromPaths(difference(toPaths(subject), toPaths(clip), fillRule))

export const clipperXor = (subject: Rings, clip: Rings, fillRule = FillRule.NonZero) =>
  fromPaths(xor(toPaths(subject), toPaths(clip), fillRule))
