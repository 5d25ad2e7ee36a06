import { useEffect, useState } from 'react'
import { getFirstLook } from '@/canvas/pages/pdf-page/raster-look'
import { rasterScalesFor } from '@/canvas/pages/pdf-page/raster-scales'
import {
  type PageRasterCacheEntry,
  readPageRaster,
  releasePageRaster,
  storePageRaster,
} from '@/canvas/pages/rasters/page-rasters'
import { RASTER_PRIORITIES, rasterTaskQueue } from '@/canvas/pages/rasters/raster-queue'
import { delayResolve } from '@/core/async/calls'
import { CancelledError } from '@/core/errors'
import { quarterTurnsToDegrees } from '@/core/geometry/angles'
import { getState, useStoreSelector } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { withDocument } from '@/documents/opening/document-handle'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { sdkRasterizePage } from '@/documents/worker/pdf-worker-client'

/** Draws a page of a document that may not be open, and keeps the picture on this device. */
async function drawPage(documentId: string, pageIndex: number, signal: AbortSignal): Promise<PageKey | undefined> {
  const documentKey = { documentId }
  return withDocument(documentKey, async (document) => {
    const page = getPageAtIndex(documentId, pageIndex)(getState())
    if (!page?.dimensions || signal.aborted) return undefined
    const pageKey = pageKeyOf(documentKey, page)
    const { look, ...drawn } = getFirstLook(getState(), pageKey, page.dimensions.turns)
    const scale = rasterScalesFor(page.dimensions).low * devicePixelRatio
    const { strokeIgnoreWeight, strokeThicknessScale } = look
    const options = { scale, ...drawn, strokeIgnoreWeight, strokeThicknessScale }
    const picture = await sdkRasterizePage(document, pageIndex, null, options)
    const stored = storePageRaster({ pageKey, name: 'low', picture, scale, look, isTransparent: false, documentId })
    stored.catch((failure) => console.warn('Keeping a picture failed', failure))
    return pageKey
  })
}

/** Milliseconds; what rushes by while a list is scrolled is neither fetched nor drawn. */
export const REST = 100

type Found = PageRasterCacheEntry | null

/** Let go of it with `releasePageRaster`. */
async function findPicture(documentId: string, pageIndex: number, isDrawn: boolean, signal: AbortSignal) {
  const page = getPageAtIndex(documentId, pageIndex)(getState())
  const known = page ? await readPageRaster({ pageId: page.id }, 'low', { signal }) : null
  // Somebody else may have turned the page since it was drawn here.
  if (known?.rotation === quarterTurnsToDegrees(page?.dimensions?.turns ?? 0)) return known
  releasePageRaster(known)
  if (!isDrawn) return null
  await delayResolve(undefined, REST)
  if (signal.aborted) return null
  const view = {}
  signal.addEventListener('abort', () => rasterTaskQueue.cancel(view))
  const drawn = await rasterTaskQueue.schedule(view, `${documentId}/${pageIndex}`, {
    priority: () => RASTER_PRIORITIES.low,
    run: (aborted) => drawPage(documentId, pageIndex, aborted),
  })
  return drawn ? readPageRaster(drawn, 'low', { signal }) : null
}

/** Counts how often another page has come to this place, or was turned there. That a page becomes known is no change. */
function usePageChanges(documentId: string, pageIndex: number): number {
  const look = useStoreSelector((state) => {
    const page = getPageAtIndex(documentId, pageIndex)(state)
    return page?.dimensions && `${page.id} ${page.dimensions.turns}`
  })
  const [seen, setSeen] = useState({ look, changes: 0 })
  if (look && look !== seen.look) setSeen({ look, changes: seen.changes + (seen.look ? 1 : 0) })
  return seen.changes
}

/**
 * The page as this device has drawn it; undefined until it is known whether there is such a picture. With `isDrawn`, one
 * that is missing is made.
 */
export function useDrawnPicture(documentId: string, pageIndex: number, isDrawn: boolean): Found | undefined {
  const [picture, setPicture] = useState<Found>()
  const changes = usePageChanges(documentId, pageIndex)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page, or one that was turned, has another picture.
  useEffect(() => {
    const life = new AbortController()
    let held: Found = null
    const take = (found: Found) => {
      if (life.signal.aborted) return releasePageRaster(found)
      held = found
      setPicture(found)
    }
    findPicture(documentId, pageIndex, isDrawn, life.signal).then(take, (failure) => {
      if (!CancelledError.is(failure)) console.warn('A page could not be drawn', failure)
      take(null)
    })
    return () => {
      life.abort()
      releasePageRaster(held)
      setPicture(undefined)
    }
  }, [documentId, pageIndex, isDrawn, changes])
  return picture
}
