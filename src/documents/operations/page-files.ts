import { isPassingFailure } from '@/core/errors'
import { isFullDisk } from '@/core/storage/disk-space'
import { tellUser } from '@/core/storage/tell-user'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { uploadResource } from '../annotations/resources'
import { dropFileChange, forgetFileChange, noteFileChange } from '../opening/interrupted-changes'
import { deleteStoredDocument, findStoredFile, putDocumentFile } from '../storage/browser-storage'
import { type DocumentRecord, isCloudDocument } from '../store/document-records'
import { findDocument } from '../store/documents-slice'
import type { PageRecord } from '../store/page-records'
import { forgetFileOrder, setFileOrder } from '../worker/file-order'
import {
  clearPendingDocumentFile,
  getPendingDocumentFile,
  pdfDataCache,
  setPendingDocumentFile,
  tellFileChanged,
} from '../worker/open-documents'
import { whenListHasFollowed } from '../worker/page-turns'
import {
  type AnyDocument,
  closeDocument,
  getDocumentPdfFile,
  isHandle,
  storeDocumentFile,
} from '../worker/pdf-worker-client'
import { addPageCommand, postPageCommands } from './page-commands'

/** After a failure, the document is again what it was. */
async function changeOrReopen<T>(id: string, change: () => Promise<T>): Promise<T> {
  // On a full disk, the browser may no longer find even what it has.
  const before = getPendingDocumentFile(id) ?? (await findStoredFile(id))
  try {
    const result = await change()
    clearPendingDocumentFile(id)
    return result
  } catch (failure) {
    if (before) setPendingDocumentFile(id, before)
    await pdfDataCache.expire(id)
    throw failure
  }
}

/**
 * Changes pages in the document's own file, which then has those of the ids. The screen shows the change only when it is
 * safe on the disk.
 */
export async function changeOwnFile<T>(
  { id, title }: DocumentRecord,
  pageIds: readonly string[],
  document: AnyDocument,
  change: (file: EngineDocumentRef) => Promise<T>,
): Promise<T> {
  async function changeAndStore(file: EngineDocumentRef): Promise<T> {
    setFileOrder(id, pageIds)
    const result = await change(file)
    await storeDocumentFile(file)
    return result
  }
  try {
    await noteFileChange(id, pageIds)
    const result = await changeOrReopen(id, () =>
      isHandle(document) ? document.withResourceKey(id, changeAndStore) : changeAndStore(document),
    )
    tellFileChanged(id)
    whenListHasFollowed(id, async () => {
      // It may have been deleted for good while its file was written.
      if (!findDocument(id)) await deleteStoredDocument(id)
      await forgetFileChange(id)
    })
    return result
  } catch (failure) {
    forgetFileOrder(id)
    // The next time that the file is written, nobody must take it for this change.
    await dropFileChange(id).catch((error) => console.warn('The note of a change that failed stays behind', error))
    if (isFullDisk(failure)) {
      tellUser(`The pages of "${title}" stay as they are: this device has no room left for the changed document.`)
    }
    throw failure
  }
}

/** Uses a file that was just made. It is closed if that fails. */
export async function withNewFile<T>(
  file: EngineDocumentRef,
  use: (file: EngineDocumentRef) => Promise<T>,
): Promise<T> {
  try {
    return await use(file)
  } catch (failure) {
    await closeDocument(file).catch((error) => console.error('Closing a new file failed', error))
    throw failure
  }
}

/** Keeps a file that holds pages of a document of this device, and leaves it open for the first drawing. */
export const keepPageFile = (file: EngineDocumentRef): Promise<void> =>
  withNewFile(file, async ({ id = '' }) => {
    await storeDocumentFile(file)
    pdfDataCache.dangerouslyInsertResource(id, file)
  })

/** By what the user asked for: pages that the server may have or not, for its answer was lost */
const unanswered = new Map<string, PageRecord>()

/** Who asks once more gets the same page. */
export const findLostPage = (request: string): PageRecord | undefined => unanswered.get(request)

/** Tells the server of a page whose file it has. */
export async function announcePage(documentId: string, page: PageRecord, request: string): Promise<void> {
  unanswered.set(request, page)
  await postPageCommands(documentId, [addPageCommand(page, documentId)]).catch((failure) => {
    if (!isPassingFailure(failure)) unanswered.delete(request)
    throw failure
  })
  unanswered.delete(request)
}

/** Gives the server a new page with the file that holds it. */
async function publishPage(
  documentId: string,
  file: EngineDocumentRef,
  page: PageRecord,
  request: string,
): Promise<void> {
  const { id = '' } = file
  await withNewFile(file, async () => {
    const pdf = await getDocumentPdfFile(file)
    await uploadResource(id, new File([pdf], id, { type: pdf.type }))
    // Before the page is announced: then the hub tells everybody of it, and this screen may be the first to draw it.
    pdfDataCache.dangerouslyInsertResource(id, file)
    // Saves the next opening a download.
    await putDocumentFile(id, pdf.type, await pdf.arrayBuffer(), documentId).catch((failure) =>
      console.warn('A new page could not be kept on this device', failure),
    )
  })
  try {
    await announcePage(documentId, page, request)
  } catch (failure) {
    if (isPassingFailure(failure)) await pdfDataCache.expire(id)
    else await freePageResource(id)
    throw failure
  }
}

/** Puts the file of one new page where the document keeps its pages. The request names what the user has asked for. */
export const addPageFile = (
  document: DocumentRecord,
  file: EngineDocumentRef,
  page: PageRecord,
  request: string,
): Promise<void> => (isCloudDocument(document) ? publishPage(document.id, file, page, request) : keepPageFile(file))

/** Closes a file whose pages are gone, and frees its room on this device. */
export async function freePageResource(resourceId: string): Promise<void> {
  await pdfDataCache.expire(resourceId)
  await deleteStoredDocument(resourceId, { includesResources: false, includePageThumbnails: false })
}
