import { debounce, delayResolve, singleFlight } from '@/core/async/calls'
import { addDiskCache } from '@/core/storage/disk-space'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { GB, MB, SECOND_MS } from '@/core/values/numbers'
import { isUsedHere } from '@/documents/opening/document-offload'
import { findOpenElsewhere } from '@/documents/opening/other-tabs'
import { deleteStoredFiles, findOwnersOfFiles, onFileKept } from '@/documents/storage/browser-storage'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { pdfDataCache, tellFileChanged } from '@/documents/worker/open-documents'
import { readWaitingCommands } from './command-queue'

/** Weeks of work without a connection, for whoever has large plans */
const MOST_BYTES = 5 * GB

/** The server tells it with each document. One that it doesn't know still counts. */
const sizeOf = ({ fileSize }: DocumentRecord): number => fileSize || 1

const lastOpened = ({ openedAt, createdAt = 0 }: DocumentRecord): number => openedAt ?? createdAt

/** Those on a screen, and those with markups that the server lacks: their owner wants to see them, with a connection or not. */
async function findNeeded(): Promise<ReadonlySet<string>> {
  const [openElsewhere, unsent] = await Promise.all([
    findOpenElsewhere(),
    readWaitingCommands(getCurrentUserId(getState())),
  ])
  return new Set([...openElsewhere, ...unsent.map(({ pageKey }) => pageKey.documentId)])
}

/** Deleted, but perhaps still on the disk */
let mayLinger = false

/** Whoever needs them next fetches them again, also where the PDF worker still has them open. */
async function deleteFiles(documentId: string): Promise<void> {
  mayLinger = true
  for (const key of await deleteStoredFiles(documentId)) {
    tellFileChanged(key)
    // Not waited for: it may be open for the very file that needs the room.
    pdfDataCache.expire(key).catch((failure) => console.error('Closing a document failed', failure))
  }
}

/**
 * Deletes files that the server has, those first whose documents were opened longest ago, until no more bytes are left than
 * wanted. What is only on this device, or on its way to the server, isn't of the cloud yet.
 */
async function deleteOldFiles(findMost: (bytes: number) => number | Promise<number>): Promise<void> {
  const kept = (await findOwnersOfFiles()).flatMap((id) => findDocument(id) ?? []).filter(isCloudDocument)
  let bytes = kept.reduce((sum, document) => sum + sizeOf(document), 0)
  const most = await findMost(bytes)
  if (bytes <= most) return
  const needed = await findNeeded()
  for (const document of kept.sort((a, b) => lastOpened(a) - lastOpened(b))) {
    const { id } = document
    // It may have been opened meanwhile, or the server have lost it.
    if (needed.has(id) || isUsedHere(id) || !isCloudDocument(findDocument(id))) continue
    await deleteFiles(id)
    bytes -= sizeOf(document)
    if (bytes <= most) return
  }
}

/**
 * Chromium frees the room of a deleted file when the page holds nothing any more that was read from it. It looks for that
 * when much memory is asked for, which costs nothing as long as nobody writes there, and is done two seconds later.
 */
async function awaitRoom(): Promise<void> {
  if (!mayLinger) return
  mayLinger = false
  void new ArrayBuffer(256 * MB)
  await delayResolve(undefined, 2.5 * SECOND_MS)
}

async function findMostBytes(): Promise<number> {
  // Pages without a certificate can't ask.
  const { quota = Number.POSITIVE_INFINITY } = (await navigator.storage?.estimate?.()) ?? {}
  return Math.min(MOST_BYTES, quota / 2)
}

/** Files of the cloud stay here for work without a connection, but never take the room of what is nowhere else. */
export function limitCloudFiles(): void {
  // Those that were used lately go last, and only if there must be more room.
  for (const part of [1 / 2, 0]) {
    addDiskCache(singleFlight(() => deleteOldFiles((bytes) => bytes * part)))
    addDiskCache(singleFlight(awaitRoom))
  }
  const checkLater = debounce(
    () => deleteOldFiles(findMostBytes).catch((failure) => console.warn('Deleting old files failed', failure)),
    10 * SECOND_MS,
  )
  onFileKept(() => void checkLater())
}
