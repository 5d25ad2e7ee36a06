/*
 * Paints ink straight onto a 2D canvas while a stroke is being drawn. A brush joins the changing
 * state of the nib with its context; a dot opens the stroke, then each stretch between
 * neighbouring points is filled as a shape of its own. The same brush object must go through all
 * calls of one stroke, because the sweeps read and update its direction and width.
 */
import type { Point } from '@/core/geometry/points'
import {
  type BrushPoint,
  type BrushShape,
  type BrushState,
  ellipseBrushDot,
  initBrushState,
  placeBrushShape,
  sweepEllipseBrush,
  sweepPolylineBrush,
} from './ink-brush'
import { createEllipseSweep } from './ink-sweeps'

/** While the pen moves, every sweep is painted at once; only the finished stroke gets an exact outline. */
export type CanvasBrush = BrushState & { readonly context2d: CanvasRenderingContext2D }

export function createCanvasBrush(
  context2d: CanvasRenderingContext2D,
  shape: BrushShape,
  fillStyle: string,
  { fillOpacity = 1, blendMode = 'normal' } = {},
): CanvasBrush {
  // Sweeps overlap: the whole canvas is transparent, not each of them.
  context2d.canvas.style.opacity = String(fillOpacity)
  context2d.canvas.style.mixBlendMode = blendMode
  context2d.fillStyle = fillStyle
  return { ...initBrushState(shape), context2d }
}

/**
 * The transform is reset so that the rectangle counts in canvas pixels, whatever scale is set;
 * restoring brings the caller's transform back.
 */
export function clearBrushCanvas({ context2d }: CanvasBrush) {
  context2d.save()
  context2d.resetTransform()
  context2d.clearRect(0, 0, context2d.canvas.width, context2d.canvas.height)
  context2d.restore()
}

/**
 * On an empty path the first lineTo only sets the starting point, and fill closes the ring.
 */
function fillPolygon(context: CanvasRenderingContext2D, points: readonly Point[]) {
  context.beginPath()
  for (const { x, y } of points) context.lineTo(x, y)
  context.fill()
}

/**
 * Must come before the sweeps of a calligraphy stroke: without its starting point, the width
 * factor at each sweep's end would stay at 0.5.
 */
export function drawBrushDot(brush: CanvasBrush, point: BrushPoint) {
  const { context2d } = brush
  if (brush.type === 'polyline') return fillPolygon(context2d, placeBrushShape(brush, point))
  ellipseBrushDot(brush, point, (radiusX, radiusY) => {
    context2d.beginPath()
    context2d.ellipse(point.x, point.y, radiusX, radiusY, 0, 0, 2 * Math.PI)
    context2d.fill()
  })
}

const sweepOnScreen = createEllipseSweep(32)

export function drawBrushStroke(brush: CanvasBrush, from: BrushPoint, points: readonly BrushPoint[]) {
  const { context2d } = brush
  const addCorner = (x: number, y: number) => context2d.lineTo(x, y)
  let previous = from
  for (const point of points) {
    if (brush.type === 'polyline') {
      sweepPolylineBrush(brush, previous, point, (hull) => fillPolygon(context2d, hull))
    } else {
      sweepEllipseBrush(brush, previous, point, (start, end, startX, startY, endX, endY) => {
        context2d.beginPath()
        sweepOnScreen(
          { x: start.x, y: start.y, radiusX: startX, radiusY: startY },
          { x: end.x, y: end.y, radiusX: endX, radiusY: endY },
          addCorner,
        )
        context2d.fill()
      })
    }
    // A later call has to pass the last point painted as its `from`, or a gap remains.
    previous = point
  }
}
