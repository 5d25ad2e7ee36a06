import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { CancelledError, isConnectionFailure } from '@/core/errors'
import { getState } from '@/core/store/access'
import { isVolatileDocumentKey } from '@/core/values/document-keys'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getPageById } from '@/documents/store/pages-slice'
import { getShownLayers } from '@/documents/store/shown-layers'
import { sdkGetPageText } from '@/documents/worker/pdf-worker-client'
import type { LayerRenderOptions } from '@/pdf-worker/contract'
import { REST_MS } from '../../viewport/scene-layer'
import { getCachedPageText, setCachedPageText } from '../rasters/page-text'
import {
  type PageWork,
  pagePriority,
  RASTER_PRIORITIES,
  rasterTaskKey,
  rasterTaskQueue,
  schedulePageAnnotationsLoad,
} from '../rasters/raster-queue'
import type { PageView } from './page-view'

const report = (work: PageWork) => (failure: unknown) => {
  if (!CancelledError.is(failure) && !isConnectionFailure(failure)) reportErrorOnce(`page ${work}`, failure)
}

/** Has the text and the markups of a page read from the file when somebody stays there. */
export class PageReader {
  /** The page whose text was read for this view */
  #pageId: string | undefined
  /** With which it was read */
  #layers: LayerRenderOptions | null = null

  schedule(view: PageView): void {
    const { pageKey, document, viewport, isThumbnail } = view
    if (isThumbnail || isVolatileDocumentKey(pageKey)) return
    const priority = (behind: number) => () => {
      const isMoving = viewport && Date.now() - viewport.lastTransform < REST_MS
      return isMoving ? null : pagePriority(view, RASTER_PRIORITIES.low, RASTER_PRIORITIES.preload) + behind
    }
    const hasFile = getDocumentById(document.id)(getState())?.hasRetrievedDataFromDocument
    if (hasFile && !getPageById(pageKey.pageId)(getState())?.documentAnnotationsStatus) {
      schedulePageAnnotationsLoad(this, { pageKey, document, priority: priority(1) }).catch(report('annotations'))
    }
    const layers = getShownLayers(document.id)(getState())
    const isOutdated = this.#pageId === pageKey.pageId && this.#layers !== layers
    if (getCachedPageText(pageKey.pageId) && !isOutdated) return
    const readText = async () => {
      this.#pageId = pageKey.pageId
      this.#layers = layers
      const text = sdkGetPageText(document, pageKey.page - 1)
      setCachedPageText(pageKey.pageId, text)
      await text
    }
    rasterTaskQueue
      .schedule(this, rasterTaskKey(pageKey, 'text'), { priority: priority(2), params: [layers], run: readText })
      .catch(report('text'))
  }

  stop(): void {
    rasterTaskQueue.cancel(this)
    // Every letter with its place: too much to keep for each page that was ever seen.
    if (this.#pageId !== undefined) setCachedPageText(this.#pageId, null)
    this.#pageId = undefined
  }
}
