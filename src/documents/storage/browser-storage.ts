import { once } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import { Listeners } from '@/core/messaging/listeners'
import { isAppleSafari, isWebKit } from '@/core/platform/platform'
import { withRoomOnDisk } from '@/core/storage/disk-space'
import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { uniqueValues } from '@/core/values/lists'
import { deletePageThumbnails } from './page-thumbnails'

type FileData = Blob | ArrayBuffer | Uint8Array<ArrayBuffer>

/** A file that this device keeps: a document, or something that belongs to one. */
export interface StoredDocument {
  type: string
  /** Bytes in records of earlier versions. A `Blob` is read and written several times as fast. */
  data: FileData
  /** The document that the file belongs to. */
  documentId?: string
  fileName?: string
}

export const documentStore = createKeyValueStore<StoredDocument>('documentStore', {
  version: 2,
  upgrade: createKeyValueStore.valKeyIndex('documentId'),
})
if (typeof window === 'object') Object.assign(window, { documentDb: documentStore })

const written = new Listeners()
/** Hears of each file that this device keeps from now on. */
export const onFileKept = written.add

/** The last write of each key that is still on its way; a read waits for it. */
const pendingWrites = new Map<string, Promise<unknown>>()

/** One browser can't read back stored blobs, so there they are kept as bytes. */
async function toStoredData(type: string, data: FileData): Promise<FileData> {
  if (isAppleSafari()) return data instanceof Blob ? data.arrayBuffer() : data
  // A picked file would be stored with its name and date.
  return new Blob([data], { type })
}

const SAMPLE = 'sample of a picked file'

/**
 * Private windows store no more of a picked file than where it lies: moved or changed, it would be gone. None says that it
 * is one, but a file that we delete ourselves tells.
 */
const keepsOnlyPlaces = once(async (): Promise<boolean> => {
  try {
    const folder = await navigator.storage.getDirectory()
    const sample = await folder.getFileHandle(SAMPLE, { create: true })
    const writer = await sample.createWritable()
    await writer.write(SAMPLE)
    await writer.close()
    await documentStore.set(SAMPLE, { type: '', data: new Blob([await sample.getFile()]) })
    await folder.removeEntry(SAMPLE)
    const stored = (await documentStore.get(SAMPLE))?.val.data as Blob
    await documentStore.del(SAMPLE)
    return await stored.text().then(
      () => false,
      () => true,
    )
  } catch {
    // Pages without a certificate can't ask. Most windows aren't private, and a copy takes its time.
    return false
  }
})

/** Large files take seconds, in which what was stored may be deleted or changed: nobody waits for it. */
async function keepCopy(key: string, file: File): Promise<void> {
  if (isAppleSafari() || !(await keepsOnlyPlaces())) return
  const copy = await new Response(file.stream()).blob()
  await documentStore.transaction(async (records) => {
    const stored = await records.get(key)
    if (stored?.val.data.size !== file.size) return
    const { type } = stored.val
    await records.put({ ...stored, val: { ...stored.val, data: new Blob([copy], { type }) } })
  }, 'readwrite')
}

export function putDocumentFile(
  key: string,
  type: string,
  data: FileData,
  documentId?: string,
  fileName?: string,
): Promise<unknown> {
  UnexpectedError.assertSentry(key !== 'temp', 'Tried storing pdf document in indexDb with key temp', {
    key,
    type,
    documentId,
    fileName,
  })
  const details = { ...(documentId ? { documentId } : {}), ...(fileName ? { fileName } : {}) }
  const before = pendingWrites.get(key)
  const start = async () => {
    // A small file is converted sooner than a large one, but the last write must win.
    await before?.catch(() => {})
    const keep = (kept: FileData) =>
      withRoomOnDisk(() => documentStore.set(String(key), { type, data: kept, ...details }))
    const file = await toStoredData(type, data)
    return keep(file).catch(async (failure) => {
      // On iPads, private windows of any browser take bytes alone.
      if (!isWebKit() || !(file instanceof Blob)) throw failure
      return keep(await file.arrayBuffer())
    })
  }
  const write = start()
  const end = data instanceof File ? write.then(() => keepCopy(String(key), data)) : write
  pendingWrites.set(key, end)
  const forget = () => {
    if (pendingWrites.get(key) === end) pendingWrites.delete(key)
  }
  end.then(forget, forget)
  write.then(() => written.trigger()).catch(() => {})
  return write
}

async function readRecord(key: string): Promise<StoredDocument | null> {
  try {
    await pendingWrites.get(key)?.catch(() => {})
    const value = (await documentStore.get(String(key)))?.val
    return value?.data ? value : null
  } catch (failure) {
    return reportReadFailure(key, failure)
  }
}

function reportReadFailure(key: string, failure: unknown): null {
  UnexpectedError.assertSentry(false, 'Error retrieving from document store', { key, failure })
  return null
}

async function toBuffer(data: FileData): Promise<ArrayBuffer> {
  if (data instanceof Blob) return data.arrayBuffer()
  if (data instanceof ArrayBuffer) return data
  return data.byteLength === data.buffer.byteLength ? data.buffer : data.slice().buffer
}

/** Null when the key is unknown or can't be read. */
export async function readStoredDocument(key: string): Promise<(StoredDocument & { data: ArrayBuffer }) | null> {
  const value = await readRecord(key)
  try {
    return value && { ...value, data: await toBuffer(value.data) }
  } catch (failure) {
    return reportReadFailure(key, failure)
  }
}

/** The same without its bytes, which whoever needs them reads, the worker for one. */
export async function findStoredFile(key: string): Promise<Blob | null> {
  const value = await readRecord(key)
  if (!value) return null
  return value.data instanceof Blob ? value.data : new Blob([value.data], { type: value.type })
}

export const hasStoredDocument = (key: string): Promise<boolean> => documentStore.has(String(key))

/** Whether the document was ever open on this device, and its files weren't thrown away since. */
export const hasFilesHere = async (documentId: string): Promise<boolean> =>
  (await hasStoredDocument(documentId)) ||
  (await documentStore.transaction((records) => records.index('documentId').count(documentId))) > 0

/** Gives a file a second key, under which it belongs to that document; false when there is no such file. */
export async function restoreStoredDocument(sourceKey: string, targetKey: string): Promise<boolean> {
  if (await hasStoredDocument(targetKey)) return true
  const source = await readStoredDocument(sourceKey)
  if (!source) return false
  await putDocumentFile(targetKey, source.type, source.data, targetKey, source.fileName)
  return true
}

// ---- clearing up ----

export const listStoredDocumentRecords = (documentId: string): Promise<KeyValueRecord<StoredDocument>[]> =>
  documentStore.transaction((records) => records.index('documentId').getAll(documentId))

/** The ids of all documents that have files here */
export const findOwnersOfFiles = (): Promise<string[]> =>
  documentStore.transaction(async (records) => {
    const ids: string[] = []
    // Without the files themselves, which one browser would read for it
    let cursor = await records.index('documentId').openKeyCursor(null, 'nextunique')
    for (; cursor; cursor = await cursor.continue()) ids.push(String(cursor.key))
    return ids
  })

/** Deletes in one go the document's own file and all that belong to it; gives their keys. */
export const deleteStoredFiles = (documentId: string): Promise<string[]> =>
  documentStore.transaction(async (records) => {
    const belonging = await records.index('documentId').getAllKeys(documentId)
    const keys = uniqueValues([documentId, ...belonging.map(String)])
    await Promise.all(keys.map((key) => records.delete(key)))
    return keys
  }, 'readwrite')

export const deleteStoredRecord = (key: string): Promise<unknown> => documentStore.del(key)

/** Deletes a document's file, the other files that belong to it and the pictures of its pages. */
export async function deleteStoredDocument(
  documentId: string,
  { includePageThumbnails = true, includesResources = true } = {},
): Promise<void> {
  if (includesResources) await deleteStoredFiles(documentId)
  else await deleteStoredRecord(documentId)
  if (includePageThumbnails) await deletePageThumbnails(documentId)
}
