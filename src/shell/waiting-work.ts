import { unsentSettings } from '@/account/settings'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { sendDocumentWishes } from '@/documents/operations/wish-sender'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentWishes } from '@/documents/store/document-wishes'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'

interface WaitingWork {
  /** What becomes of it if its owner leaves now */
  readonly warning: string
  /** Whether anything waits, in whatever window it was done */
  isWaiting(): boolean | Promise<boolean>
  send?(mostMs: number): Promise<unknown>
}

/** All that somebody may have done and the server may not have, each kind with its row. What isn't in use isn't loaded. */
const WAITING_WORK: readonly WaitingWork[] = [
  {
    warning:
      'Some of your latest changes have not reached the server. If you sign out now, they wait on this device until you sign in here again.',
    isWaiting: async () => (await import('@/sync/command-queue')).countUnsentCommands() > 0,
    send: async (mostMs) => (await import('@/sync/command-queue')).sendEverything(mostMs),
  },
  {
    warning:
      'Some of your documents are only on this device. If you sign out now, they wait here until you sign in again.',
    isWaiting() {
      const own = getCurrentUserId(getState())
      return Object.values(getDocumentEntries(getState())).some(
        (document) => !isCloudDocument(document) && !document.isVirtual && document.ownerId === own,
      )
    },
  },
  {
    warning: 'What you had begun in a document is not finished. Open it once more, or it is lost when you sign out.',
    async isWaiting() {
      const { pagesOfWork, parseWork, unfinishedWork } = await import('@/documents/annotations/unfinished-work')
      const records = await unfinishedWork.transaction((stored) => stored.getAll())
      // It stays with documents of this device.
      const own = Object.values(getDocumentEntries(getState())).filter((document) => !isCloudDocument(document))
      const kept = new Set(own.flatMap(({ id }) => getDocumentPageIds(id)(getState())))
      return records.some(({ val }) => pagesOfWork(parseWork(val) ?? {}).some((pageId) => !kept.has(pageId)))
    },
    send: async () => (await import('@/documents/annotations/unfinished-work')).untilNobodyIsAtWork(),
  },
  {
    warning:
      'Some documents are still being deleted, restored or tagged. If you sign out now, the rest stays as it is.',
    isWaiting: () => Object.keys(getDocumentWishes(getState())).length > 0,
    send: sendDocumentWishes,
  },
  {
    warning: 'Some markups of your library have not reached the server. If you sign out now, they are lost.',
    isWaiting: async () =>
      getState().markups !== undefined &&
      (await import('@/sync/markup-library/saved-markups')).hasUnsentMarkups(getState()),
    send: async () => (await import('@/sync/markup-library/library-sync')).syncMarkupLibraryQueue(),
  },
  {
    warning: 'Some of your signatures have not reached the server. If you sign out now, they are lost.',
    isWaiting: async () =>
      getState().signatures !== undefined && (await import('@/sync/signatures')).hasUnsentSignatures(getState()),
    send: async () => (await import('@/sync/signatures')).sendUnsentSignatures(),
  },
  {
    warning: 'Some of your settings have not reached the server. If you sign out now, they are lost.',
    isWaiting: () => Object.keys(unsentSettings.getState()).length > 0,
    send: async () => (await import('@/account/settings-changes')).sendUnsentSettings(),
  },
]

/** Sends what waits, as long as somebody waits for that, and tells what is still to be said of the rest. */
export async function findWaitingWork(mostMs: number): Promise<readonly string[]> {
  const isOver = new Promise((resolve) => setTimeout(resolve, mostMs))
  const left = await Promise.all(
    WAITING_WORK.map(async ({ warning, isWaiting, send }) => {
      if (!(await isWaiting())) return []
      await Promise.race([send?.(mostMs), isOver]).catch((failure) => console.warn('Sending has failed', failure))
      return (await isWaiting()) ? [warning] : []
    }),
  )
  return left.flat()
}
