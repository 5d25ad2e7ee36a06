import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import { drawingAt } from '@/annotations/measurement/sheet-scales'
import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { pathBounds, transformPathRaw } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import type { RootState } from '@/core/store/root-state'
import { getPageById } from './pages-slice'

/** Those of a page where some have scales of their own, else an empty list; undefined until they are read */
export const getPageDrawings = (state: RootState, pageId = ''): PageDrawings | undefined =>
  getPageById(pageId)(state)?.scaledDrawings

/** It says in which drawing a markup lies. */
export function middleOfMarkup(markup: AnnotationRecord): Point {
  const { geometry = [], matrix } = flattenIfReference(markup)
  return rectCenter(pathBounds(transformPathRaw(geometry, matrix)))
}

/** What is measured there keeps it, wherever it is laid. */
export const asDetailScale = (scale: MeasurementScale): MeasurementScale => ({ ...scale, isOfDetail: true })

/** The scale of the drawing to which a new measurement belongs, on a page with several */
export function findDetailScale(
  state: RootState,
  pageId: string | undefined,
  markup: AnnotationRecord,
): MeasurementScale | undefined {
  const { drawings } = getPageDrawings(state, pageId) ?? {}
  const drawing = drawings && drawingAt(drawings, middleOfMarkup(markup))
  return drawing && asDetailScale(drawing.scale)
}
