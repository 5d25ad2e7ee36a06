import { type PageDimensions, samePageDimensions, toPageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import type { Thunk } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getPageById } from '@/documents/store/pages-slice'
import { pdfDataCache } from '@/documents/worker/open-documents'
import { sdkGetPageDimensions } from '@/documents/worker/pdf-worker-client'
import { canvasPageAnnotationsPaste } from '@/sync/annotation-intents/page-intents'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { placeClipboardAnnotations } from './placing'

interface BringForward {
  readonly pageKey: PageKey
  /** The same page of the drawing's latest revision. */
  readonly latestRevisionPageKey: PageKey
  readonly viewport: ViewportInstance
  readonly annotations: readonly AnnotationRecord[]
}

async function readPage(documentKey: PageKey, document: DocumentRecord | null): Promise<PageDimensions> {
  const { documentId, page } = documentKey
  try {
    const file = await pdfDataCache.get(documentId, { documentKey, document })
    return toPageDimensions(await sdkGetPageDimensions(file, page - 1))
  } finally {
    await pdfDataCache.release(documentId)
  }
}

/** Copies markups of a drawing to its latest revision: to the same place, unless the page has changed. */
export const bringAnnotationsForwardAction =
  ({ pageKey, latestRevisionPageKey, viewport, annotations }: BringForward): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const { documentId } = latestRevisionPageKey
    const pageDimensions = await readPage(latestRevisionPageKey, getDocumentById(documentId)(getState()))
    const { turns } = pageDimensions
    const former = getPageById(pageKey.pageId)(getState())?.dimensions
    const { width, height } = viewport.getDimensions()
    const item = viewport.getSceneItemAbsoluteLayout(viewport.getCurrentItem())
    const placed = samePageDimensions(former, pageDimensions)
      ? annotations
      : placeClipboardAnnotations({
          targetPage: {
            scale: viewport.getScale(),
            widthOffset: Math.round(item?.left ?? 0),
            heightOffset: Math.round(item?.top ?? 0),
            viewportWidth: width,
            viewportHeight: height,
            pageDimensions,
          },
          clipboard: { annotations, turns: former?.turns ?? 0 },
        })
    const copies = placed.map((annotation) => ({
      ...annotation,
      layerId: null,
      turns,
      page: latestRevisionPageKey.page,
    }))
    await canvasPageAnnotationsPaste(latestRevisionPageKey, copies, getCurrentUserId(getState()))
    const noun = annotations.length === 1 ? 'annotation' : 'annotations'
    messageSuccess(`Successfully brought ${annotations.length} ${noun} forward to the latest revision.`)
  }
