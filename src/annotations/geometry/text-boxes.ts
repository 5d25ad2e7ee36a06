import { memoizeLast } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import type { QuarterTurns } from '@/core/geometry/angles'
import { clipperUnion } from '@/core/geometry/clipper'
import type { Matrix2D } from '@/core/geometry/matrices'
import {
  type Path,
  type PathCommand,
  pathBounds,
  pathCommands,
  rectToPath,
  transformPath,
} from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { fixedPolygonsBounds, pathToPolygons } from '@/core/geometry/polygons'
import {
  closestPointOnRect,
  deflateRect,
  type EdgeRect,
  inflateRect,
  makeRect,
  rectFromPoints,
  rectHeight,
  rectWidth,
  ZERO_RECT,
} from '@/core/geometry/rectangles'
import { strokeOutline } from '@/core/geometry/stroke-outlines'
import { roundTo } from '@/core/values/numbers'
import { fontSizeOf, lineWidthOf } from '../appearance'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from '../records'
import { createTextLayout, type LayoutText, layoutText, TEXT_FONT_BEHAVIOR, type TextLayout } from '../text-layout'
import { getTextMeasurement } from '../text-measurement'
import type { AnnotationGeometry, UnboundGeometry } from './annotation-geometry'
import { type LineEndStyle, lineWithEnds } from './line-ends'
import { strokePathPolygons } from './shapes'

const { LVec2 } = pathCommands

/** Keeps the last layout, and makes a new one when a font has arrived since. */
function rememberLayout(layout: LayoutText) {
  const remembered = memoizeLast((_measurement: unknown, ...args: Parameters<LayoutText>) => layout(...args))
  return (...args: Parameters<LayoutText>) => remembered(getTextMeasurement(), ...args)
}

export function textGeometry(): UnboundGeometry<AnnotationGeometry<TextLayout>> {
  const layout = rememberLayout(layoutText)
  const outline = memoizeLast(strokeOutline)
  const bounds = memoizeLast(pathBounds)
  const inflated = memoizeLast(inflateRect)

  const drawable = (annotation: AnnotationRecord) =>
    layout(
      fontSizeOf(annotation),
      annotation.fontFamily ?? DEFAULT_FONT_FAMILY,
      annotation.content || annotation.placeholder || '',
      annotation.bounds ?? ZERO_RECT,
      annotation.matrix,
      lineWidthOf(annotation),
      annotation.horizontalAlignment,
    )
  return {
    drawable,
    polygon: (annotation) => outline(drawable(annotation).borderPath, lineWidthOf(annotation) / 2, 0),
    boundingBox(annotation) {
      const { borderPath, outer } = drawable(annotation)
      const width = lineWidthOf(annotation)
      return width ? inflated(bounds(borderPath), width / 2) : bounds(outer)
    },
    flushBoundingBox: (annotation) => pathBounds(drawable(annotation).outer),
    vertices: (annotation) => drawable(annotation).borderPoints,
  }
}

export interface TextFrame {
  readonly bounds: EdgeRect
  readonly matrix: Matrix2D
}

/** The frame in which text reads upright on a page that is shown turned, placed on the box. */
export function textFrameOfBox(box: EdgeRect, turns: QuarterTurns): TextFrame {
  const width = roundTo(rectWidth(box))
  const height = roundTo(rectHeight(box))
  const { left, top, right, bottom } = box
  const matrices: readonly Matrix2D[] = [
    [1, 0, 0, 1, left, top],
    [0, 1, -1, 0, right, top],
    [-1, 0, 0, -1, right, bottom],
    [0, -1, 1, 0, left, bottom],
  ]
  return {
    bounds: turns % 2 === 0 ? makeRect(0, 0, width, height) : makeRect(0, 0, height, width),
    matrix: matrices[turns] ?? matrices[0] ?? [1, 0, 0, 1, left, top],
  }
}

export interface CalloutDrawable {
  readonly text: TextLayout
  readonly arrowHead: Point
  readonly elbow: Point
  readonly edge1: Point
  readonly edge2: Point
  readonly edge3: Point
  readonly edge4: Point
  /** From the elbow to the box. */
  readonly join: PathCommand
  readonly arm: Path
  readonly box: Path
  /** Arm and box. */
  readonly stroke: Path
}

interface CalloutLines extends Omit<CalloutDrawable, 'text'> {
  readonly frame: TextFrame
}

function layoutCalloutLines(
  geometry: Path,
  matrix: Matrix2D,
  lineWidth: number,
  startStyle: LineEndStyle,
  turns: QuarterTurns,
): CalloutLines {
  const [arrowHead, elbow, edge1, edge2] = transformPath(geometry, matrix)
  if (!arrowHead || arrowHead.type === 'Z' || !elbow || elbow.type === 'Z') {
    throw new UnexpectedError('geometry/callout: arrowHead or elbow is undefined').withData({ geometry, matrix })
  }
  if (!edge1 || edge1.type === 'Z' || !edge2 || edge2.type === 'Z') {
    throw new UnexpectedError('geometry/callout: edge1 or edge2 is undefined').withData({
      geometry,
      matrix,
      arrowHead,
      elbow,
      edge1,
      edge2,
    })
  }
  const rect = rectFromPoints(edge1, edge2)
  const leader = lineWithEnds([arrowHead, LVec2(elbow)], lineWidth, { startStyle: startStyle || 'openArrow' })
  const join = LVec2(closestPointOnRect(rect, elbow))
  const arm = [...leader.full, join]
  const box = rectToPath(rect)
  return {
    arrowHead,
    elbow,
    edge1,
    edge2,
    edge3: { x: edge1.x, y: edge2.y },
    edge4: { x: edge2.x, y: edge1.y },
    join,
    arm,
    box,
    stroke: [...arm, ...box],
    frame: textFrameOfBox(deflateRect(rect, lineWidth / 2), turns),
  }
}

export function calloutGeometry(): UnboundGeometry<AnnotationGeometry<CalloutDrawable>> {
  const lines = memoizeLast(layoutCalloutLines)
  const layout = rememberLayout(createTextLayout(TEXT_FONT_BEHAVIOR))
  const combined = memoizeLast(
    ({ frame, ...shapes }: CalloutLines, text: TextLayout): CalloutDrawable => ({
      ...shapes,
      text,
    }),
  )
  const union = memoizeLast((arm: Path, box: Path, textBorder: Path, lineWidth: number) =>
    clipperUnion(
      [...strokePathPolygons(arm, lineWidth), ...strokeOutline(box, lineWidth / 2, -lineWidth / 2, 10)],
      pathToPolygons(textBorder),
    ),
  )
  const bounds = memoizeLast(fixedPolygonsBounds)
  const deflated = memoizeLast((rect: EdgeRect, amount: number) => deflateRect(rect, amount))
  const corners = memoizeLast(({ arrowHead, elbow, edge1, edge2, edge3, edge4 }: CalloutLines): readonly Point[] => [
    arrowHead,
    elbow,
    edge1,
    edge2,
    edge3,
    edge4,
  ])

  const linesOf = (annotation: AnnotationRecord) =>
    lines(
      annotation.geometry ?? [],
      annotation.matrix,
      lineWidthOf(annotation),
      annotation.startStyle,
      annotation.turns,
    )
  const drawable = (annotation: AnnotationRecord) => {
    const shapes = linesOf(annotation)
    const text = layout(
      fontSizeOf(annotation),
      annotation.fontFamily ?? DEFAULT_FONT_FAMILY,
      annotation.content ?? '',
      shapes.frame.bounds,
      shapes.frame.matrix,
      lineWidthOf(annotation),
      annotation.horizontalAlignment,
    )
    return combined(shapes, text)
  }
  const polygon = (annotation: AnnotationRecord) => {
    const { arm, box, text } = drawable(annotation)
    return union(arm, box, text.borderPath, lineWidthOf(annotation))
  }
  const boundingBox = (annotation: AnnotationRecord) => bounds(polygon(annotation))
  return {
    drawable,
    polygon,
    boundingBox,
    flushBoundingBox: (annotation) => deflated(boundingBox(annotation), lineWidthOf(annotation) / 2),
    vertices: (annotation) => corners(linesOf(annotation)),
  }
}
