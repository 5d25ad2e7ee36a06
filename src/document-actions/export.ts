import { trackEvent } from '@/account/usage-events'
import { sortAnnotations } from '@/annotations/drawing-order'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { NetworkRequestError, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE, replaceFileExtension } from '@/core/files/file-types'
import { dispatch, getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { pageKeyOf } from '@/core/values/document-keys'
import { omitByValue } from '@/core/values/records'
import { bySiblingOrder } from '@/core/values/sibling-order'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { type ExportOptions, exportDocumentAs } from '@/documents/files/document-export'
import { loadRescaledMeasurements, withPageScale } from '@/documents/files/file-markups'
import { type DocumentHandle, withDocument } from '@/documents/opening/document-handle'
import { withDocumentData } from '@/documents/opening/document-offload'
import { type CloudDocuments, getCloudDocuments } from '@/documents/operations/cloud-documents'
import { areBookmarksKnown, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getLayersOfDocument, isOnLayer, STATIC_LAYERS } from '@/documents/store/layers'
import { getPageScale } from '@/documents/store/page-scales'
import { getDocumentPages, getPageById } from '@/documents/store/pages-slice'
import { getHiddenLayerIds } from '@/documents/store/viewer-state'
import { changePagesInTurn, inPageOrder } from '@/documents/worker/page-turns'
import type { BookmarkDestination, EngineBookmarkEntry } from '@/pdf-worker/contract'
import { buildExportLayers } from '@/pdf-worker/layers'
import { messageWarning } from '@/ui/toasts/toasts-slice'
import { tellSignatureEnd } from './signature-end'

// ---- what the application keeps beside the file ----

/** Belongs to no page: a bookmark of one that was deleted stays behind. */
const DELETED = -1

function bookmarksByParent(state: RootState, documentId: string) {
  const byParent: Record<string, EngineBookmarkEntry[]> = {}
  for (const bookmark of selectDocumentBookmarks(state, documentId).toSorted(bySiblingOrder)) {
    const { id, title, parent, pageId, fitMode = 'zoom', left, top, right, bottom, scale } = bookmark
    const place = omitByValue({ left, top, right, bottom, scale }, null) as Partial<BookmarkDestination>
    const entry = { id, title, fitMode, pageIndex: getPageById(pageId)(state)?.index ?? DELETED, ...place }
    byParent[parent || 'null'] = [...(byParent[parent || 'null'] ?? []), entry]
  }
  return byParent
}

function collectChanges(state: RootState, documentId: string): ExportOptions {
  const pages = getDocumentPages(documentId)(state)
  const annotations = pages.map((page) => {
    const records = Object.values(getPageAnnotationMap(state, pageKeyOf({ documentId }, page)) ?? {})
    return sortAnnotations(records.flatMap(withPageScale(state, page.id)))
  })
  const scales = pages.flatMap(({ id }, index) => {
    const scale = getPageScale(state, id)
    return scale && scale.id !== METRIC_IDENTITY.id ? [[index, scale] as const] : []
  })
  const { personal } = STATIC_LAYERS
  const { [personal.id]: known = personal, ...layers } = getLayersOfDocument(documentId)(state) ?? {}
  const isPersonal = annotations.some((onPage) => onPage.some((record) => isOnLayer(record, personal.id)))
  const exported = isPersonal ? { ...layers, [personal.id]: known } : layers
  return {
    records: pages,
    annotations,
    calibrations: Object.fromEntries(scales),
    // Until they are read, those of the file come along as they are.
    bookmarks: areBookmarksKnown(documentId)(state) ? bookmarksByParent(state, documentId) : null,
    layers: buildExportLayers(exported, getHiddenLayerIds(documentId)(state)),
  }
}

/** Without a connection, a document that was seen here is exported as it was then. */
async function fetchIfConnected(documentId: string, { fetchWhole }: CloudDocuments): Promise<void> {
  try {
    await fetchWhole(documentId)
  } catch (failure) {
    if (!NetworkRequestError.is(failure)) throw failure
    const { title } = getDocumentById(documentId)(getState()) ?? {}
    messageWarning(
      `"${title}" is exported as it was last seen here: without a connection, changes of others are missing.`,
    )
  }
}

// ---- exporting ----

/**
 * Every export takes this road: runs the function with the document, open or not, and with all that the file itself
 * lacks. Pages stay in their places meanwhile, or they would get the markups of others.
 */
export const withExportOptions = <T>(
  documentId: string,
  use: (document: DocumentHandle, options: ExportOptions) => Promise<T>,
): Promise<T> =>
  withDocumentData({ documentId }, async () => {
    const cloud = isCloudDocument(getDocumentById(documentId)(getState())) ? getCloudDocuments() : undefined
    await cloud?.bringUpToDate(documentId)
    return withDocument({ documentId }, async (document) => {
      if (cloud) await fetchIfConnected(documentId, cloud)
      await dispatch(loadRescaledMeasurements(document))
      // The file of a document of this device changes with its pages, also in other windows.
      const inTurn = cloud ? inPageOrder : changePagesInTurn
      return inTurn(documentId, () => use(document, collectChanges(getState(), documentId)))
    })
  })

/** The document as the user sees it; without another type, in the kind of file that it was made from */
export async function exportDocument(documentId: string, options: ExportOptions = {}, type?: string): Promise<File> {
  const record = getDocumentById(documentId)(getState())
  if (!record) throw new UnexpectedError('Document can not be found for export').withData({ documentId })
  const mimeType = type ?? record.fileSource?.mimeType ?? PDF_MIME_TYPE
  let wasSigned = false
  const onSignatureEnd = () => {
    wasSigned = true
  }
  const blob = await withExportOptions(documentId, (document, changes) =>
    exportDocumentAs(document, mimeType, { ...changes, withGrouping: true, onSignatureEnd, ...options }),
  )
  trackEvent('QuilloryPDF.Export', { platform: 'web' })
  const { title } = getDocumentById(documentId)(getState()) ?? record
  if (wasSigned) tellSignatureEnd([title ?? 'New Document'])
  return new File([blob], replaceFileExtension(title || 'New Document', { mimeType }), { type: blob.type })
}
