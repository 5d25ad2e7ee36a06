import { dispatch, getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { loadPageAnnotationsFromFileAction } from '@/documents/files/file-markups'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { readPageThumbnail } from '@/documents/storage/page-thumbnails'
import { getPageById } from '@/documents/store/pages-slice'
import { pdfSdkClient } from '@/documents/worker/pdf-sdk-client'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { createTaskQueue } from './task-queue'

/** All work on pages goes through it: rasters, texts and the markups that files bring along. */
export const rasterTaskQueue = createTaskQueue()

export type PageWork = 'low' | 'high' | 'sharp' | 'text' | 'annotations'

export const rasterTaskKey = ({ pageId }: Pick<PageKey, 'pageId'>, work: PageWork): string => `${pageId}-${work}`

/** The smaller, the sooner. Between two kinds there is room for the distance of 10,000 pages. */
export const RASTER_PRIORITIES = {
  /** Nobody should look at an empty page. */
  empty: 50_000,
  annotations: 100_000,
  sharp: 100_000,
  low: 200_000,
  high: 300_000,
  default: 400_000,
  preload: 500_000,
} as const

interface PagePlace {
  readonly viewport: ViewportInstance | null
  readonly itemIndex: number
}

/** Documents can be longer than the room between two kinds of work. */
const MOST_STEPS = 4999

/** How soon work for a page is done: first in view, then around it, where pages behind the reader wait twice as long. */
export function pagePriority({ viewport, itemIndex }: PagePlace, inView: number, preloaded: number, step = 10): number {
  const ahead = itemIndex - (viewport?.getCurrentItem() ?? itemIndex)
  const isInView = !viewport || viewport.isSceneItemVisible(itemIndex)
  const distance = !isInView && ahead < 0 ? 2 * -ahead : Math.abs(ahead)
  return (isInView ? inView : preloaded) + Math.min(distance, MOST_STEPS) * step
}

interface PageAnnotationsLoad {
  readonly pageKey: PageKey
  readonly document: Pick<DocumentHandle, 'data'>
  readonly priority: () => number | null
}

/** Adds the markups that the file of a page holds, once. */
export function schedulePageAnnotationsLoad(
  view: object,
  { pageKey, document, priority }: PageAnnotationsLoad,
): Promise<unknown> {
  return rasterTaskQueue.schedule(view, rasterTaskKey(pageKey, 'annotations'), {
    priority,
    async run(signal) {
      if (getPageById(pageKey.pageId)(getState())?.documentAnnotationsStatus) return
      const { annotations } = await document.data()
      if (!signal.aborted) await dispatch(loadPageAnnotationsFromFileAction(pageKey, annotations))
    },
  })
}

/** Long enough after the start that the first screen comes before it, and before anybody has picked a document */
const WARM_UP_DELAY = 200

// Whoever opens the first document needn't wait until the worker has started and the pictures of pages are at hand.
if (typeof window === 'object') {
  setTimeout(() => {
    pdfSdkClient.load().catch((failure) => console.error('Starting the PDF worker failed', failure))
    void readPageThumbnail('none')
  }, WARM_UP_DELAY)
}
