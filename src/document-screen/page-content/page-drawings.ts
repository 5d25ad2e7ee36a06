import { useContext, useEffect } from 'react'
import { applyToNumber, hasDetails, type MeasurementScale, type PageDrawings } from '@/annotations/measurement/scales'
import { isSameRatio } from '@/annotations/measurement/sheet-scales'
import { isUnitless } from '@/annotations/measurement/units'
import { getState, useStoreSelector } from '@/core/store/access'
import { deepEqual } from '@/core/values/deep-equal'
import { isPdfDocumentKey, type PageKey } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { getPageDrawings } from '@/documents/store/page-drawings'
import { defaultIdentityScale, getPageScale, setPageScales } from '@/documents/store/page-scales'
import { changePageHere } from '@/documents/store/pages-slice'
import { sdkGetPageDrawings } from '@/documents/worker/pdf-worker-client'

/** Until the page's words are read, its unit is a guess. Earlier versions never read them, and took a sheet for its drawings. */
const isMisread = (known: MeasurementScale, found: MeasurementScale) =>
  known.unit === found.unit
    ? !isSameRatio(known, found)
    : isUnitless(known.unit) || Math.abs(applyToNumber(known, 1) / applyToNumber(found, 1) - 1) < 0.01

/** Tells that the page was read: what an earlier version took for a detail there follows the page. */
const NO_DRAWINGS: PageDrawings = { drawings: [] }

/** Whoever measures on the page needs to know which drawings there have scales of their own. */
export function usePageDrawings(pageKey: PageKey, pageIndex: number): void {
  const document = useContext(DocumentHandleContext)
  const { documentId, pageId } = pageKey
  // Without any scale in its file, a page has none before somebody measures there.
  const scale = useStoreSelector((state) => (isPdfDocumentKey(pageKey) ? getPageScale(state, pageId) : undefined))
  useEffect(() => {
    if (!scale || !document) return
    const find = async () => {
      const found = await sdkGetPageDrawings(document, pageIndex)
      const drawings = hasDetails(found) ? found : NO_DRAWINGS
      if (!deepEqual(drawings, getPageDrawings(getState(), pageId)))
        changePageHere(documentId, pageId, { scaledDrawings: drawings })
      const main = found.drawings.find(({ scale }) => !scale.isOfDetail)?.scale
      const known = getPageScale(getState(), pageId)
      if (!known || known.isChosen) return
      if (main && isMisread(known, main)) setPageScales([{ ...main, documentId, pageId }])
      // Only files measure without a unit, and this one says no scale that still holds.
      if (!main && isUnitless(known.unit)) setPageScales([{ ...defaultIdentityScale(getState()), documentId, pageId }])
    }
    find().catch((failure) => console.warn('Reading the scales of a page failed', failure))
  }, [scale, document, documentId, pageId, pageIndex])
}
