import type { QuarterTurns } from '@/core/geometry/angles'
import type { AnnotationRecord } from '../records'
import { getPresetScale, METRIC_IDENTITY, type MeasurementScale } from './scales'

type MarkupPlace = Partial<Pick<AnnotationRecord, 'pageId' | 'scaleId' | 'scale' | 'turns'>>

/** What only the documents know about the page of a markup. */
export interface PageLookup {
  getScale(place: MarkupPlace): MeasurementScale
  /** Undefined while nothing is known of the page. */
  getTurns(pageId: string | undefined): QuarterTurns | undefined
}

let lookup: PageLookup | undefined

/** The PDF worker sets none: there, records bring their scale and turns along. */
export function setPageLookup(pages: PageLookup | undefined) {
  lookup = pages
}

/** The scale that a markup measures with. */
export const getAnnotationScale = (place: MarkupPlace): MeasurementScale =>
  lookup?.getScale(place) ?? place.scale ?? getPresetScale(place.scaleId) ?? METRIC_IDENTITY

/** How the markup's page is turned now, which may have changed since the markup was made. */
export const getPageTurns = (place: MarkupPlace): QuarterTurns => lookup?.getTurns(place.pageId) ?? place.turns ?? 0
