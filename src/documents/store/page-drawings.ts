import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { pathBounds, transformPathRaw } from '@/core/geometry/path-commands'
import { rectCenter, rectContainsPoint } from '@/core/geometry/rectangles'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import { getPageScale, getPendingScale } from './page-scales'
import { getPageById } from './pages-slice'

/** Of pages with drawings that have scales of their own */
export const getPageDrawings = (state: RootState, pageId = ''): PageDrawings | undefined =>
  getPageById(pageId)(state)?.drawings

/** The scale of the drawing in whose area the middle of the markup lies, if that has another one than the page */
export function findDetailScale(
  state: RootState,
  { pageId }: PageKey,
  markup: AnnotationRecord,
): MeasurementScale | undefined {
  const { geometry = [], matrix } = flattenIfReference(markup)
  const middle = rectCenter(pathBounds(transformPathRaw(geometry, matrix)))
  const scale = getPageDrawings(state, pageId)?.drawings.findLast(({ box }) => rectContainsPoint(box, middle))?.scale
  return scale?.isOfDetail ? scale : undefined
}

/** Whoever has chosen a scale for a page means it for all that is measured there from then on. */
export function isScaleChosen(state: RootState, pageKey: PageKey): boolean {
  const scale = getPageScale(state, pageKey.pageId)
  const isChosen = scale ? scale.isChosen === true : getPendingScale(pageKey)(state) !== null
  return isChosen || getPageDrawings(state, pageKey.pageId)?.isScaleChosen === true
}
