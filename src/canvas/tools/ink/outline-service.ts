import type { BrushPoint, BrushShape, BrushState } from '@/annotations/geometry/ink-brush'
import { initBrushState } from '@/annotations/geometry/ink-brush'
import { brushFootprint, simplifyBrushPolygons, sweepBrushPolygon } from '@/annotations/geometry/ink-outline'
import { UnexpectedError } from '@/core/errors'
import { clipperUnion } from '@/core/geometry/clipper'
import type { Matrix2D } from '@/core/geometry/matrices'
import { copyPoint } from '@/core/geometry/points'
import { type Polygons, transformFixedPolygonsMut } from '@/core/geometry/polygons'
import { simplifyPolyline } from '@/core/geometry/polylines'

export const OUTLINE_SERVICE_NAME = 'ink.outline'

interface InkOutline {
  readonly brush: BrushState
  /** Points that were received and not yet swept. */
  queue: BrushPoint[]
  timer: ReturnType<typeof setTimeout> | undefined
  lastPoint: BrushPoint | undefined
  /** The outline so far, each piece at least twice as large as the next: few of them are united again with every frame. */
  pieces: Polygons[]
}

/** Points of one frame are swept together. No animation frame: those stop in a hidden tab, where a stroke must still end. */
const FRAME_MS = 16
/** In the unit of the samples, which is a pixel. */
const QUEUE_TOLERANCE = 0.01

const outlines = new Map<string, InkOutline>()

function outlineOf(id: string): InkOutline {
  const outline = outlines.get(id)
  if (!outline) throw new UnexpectedError(`Polygon with id ${id} not found`)
  return outline
}

const cornerCount = (polygons: Polygons) => polygons.reduce((count, ring) => count + ring.length, 0)

function addPiece({ pieces }: InkOutline, swept: Polygons) {
  let piece = swept
  for (let last = pieces.at(-1); last && cornerCount(last) < 2 * cornerCount(piece); last = pieces.at(-1)) {
    pieces.pop()
    piece = clipperUnion([...last, ...piece])
  }
  pieces.push(piece)
}

function sweepQueue(outline: InkOutline) {
  clearTimeout(outline.timer)
  outline.timer = undefined
  const { queue, brush, lastPoint } = outline
  if (queue.length === 0) return
  if (!lastPoint) throw new UnexpectedError('No last point')
  const points = queue.length > 2 ? simplifyPolyline(queue, QUEUE_TOLERANCE) : queue
  addPiece(outline, sweepBrushPolygon(brush, lastPoint, points))
  outline.lastPoint = points.at(-1)
  outline.queue = []
}

function sweepLater(outline: InkOutline) {
  outline.timer ??= setTimeout(() => {
    try {
      sweepQueue(outline)
    } catch (error) {
      // The points are still queued: the end of the stroke meets the same error and tells the caller.
      console.error('Sweeping ink failed', error)
    }
  }, FRAME_MS)
}

function uniteSoFar(outline: InkOutline): Polygons {
  if (outline.pieces.length > 1) outline.pieces = [clipperUnion(outline.pieces.flat())]
  const [polygon] = outline.pieces
  if (!polygon) throw new UnexpectedError('No polygon')
  return polygon
}

/**
 * Grows the outlines of strokes while they are drawn. The results are in fixed point; a matrix maps them like points of the
 * page.
 */
export const INK_OUTLINE_METHODS = {
  init(id: string, shape: BrushShape, quality = 1): void {
    clearTimeout(outlines.get(id)?.timer)
    const brush = { ...initBrushState(shape), quality }
    outlines.set(id, { brush, queue: [], timer: undefined, lastPoint: undefined, pieces: [] })
  },

  start(id: string, point: BrushPoint): void {
    const outline = outlines.get(id)
    if (!outline) throw new UnexpectedError(`Outline with id ${id} not found`)
    outline.lastPoint = point
    outline.pieces = [[brushFootprint(outline.brush, point)]]
  },

  segments(id: string, points: readonly BrushPoint[]): void {
    const outline = outlineOf(id)
    outline.queue.push(...points)
    sweepLater(outline)
  },

  /** The finished outline with all points that were sent; the id is then forgotten. */
  end(id: string, matrix?: Matrix2D): Polygons {
    const outline = outlineOf(id)
    outlines.delete(id)
    if (outline.pieces.length === 0) throw new UnexpectedError('End called without starting')
    sweepQueue(outline)
    const polygons = simplifyBrushPolygons(outline.brush, uniteSoFar(outline))
    return matrix ? transformFixedPolygonsMut(polygons, matrix) : polygons
  },

  cancel(id: string): void {
    clearTimeout(outlineOf(id).timer)
    outlines.delete(id)
  },

  /** What has been swept so far, without waiting for the points still queued. */
  getPolygon(id: string, matrix?: Matrix2D): Polygons {
    const polygons = uniteSoFar(outlineOf(id))
    if (!matrix) return polygons
    return transformFixedPolygonsMut(
      polygons.map((ring) => ring.map((point) => copyPoint(point))),
      matrix,
    )
  },
}

export type InkOutlineMessages = typeof INK_OUTLINE_METHODS
