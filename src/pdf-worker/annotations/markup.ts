import { lineWidthOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import { curveBounds } from '@/core/geometry/curves'
import { IDENTITY_MATRIX, type Matrix2D, matrixRotation, rotationMatrix } from '@/core/geometry/matrices'
import { type Path, transformPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { fixedPolygonsBounds } from '@/core/geometry/polygons'
import {
  type EdgeRect,
  inflateRect,
  rectCenter,
  rectHeight,
  rectToArray,
  rectWidth,
  transformRect,
  unionRects,
  ZERO_RECT,
} from '@/core/geometry/rectangles'
import { isVisibleColor } from '@/core/values/colors'
import { roundTo } from '@/core/values/numbers'
import { ContentBuilder } from '@/engine/content-builder'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { EngineAnnotationInput } from '../contract'
import type { Sheet } from './appearances'
import { type PdfSubtype, putBorderStyle, putBorderWidth, putDashStyle, putFillColor, putStrokeColor } from './keys'

export type OfType<Type extends AnnotationType> = AnnotationRecord & { readonly type: Type }

/** A markup on its way into a file. */
export interface Markup<Type extends AnnotationType = AnnotationType> {
  readonly page: EnginePage
  readonly input: EngineAnnotationInput
  readonly record: OfType<Type>
  /** Has the keys that all annotations share. */
  readonly annotation: PdfDictionary
}

export interface Writer<Type extends AnnotationType> {
  readonly subtype: PdfSubtype | ((record: OfType<Type>) => PdfSubtype)
  /** Adds the keys of its kind and the appearance. */
  write(markup: Markup<Type>): Promise<void>
}

// ---- look ----

export function putColors(annotation: PdfDictionary, { stroke, strokeOpacity, fill, fillOpacity }: AnnotationRecord) {
  if (isVisibleColor(stroke) && strokeOpacity !== 0) putStrokeColor(annotation, stroke, strokeOpacity)
  if (isVisibleColor(fill) && fillOpacity !== 0) putFillColor(annotation, fill, fillOpacity)
}

export function putLook(annotation: PdfDictionary, record: AnnotationRecord) {
  putBorderWidth(annotation, lineWidthOf(record))
  putBorderStyle(annotation, record.borderStyle)
  putDashStyle(annotation, record.strokeStyle)
  putColors(annotation, record)
}

// ---- place ----

export const pagePath = ({ geometry = [], matrix }: AnnotationRecord): Path => transformPath(geometry, matrix)

export const pointsOf = (path: Path): readonly Point[] => path.filter((command) => command.type !== 'Z')

export const verticesOf = (path: Path): number[] => pointsOf(path).flatMap(({ x, y }) => [x, y])

export const boxOf = (record: AnnotationRecord): EdgeRect => getAnnotationGeometry(record).boundingBox() ?? ZERO_RECT

/** With the bulges of curves and the tips of corners, which reach beyond the markup's own box. */
export function drawnBox(record: AnnotationRecord, path: Path): EdgeRect {
  const curves = inflateRect(curveBounds(path), record.strokeOpacity ? lineWidthOf(record) / 2 : 0)
  const corners =
    record.strokeLinejoin === 'miter' ? [fixedPolygonsBounds(getAnnotationGeometry(record).polygon())] : []
  // What covers no area has a box without size in the page's corner.
  const boxes = [boxOf(record), ...corners].filter((box) => rectWidth(box) > 0 || rectHeight(box) > 0)
  return unionRects(curves, ...boxes)
}

/** What "RD" holds: how far each side of the shape lies inside the annotation's rectangle. */
export const sideDistances = (rect: EdgeRect, shape: EdgeRect): number[] =>
  [shape.left - rect.left, shape.top - rect.top, rect.right - shape.right, rect.bottom - shape.bottom].map((distance) =>
    roundTo(distance, 1e5),
  )

// ---- appearance ----

/** Shows the drawing as the annotation, and makes its rectangle fit: any other would stretch the drawing. */
export async function setAppearance(
  { annotation, page }: Markup,
  box: EdgeRect,
  draw: (sheet: Sheet) => void | Promise<void>,
  turn: Matrix2D = IDENTITY_MATRIX,
) {
  const { objects } = page.document
  const sheet: Sheet = { objects, content: new ContentBuilder(objects), box }
  await draw(sheet)
  const isTurned = turn !== IDENTITY_MATRIX
  const matrix = isTurned ? rotationMatrix(matrixRotation(turn), rectCenter(box)) : IDENTITY_MATRIX
  const rect = isTurned ? transformRect(box, turn) : box
  annotation.assign({
    AP: { N: sheet.content.toForm(box, matrix) },
    Rect: rectToArray(rect).map((value) => roundTo(value, 1e5)),
  })
}
