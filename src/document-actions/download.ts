import { sortAnnotations } from '@/annotations/drawing-order'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { downloadBlob } from '@/core/files/downloads'
import { nextCopyName, PDF_MIME_TYPE, replaceFileExtension } from '@/core/files/file-types'
import { dispatch, getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { pageKeyOf } from '@/core/values/document-keys'
import { omitByValue } from '@/core/values/records'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { type ExportOptions, exportDocumentAs } from '@/documents/files/document-export'
import { loadRescaledMeasurements } from '@/documents/files/file-markups'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { withDocumentData } from '@/documents/opening/document-offload'
import { inPageOrder } from '@/documents/operations/page-files'
import { getDocumentBookmarkIds, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getLayersOfDocument } from '@/documents/store/layers'
import { getPageScale } from '@/documents/store/page-scales'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { getHiddenLayerIds } from '@/documents/store/viewer-state'
import type { BookmarkDestination, EngineBookmarkEntry } from '@/pdf-worker/contract'
import { buildExportLayers } from '@/pdf-worker/layers'

/** Belongs to no page: a bookmark of one that was deleted stays behind. */
const DELETED = -1

function bookmarksByParent(state: RootState, documentId: string) {
  const byParent: Record<string, EngineBookmarkEntry[]> = {}
  for (const bookmark of selectDocumentBookmarks(state, documentId).toSorted((a, b) => a.index - b.index)) {
    const { id, title, parent, pageId, fitMode = 'zoom', left, top, right, bottom, scale } = bookmark
    const place = omitByValue({ left, top, right, bottom, scale }, null) as Partial<BookmarkDestination>
    const entry = { id, title, fitMode, pageIndex: getPageById(pageId)(state)?.index ?? DELETED, ...place }
    byParent[parent || 'null'] = [...(byParent[parent || 'null'] ?? []), entry]
  }
  return byParent
}

/** What the application keeps beside the file */
function collectChanges(state: RootState, { documentKey }: DocumentHandle): ExportOptions {
  const { documentId } = documentKey
  const pages = getDocumentPages(documentId)(state)
  const annotations = pages.map((page) =>
    sortAnnotations(Object.values(getPageAnnotationMap(state, pageKeyOf(documentKey, page)) ?? {})),
  )
  const scales = pages.flatMap(({ id }, index) => {
    const scale = getPageScale(state, id)
    return scale && scale.id !== METRIC_IDENTITY.id ? [[index, scale] as const] : []
  })
  return {
    annotations,
    calibrations: Object.fromEntries(scales),
    // Until they are read, those of the file come along as they are.
    bookmarks: getDocumentBookmarkIds(documentId)(state) ? bookmarksByParent(state, documentId) : null,
    layers: buildExportLayers(getLayersOfDocument(documentId)(state), getHiddenLayerIds(documentId)(state)),
  }
}

/** Gives the user a PDF with all that they see. The document itself stays as it is. */
export async function downloadDocument(document: DocumentHandle): Promise<void> {
  const { title = 'Document' } = getDocumentById(document.id)(getState()) ?? {}
  const file = await withDocumentData(document.documentKey, async () => {
    await dispatch(loadRescaledMeasurements(document))
    // Pages that move meanwhile would get the markups of others.
    return inPageOrder(document.id, () =>
      exportDocumentAs(document, PDF_MIME_TYPE, collectChanges(getState(), document)),
    )
  })
  downloadBlob(file, nextCopyName(replaceFileExtension(title, { extension: 'pdf' })))
}
