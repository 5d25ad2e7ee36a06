import { debounce } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import { fromKeptBlob, type KeptBlob, toKeptBlob } from '@/core/files/kept-blobs'
import { addDiskCache } from '@/core/storage/disk-space'
import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { getState } from '@/core/store/access'
import { MB, SECOND_MS } from '@/core/values/numbers'
import { getDocumentById } from '../store/documents-slice'

/** How a page was drawn, to tell whether the picture still holds. */
export interface PageThumbnail {
  readonly blob: Blob
  readonly scale?: number
  readonly rotation?: number
  readonly annotationsHash?: unknown
  readonly layersHash?: unknown
  readonly strokeIgnoreWeight?: boolean
  readonly strokeThicknessScale?: number
  readonly contentColor?: string | null
}

export interface StoredPageThumbnail {
  /** The id of the page's document. */
  readonly documentKey: string
  readonly data: PageThumbnail
}

interface ThumbnailRecord {
  readonly documentKey: string
  readonly data: Omit<PageThumbnail, 'blob'> & { readonly blob: KeptBlob }
}

const thumbnailStore = createKeyValueStore<ThumbnailRecord>('documentPageThumbnailStore', {
  version: 2,
  upgrade(records) {
    createKeyValueStore.valKeyIndex('documentKey')(records)
    // Pictures are made again sooner than converted.
    records.clear()
  },
})

/** The key is the page's id, "/" and "high" or "low". */
export async function readPageThumbnail(key: string): Promise<StoredPageThumbnail | null> {
  try {
    const value = (await thumbnailStore.get(key))?.val
    if (!value) return null
    const blob = fromKeptBlob(value.data.blob)
    return blob ? { ...value, data: { ...value.data, blob } } : null
  } catch (error) {
    UnexpectedError.assertSentry(false, 'Error retrieving from document page image thumbnail store', { key, error })
    return null
  }
}

export async function writePageThumbnail(key: string, documentKey: string, data: PageThumbnail): Promise<void> {
  if (isOrphan(documentKey)) return
  await thumbnailStore.set(key, { documentKey, data: { ...data, blob: await toKeptBlob(data.blob) } })
  storedBytes += data.blob.size
  makeRoomLater()
}

/** Of one page, or of all pages of a document. */
export async function deletePageThumbnails(documentId: string, pageId?: string): Promise<void> {
  await thumbnailStore.transaction(async (records) => {
    const keys = pageId
      ? [`${pageId}/high`, `${pageId}/low`]
      : await records.index('documentKey').getAllKeys(documentId)
    await Promise.all(keys.map((key) => records.delete(key)))
  }, 'readwrite')
}

// ---- room on this device ----

/** Some thousand pages as they are seen in lists, or a few hundred as large as the window */
const MOST_THUMBNAIL_BYTES = 200 * MB

/** More than there may be, until they have been counted once */
let storedBytes = Number.POSITIVE_INFINITY

/** A document that another device or tab has removed leaves its pictures here. */
function isOrphan(documentKey: string): boolean {
  const state = getState()
  return state._persist?.rehydrated === true && !getDocumentById(documentKey)(state)
}

/** Deletes the pictures of documents that are gone, and the oldest ones until a quarter of the room is free again. */
export async function makeRoomForThumbnails(most = MOST_THUMBNAIL_BYTES): Promise<void> {
  const kept: { key: string; size: number; createdAt: number }[] = []
  const gone: string[] = []
  // Only read here, so that pages that are just being opened needn't wait for it.
  await thumbnailStore.transaction(async (records) => {
    for (let cursor = await records.openCursor(); cursor; cursor = await cursor.continue()) {
      const { key, val, createdAt } = cursor.value as KeyValueRecord<ThumbnailRecord>
      const { blob } = val.data
      // Earlier versions kept bytes elsewhere.
      if (!blob || isOrphan(val.documentKey)) gone.push(key)
      else kept.push({ key, size: blob instanceof Blob ? blob.size : blob.buffer.byteLength, createdAt })
    }
  })
  storedBytes = kept.reduce((sum, { size }) => sum + size, 0)
  if (storedBytes > most) {
    kept.sort((a, b) => a.createdAt - b.createdAt)
    for (const { key, size } of kept) {
      if (storedBytes <= most * 0.75) break
      gone.push(key)
      storedBytes -= size
    }
  }
  if (gone.length > 0) await thumbnailStore.delAll(gone)
}

/** When no new pictures come any more: nobody waits for it. */
const makeRoomLater = debounce(() => {
  if (storedBytes <= MOST_THUMBNAIL_BYTES) return
  makeRoomForThumbnails().catch((failure) => console.warn('Deleting old pictures of pages failed', failure))
}, 10 * SECOND_MS)

addDiskCache(thumbnailStore.clear)
