import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { pathBounds, transformPathRaw } from '@/core/geometry/path-commands'
import { rectCenter, rectContainsPoint } from '@/core/geometry/rectangles'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import type { PageKey } from '@/core/values/document-keys'
import { ownValue } from '@/core/values/records'
import { getPageScale, getPendingScale } from './page-scales'

type DrawingsByPage = Readonly<Record<string, PageDrawings>>

declare module '@/core/store/root-state' {
  interface RootState {
    /** Of pages with drawings that have scales of their own, once they were in view */
    pageDrawings?: DrawingsByPage
  }
}

const slice = defineStore(store, {
  key: 'pageDrawings',
  initialState: {} as DrawingsByPage,
  persist: false,
  reach: 'window',
})

export const setPageDrawings = slice.defineSliceAction('set', (state, pageId: string, drawings: PageDrawings) => ({
  ...state,
  [pageId]: drawings,
}))

export const getPageDrawings = (state: RootState, pageId: string | undefined): PageDrawings | undefined =>
  ownValue(slice.getState(state), pageId)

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
