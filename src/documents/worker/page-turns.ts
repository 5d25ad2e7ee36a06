import { createDeferred, serialQueue } from '@/core/async/calls'
import { forgetFileOrder } from './file-order'
import { pdfDataCache } from './open-documents'

const queues = new Map<string, ReturnType<typeof serialQueue>>()

/** One after the other, in this window */
export function inPageOrder<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const queue = queues.get(documentId) ?? serialQueue()
  queues.set(documentId, queue)
  return queue(change)()
}

/** What is to be done when the list of a document's pages has followed its file */
const followUps = new Map<string, () => Promise<void>>()
export const whenListHasFollowed = (documentId: string, followUp: () => Promise<void>) =>
  void followUps.set(documentId, followUp)

async function runFollowUp(documentId: string): Promise<void> {
  const followUp = followUps.get(documentId)
  followUps.delete(documentId)
  await followUp?.().catch((failure) => console.warn('Saving the pages failed', failure))
}

const lockOf = (documentId: string) => `pages of ${documentId}`

/** Does nothing while a window changes the document's pages; and none begins before this has ended. */
export async function ifNoPageChange(documentId: string, use: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return use()
  await navigator.locks.request(lockOf(documentId), { ifAvailable: true }, (lock) => (lock ? use() : undefined))
}

/** Each window writes the whole file, so none may begin before the others have ended and this one knows what they did. */
function withoutOthers<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const changed = createDeferred<T>()
  const run = async () => {
    await pdfDataCache.whenCurrent(documentId)
    await change().then(changed.resolve, changed.reject)
    forgetFileOrder(documentId)
    await runFollowUp(documentId)
  }
  const done = navigator.locks ? navigator.locks.request(lockOf(documentId), run) : run()
  done.catch(changed.reject)
  return changed.promise
}

/**
 * One change of a document's pages after the other. Each reads where its page lies only when its turn comes: while the
 * one before was on its way to the file, the page may have moved.
 */
export const changePagesInTurn = <T>(documentId: string, change: () => Promise<T>): Promise<T> =>
  inPageOrder(documentId, () => withoutOthers(documentId, change))
