import { toPageDimensions } from '@/annotations/page-dimensions'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import { getPersistor, getState } from '@/core/store/access'
import { documentStore, findStoredFile } from '../storage/browser-storage'
import { changeDocument, findDocument } from '../store/documents-slice'
import { PAGE_ORDER_STEP } from '../store/page-records'
import { deletePages, getDocumentPageIds, getPageById, setDocumentPages } from '../store/pages-slice'
import { ifNoPageChange } from '../worker/page-turns'
import { sdkGetAllPagesData } from '../worker/pdf-worker-client'
import type { DocumentHandle } from './document-handle'

/**
 * A change of a document's own file and of the list of its pages are saved one after the other. Whoever closes the
 * application in between must not find markups on the wrong pages: this says which pages the file has then.
 */
interface FileChange {
  readonly pageIds: readonly string[]
  /** When the file was last written before the change. */
  readonly writtenAt: number | undefined
}

const fileChanges = createKeyValueStore<FileChange>('documentFileChanges')

const whenWritten = async (documentId: string) => (await documentStore.get(documentId))?.createdAt

/** The picked file is no longer the document's: other pages may lie in it. */
async function updateFileSize(documentId: string): Promise<void> {
  const file = await findStoredFile(documentId)
  if (file) changeDocument(documentId, { fileSize: file.size })
}

/** To be called before the file is changed. */
export async function noteFileChange(documentId: string, pageIds: readonly string[]): Promise<void> {
  // The list must have followed the change before this one.
  await getPersistor()?.flush()
  await fileChanges.set(documentId, { pageIds, writtenAt: await whenWritten(documentId) })
}

/** To be called when nothing has come of it. */
export const dropFileChange = (documentId: string): Promise<unknown> => fileChanges.del(documentId)

/** To be called when the list of pages has followed. */
export async function forgetFileChange(documentId: string): Promise<void> {
  await updateFileSize(documentId)
  await getPersistor()?.flush()
  await dropFileChange(documentId)
}

/** The pages of a file whose list may lack the last change. */
async function findMissedChange(documentId: string): Promise<readonly string[] | undefined> {
  const change = (await fileChanges.get(documentId))?.val
  const writtenAt = change && (await whenWritten(documentId))
  if (writtenAt && writtenAt !== change.writtenAt) return change.pageIds
  // It never came to the file. Whatever is written there next is something else.
  if (change) await dropFileChange(documentId)
  return undefined
}

/** Brings the list of pages in line with a file that was changed before the application was closed. */
async function catchUp(document: DocumentHandle): Promise<void> {
  const { id, documentKey } = document
  const pageIds = await findMissedChange(id)
  if (!pageIds) return
  const filePages = await sdkGetAllPagesData(document)
  if (!findDocument(id)) return
  const gone = getDocumentPageIds(id)(getState()).filter((pageId) => !pageIds.includes(pageId))
  deletePages(id, gone)
  const pages = filePages.map(({ dimensions }, index) => {
    const pageId = pageIds[index] ?? `${id}/${index}`
    const known = getPageById(pageId)(getState()) ?? { id: pageId, documentKey }
    return { ...known, index, order: index * PAGE_ORDER_STEP, dimensions: toPageDimensions(dimensions) }
  })
  setDocumentPages(id, pages)
  changeDocument(id, { pageCount: pages.length })
  await forgetFileChange(id)
}

/** While another window changes the file, it sees to the list by itself. */
export const catchUpWithFile = (document: DocumentHandle): Promise<void> =>
  ifNoPageChange(document.id, () => catchUp(document))
