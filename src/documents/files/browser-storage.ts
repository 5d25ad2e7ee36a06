import { UnexpectedError } from '@/core/errors'
import { createKeyValueStore } from '@/core/key-value-store'

/** A file that this device keeps: a document, or something that belongs to one. */
export interface StoredDocument {
  type: string
  data: ArrayBuffer | Uint8Array<ArrayBuffer>
  /** The document that the file belongs to. */
  documentId?: string
  fileName?: string
}

export const documentStore = createKeyValueStore<StoredDocument>('documentStore', {
  version: 2,
  upgrade: createKeyValueStore.valKeyIndex('documentId'),
})

/** The last write of each key that is still on its way; a read waits for it. */
const pendingWrites = new Map<string, Promise<unknown>>()

export function putDocumentFile(
  key: string,
  type: string,
  data: StoredDocument['data'],
  documentId?: string,
  fileName?: string,
): Promise<unknown> {
  UnexpectedError.assertSentry(key !== 'temp', 'Tried storing pdf document in indexDb with key temp', {
    key,
    type,
    documentId,
    fileName,
  })
  const value = { type, data, ...(documentId ? { documentId } : {}), ...(fileName ? { fileName } : {}) }
  const write = documentStore.set(String(key), value)
  pendingWrites.set(key, write)
  const forget = () => {
    if (pendingWrites.get(key) === write) pendingWrites.delete(key)
  }
  write.then(forget, forget)
  return write
}

function wholeBuffer(data: StoredDocument['data']): ArrayBuffer {
  if (data instanceof ArrayBuffer) return data
  return data.byteLength === data.buffer.byteLength ? data.buffer : data.slice().buffer
}

/** Null when the key is unknown or can't be read. */
export async function readStoredDocument(key: string): Promise<(StoredDocument & { data: ArrayBuffer }) | null> {
  try {
    await pendingWrites.get(key)?.catch(() => {})
    const value = (await documentStore.get(String(key)))?.val
    return value?.data ? { ...value, data: wholeBuffer(value.data) } : null
  } catch (failure) {
    UnexpectedError.assertSentry(false, 'Error retrieving from document store', { key, failure })
    return null
  }
}
