import { createDeferred, serialQueue } from '@/core/async/calls'
import { isFullDisk } from '@/core/storage/disk-space'
import { tellUser } from '@/core/storage/tell-user'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { uploadResource } from '../annotations/resources'
import { forgetFileChange, noteFileChange } from '../opening/interrupted-changes'
import { deleteStoredDocument, findStoredFile, putDocumentFile } from '../storage/browser-storage'
import { type DocumentRecord, isCloudDocument } from '../store/document-records'
import type { PageRecord } from '../store/page-records'
import {
  clearPendingDocumentFile,
  getPendingDocumentFile,
  pdfDataCache,
  setPendingDocumentFile,
  tellFileChanged,
} from '../worker/open-documents'
import { closeDocument, getDocumentPdfFile, storeDocumentFile } from '../worker/pdf-worker-client'
import { addPageCommand, postPageCommands } from './page-commands'

const queues = new Map<string, ReturnType<typeof serialQueue>>()

/** One after the other, in this window */
export function inPageOrder<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const queue = queues.get(documentId) ?? serialQueue()
  queues.set(documentId, queue)
  return queue(change)()
}

/** What is to be done when the list of a document's pages has followed its file */
const followUps = new Map<string, () => Promise<void>>()

async function runFollowUp(documentId: string): Promise<void> {
  const followUp = followUps.get(documentId)
  followUps.delete(documentId)
  await followUp?.().catch((failure) => console.warn('Saving the pages failed', failure))
}

/** Each window writes the whole file, so none may begin before the others have ended and this one knows what they did. */
function withoutOthers<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const changed = createDeferred<T>()
  const run = async () => {
    await pdfDataCache.whenCurrent(documentId)
    await change().then(changed.resolve, changed.reject)
    await runFollowUp(documentId)
  }
  const done = navigator.locks ? navigator.locks.request(`pages of ${documentId}`, run) : run()
  done.catch(changed.reject)
  return changed.promise
}

/**
 * One change of a document's pages after the other. Each reads where its page lies only when its turn comes: while the
 * one before was on its way to the file, the page may have moved.
 */
export const changePagesInTurn = <T>(documentId: string, change: () => Promise<T>): Promise<T> =>
  inPageOrder(documentId, () => withoutOthers(documentId, change))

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
  change: () => Promise<T>,
): Promise<T> {
  try {
    await noteFileChange(id, pageIds)
    const result = await changeOrReopen(id, change)
    tellFileChanged(id)
    followUps.set(id, () => forgetFileChange(id))
    return result
  } catch (failure) {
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

/** Gives the server a new page with the file that holds it. */
async function publishPage(documentId: string, file: EngineDocumentRef, page: PageRecord): Promise<void> {
  const { id = '' } = file
  const bytes = await withNewFile(file, async () => {
    const pdf = await getDocumentPdfFile(file)
    await uploadResource(id, new File([pdf], id, { type: pdf.type }))
    // Before the page is announced: then the hub tells everybody of it, and this screen may be the first to draw it.
    pdfDataCache.dangerouslyInsertResource(id, file)
    return pdf
  })
  try {
    await postPageCommands(documentId, [addPageCommand(page, documentId)])
  } catch (failure) {
    await pdfDataCache.expire(id)
    throw failure
  }
  // Saves the next opening a download.
  await putDocumentFile(id, bytes.type, await bytes.arrayBuffer(), documentId).catch((failure) =>
    console.warn('A new page could not be kept on this device', failure),
  )
}

/** Puts the file of one new page where the document keeps its pages. */
export const addPageFile = (document: DocumentRecord, file: EngineDocumentRef, page: PageRecord): Promise<void> =>
  isCloudDocument(document) ? publishPage(document.id, file, page) : keepPageFile(file)

/** Closes a file whose pages are gone, and frees its room on this device. */
export async function freePageResource(resourceId: string): Promise<void> {
  await pdfDataCache.expire(resourceId)
  await deleteStoredDocument(resourceId, { includesResources: false, includePageThumbnails: false })
}
