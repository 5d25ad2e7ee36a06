import { PreconditionError } from '@/core/errors'
import type { Point } from '@/core/geometry/points'
import { type EdgeRect, pageBoxToRect } from '@/core/geometry/rectangles'
import type { EngineDocument } from '@/engine/document'
import type { EnginePage } from '@/engine/page'
import { eachPageSegment } from '@/engine/page-paths'
import type { DrawnCorners, LayerRenderOptions } from './contract'
import { findCorners } from './drawn-corners'
import { HatchFilter } from './hatches'
import { LineGrid } from './line-grid'
import { PointGrid } from './point-grid'
import { shownPage } from './shown-pages'

interface SnapGeometry {
  readonly document: EngineDocument
  readonly key: string
  readonly revision: number
  readonly points: PointGrid
  readonly lines: LineGrid
}

/** A drag asks many times for the same page; building its geometry is what takes long. */
let cached: SnapGeometry | undefined

/** To be called when a document is closed. */
export function dropSnapCache(document: EngineDocument) {
  if (cached?.document === document) cached = undefined
}

/** Large plans have a million numbers: growing a plain list by each would take longer than reading them. */
function withMoreRoom(numbers: Float64Array): Float64Array {
  const larger = new Float64Array(2 * numbers.length)
  larger.set(numbers)
  return larger
}

/** Ends and middles of everything drawn on the page, as far as it can be seen, and its lines, but for hatches. */
function readGeometry(page: EnginePage): Pick<SnapGeometry, 'points' | 'lines'> {
  const { left, top, right, bottom } = pageBoxToRect(page.cropBox)
  let coordinates: Float64Array = new Float64Array(4096)
  let count = 0
  const lines = new LineGrid()
  const hatches = new HatchFilter(lines.add)
  const add = (x: number, y: number) => {
    if (x < left || x > right || y < top || y > bottom) return
    if (count === coordinates.length) coordinates = withMoreRoom(coordinates)
    coordinates[count++] = x
    coordinates[count++] = y
  }
  eachPageSegment(page, (x1, y1, x2, y2, middleX, middleY, isCurve) => {
    add(x1, y1)
    add(middleX, middleY)
    add(x2, y2)
    // Only the ends of a curve lie where it is drawn: each is a line without a length.
    if (isCurve) {
      lines.add(x1, y1, x1, y1)
      lines.add(x2, y2, x2, y2)
    } else hatches.add(x1, y1, x2, y2)
  })
  hatches.end()
  return { points: new PointGrid(coordinates.subarray(0, count)), lines }
}

function geometryOf(
  document: EngineDocument,
  pageIndex: number,
  pageKey: string,
  layers: LayerRenderOptions | null | undefined,
): SnapGeometry {
  const { revision } = document.objects
  const page = shownPage(document, pageIndex, layers)
  const key = `${pageKey} ${page.variant?.key}`
  if (cached?.document !== document || cached.key !== key || cached.revision !== revision) {
    cached = undefined
    cached = { document, key, revision, ...readGeometry(page) }
  }
  return cached
}

const GROWTH = 1.2
const WIDEST = 3
const MAX_SAMPLES = 8

/** How far each sample lies from its point, in steps: closer near by, wider further out. */
const SAMPLE_STEPS = Array.from({ length: MAX_SAMPLES }, (_, index) => Math.min(GROWTH ** index, WIDEST) * (index + 1))

/** The distances at which to look along one direction: as far as the bound, which eight samples may have to stretch for. */
export function sampleDistances(extent: number, step: number): number[] {
  if (extent <= 0) return []
  const count = SAMPLE_STEPS.findIndex((steps) => steps * step >= extent) + 1 || MAX_SAMPLES
  const stretch = Math.max(1, extent / ((SAMPLE_STEPS[count - 1] ?? 1) * step))
  const distances = SAMPLE_STEPS.slice(0, count).map((steps) => Math.min(steps * step * stretch, extent))
  const [last = 0, previous = 0] = distances.slice(-2).reverse()
  // The bound itself adds nothing right behind the sample before it.
  return last === extent && last - previous <= 2 * step ? distances.slice(0, -1) : distances
}

function samplesAround({ x, y }: Point, step: number, { left, top, right, bottom }: EdgeRect): Point[] {
  return [
    { x, y },
    ...sampleDistances(right - x, step).map((distance) => ({ x: x + distance, y })),
    ...sampleDistances(x - left, step).map((distance) => ({ x: x - distance, y })),
    ...sampleDistances(bottom - y, step).map((distance) => ({ x, y: y + distance })),
    ...sampleDistances(y - top, step).map((distance) => ({ x, y: y - distance })),
  ]
}

/** Points of the page's drawing near the given ones, or beside, above and below them. */
export function snapToPagePoints(
  document: EngineDocument,
  pageIndex: number,
  points: readonly Point[],
  cacheKey: string,
  step: number | null | undefined,
  bounds: EdgeRect | null | undefined,
  maxDistance: number,
  layers?: LayerRenderOptions | null,
): Point[] {
  const { points: drawn } = geometryOf(document, pageIndex, cacheKey, layers)
  if (step && !bounds) {
    throw new PreconditionError('PRECONDITION_SNAP_BOUNDS', 'Looking around points needs bounds').withData({ step })
  }
  const found = new Map<string, Point>()
  for (const candidate of step && bounds ? points.flatMap((point) => samplesAround(point, step, bounds)) : points) {
    const snapped = drawn.nearest(candidate)
    if (!snapped) continue
    // One coordinate is enough: it gives a line to move along.
    const isNear = points.some(({ x, y }) => Math.min(Math.abs(snapped.x - x), Math.abs(snapped.y - y)) <= maxDistance)
    const key = `${Math.round(snapped.x * 100)},${Math.round(snapped.y * 100)}`
    if (isNear && !found.has(key)) found.set(key, snapped)
  }
  return [...found.values()]
}

/** The corners of the page's drawing that lie within reach of the points, and the lines that pass there. */
export const findPageCorners = (
  document: EngineDocument,
  pageIndex: number,
  points: readonly Point[],
  cacheKey: string,
  reach: number,
  layers?: LayerRenderOptions | null,
): DrawnCorners => findCorners(geometryOf(document, pageIndex, cacheKey, layers).lines, points, reach)
