import { UnexpectedError } from '@/core/errors'
import { clipperUnionAll, clipperUnionAlong } from '@/core/geometry/clipper'
import type { Path } from '@/core/geometry/path-commands'
import {
  convexHull,
  FIXED_POINT_SCALE,
  fromFixedPoint,
  type Polygons,
  pathToPolygons,
  type Ring,
  sampleEllipseArc,
  toFixedPoint,
  toFixedPointPoints,
  toFixedPointPointsMut,
} from '@/core/geometry/polygons'
import { simplifyRingsMut } from '@/core/geometry/polylines'
import { clampedMapRange } from '@/core/values/numbers'
import {
  type BrushPoint,
  type BrushShape,
  type BrushState,
  ellipseBrushDot,
  initBrushState,
  placeBrushShape,
  sweepEllipseBrush,
} from './ink-brush'
import { type Footprint, thinFootprints } from './ink-footprints'
import { createEllipseSweep } from './ink-sweeps'

const FULL_TURN = 2 * Math.PI
const ELLIPSE_SEGMENTS = 128

/** How far a finished outline may leave the true one, in fixed point: thin pens need finer outlines than thick ones. */
export function brushTolerance(state: BrushState): number {
  const { quality = 1, scale = 1 } = state
  if (state.type === 'polyline') return FIXED_POINT_SCALE * 0.1 * quality
  const radius = Math.max(state.radiusX, state.radiusY) / scale
  return Math.round(FIXED_POINT_SCALE * clampedMapRange(radius, 0.1, 3, 0.01, 0.04) * quality * scale)
}

export const simplifyBrushPolygons = (state: BrushState, polygons: Polygons): Polygons =>
  simplifyRingsMut(polygons, brushTolerance(state))

/** The brush put down at a point. It begins the calligraphy of a stroke. */
export function brushFootprint(state: BrushState, point: BrushPoint): Ring {
  // Like all sweeps, it must turn left, whichever way the nib's corners are listed: else the two cancel each other out.
  if (state.type === 'polyline') return toFixedPointPoints(convexHull(placeBrushShape(state, point)))
  return ellipseBrushDot(state, point, (radiusX, radiusY) =>
    toFixedPointPointsMut(
      sampleEllipseArc([], point, radiusX, radiusY, 0, FULL_TURN / ELLIPSE_SEGMENTS, ELLIPSE_SEGMENTS),
    ),
  )
}

const isSameFootprint = (a: Footprint | undefined, b: Footprint) =>
  a !== undefined && a.x === b.x && a.y === b.y && a.radiusX === b.radiusX && a.radiusY === b.radiusY

/** The footprints between which the brush is swept, in runs in which each sweep begins where the last one ended. */
function footprintRuns(state: BrushState, start: BrushPoint, points: readonly BrushPoint[], startIndex: number) {
  const runs: Footprint[][] = []
  const addSweep = (from: Footprint, to: Footprint) => {
    const run = runs.at(-1)
    // On the way back, sweeps are turned round: then they meet the run with their other end.
    if (run && isSameFootprint(run.at(-1), from)) run.push(to)
    else if (run && isSameFootprint(run.at(-1), to)) run.push(from)
    else runs.push([from, to])
  }
  let from = start
  for (let i = startIndex; i < points.length; i++) {
    const to = points[i]
    if (!to) continue
    if (state.type === 'polyline') {
      const [a = 1, b = 1] = [from.radius, to.radius]
      addSweep({ x: from.x, y: from.y, radiusX: a, radiusY: a }, { x: to.x, y: to.y, radiusX: b, radiusY: b })
    } else {
      sweepEllipseBrush(state, from, to, (start, end, startX, startY, endX, endY) =>
        addSweep(
          { x: start.x, y: start.y, radiusX: startX, radiusY: startY },
          { x: end.x, y: end.y, radiusX: endX, radiusY: endY },
        ),
      )
    }
    from = to
  }
  return runs
}

/** The area between two footprints. What the one it starts from covers may be left out, but not for the first. */
type Sweep = (from: Footprint, to: Footprint, isFirst: boolean) => Ring

function createSweep(state: BrushState, allowance: number): Sweep {
  if (state.type === 'polyline') {
    const place = ({ x, y, radiusX }: Footprint) => placeBrushShape(state, { x, y, radius: radiusX })
    return (from, to) => toFixedPointPointsMut(convexHull([...place(from), ...place(to)]))
  }
  // As many corners as it takes for the sides to stay that close to the ellipse.
  const radius = Math.max(state.radiusX, state.radiusY) + Math.max(0, state.inflate)
  const corners = Math.ceil(Math.PI / Math.acos(Math.max(0, 1 - allowance / radius)))
  const sweep = createEllipseSweep(Math.min(Math.max(corners, 8), ELLIPSE_SEGMENTS))
  return (from, to, isFirst) => {
    const ring: Ring = []
    sweep(from, to, (x, y) => ring.push({ x: toFixedPoint(x), y: toFixedPoint(y) }), !isFirst)
    return ring
  }
}

/**
 * One convex polygon for each sweep. Samples lie far closer together than the finished outline is exact, so those that
 * change it by less than a small part of its tolerance are left out, and so are corners of the footprints.
 */
function brushSweeps(
  state: BrushState,
  start: BrushPoint,
  points: readonly BrushPoint[],
  startIndex: number,
): Polygons {
  const allowance = brushTolerance(state) / FIXED_POINT_SCALE / 8
  const nibSize = state.type === 'polyline' ? Math.max(...state.shape.map(({ x, y }) => Math.hypot(x, y))) : 1
  const sweep = createSweep(state, allowance)
  const rings: Polygons = []
  for (const run of footprintRuns(state, start, points, startIndex)) {
    const [first, ...others] = thinFootprints(run, allowance, nibSize)
    let from = first
    for (const to of others) {
      const ring = from ? sweep(from, to, from === first) : []
      if (ring.length > 2) rings.push(ring)
      from = to
    }
  }
  return rings
}

const unite = (state: BrushState, sweeps: Polygons) =>
  simplifyBrushPolygons(state, clipperUnionAlong(sweeps, brushTolerance(state) / 8))

/** What the brush covers on its way from the start along the points. */
export function sweepBrushPolygon(
  state: BrushState,
  start: BrushPoint,
  points: readonly BrushPoint[],
  startIndex = 0,
): Polygons {
  if (!points[startIndex]) throw new UnexpectedError('Invalid segments starting index')
  return unite(state, brushSweeps(state, start, points, startIndex))
}

export function inkStrokeOutline(points: readonly BrushPoint[], shape: BrushShape, quality = 1): Polygons {
  const state: BrushState = { ...initBrushState(shape), quality }
  const [start] = points
  if (!start) throw new UnexpectedError('Invalid ink polyline')
  const footprint = brushFootprint(state, start)
  if (points.length === 1) return simplifyBrushPolygons(state, [footprint])
  return unite(state, [footprint, ...brushSweeps(state, start, points, 1)])
}

/** Without a width, the path is the outline itself. Ink of other programs also comes in curves and several strokes. */
export function inkPathOutline(path: Path, strokeWidth?: number): Polygons {
  const lines = pathToPolygons(path)
  if (!strokeWidth) return lines
  const radius = strokeWidth / 2
  const brush: BrushShape = { type: 'ellipse', radiusX: radius, radiusY: radius }
  const strokes = lines.map((line) =>
    inkStrokeOutline(
      line.map(({ x, y }) => ({ x: fromFixedPoint(x), y: fromFixedPoint(y) })),
      brush,
      0.5,
    ),
  )
  return clipperUnionAll(strokes)
}
