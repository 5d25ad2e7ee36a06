import { unsentSettings } from '@/account/settings'
import { getPersistor, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { sendDocumentWishes } from '@/documents/operations/wish-sender'
import {
  DOCUMENT_STATUS,
  type DocumentRecord,
  isCloudDocument,
  isUploadWanted,
} from '@/documents/store/document-records'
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

const listKeptHere = () =>
  Object.values(getDocumentEntries(getState())).filter((document) => !isCloudDocument(document))

/** All that somebody may have done and the server may not have, each kind with its row. What isn't in use isn't loaded. */
const WAITING_WORK: readonly WaitingWork[] = [
  {
    warning:
      'Some of your latest changes have not reached the server. If you sign out now, they wait on this device until you sign in here again.',
    isWaiting: async () => (await import('@/sync/command-queue')).isAnythingUnsent(),
    send: async (mostMs) => (await import('@/sync/command-queue')).sendEverything(mostMs),
  },
  {
    get warning() {
      const what = 'Some of your documents have not reached the server'
      // They may be in the memory of this page alone.
      if (listKeptHere().some(({ status }) => status === DOCUMENT_STATUS.uploadOnFullDevice))
        return `${what}, and this device has no space left for them. Free some first: if you sign out now, they may be lost.`
      const rest = getPersistor()
        ? 'on this device until you sign in here again'
        : 'in this window until you sign in again, and are lost when it is closed'
      return `${what}. If you sign out now, they wait ${rest}.`
    },
    // Whoever keeps documents on this device finds them again; a native window keeps none.
    isWaiting() {
      const own = getCurrentUserId(getState())
      const isLost = ({ ownerId, isVirtual }: DocumentRecord) => !getPersistor() && ownerId === own && !isVirtual
      return listKeptHere().some((document) => isUploadWanted(document) || isLost(document))
    },
    async send() {
      const { uploadDocument } = await import('@/sync/cloud-upload')
      await Promise.all(listKeptHere().map((document) => isUploadWanted(document) && uploadDocument(document.id)))
    },
  },
  {
    warning: 'What you had begun in a document is not finished. Open it once more, or it is lost when you sign out.',
    async isWaiting() {
      const { pagesOfWork, parseWork, unfinishedWork } = await import('@/documents/annotations/unfinished-work')
      const records = await unfinishedWork.transaction((stored) => stored.getAll())
      // It stays with documents of this device.
      const kept = new Set(listKeptHere().flatMap(({ id }) => getDocumentPageIds(id)(getState())))
      return records.some(({ val }) => {
        const work = parseWork(val) ?? {}
        // Nobody sees, nor misses, the single point that a stray click has set.
        return work.shape?.points.length !== 1 && pagesOfWork(work).some((pageId) => !kept.has(pageId))
      })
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
    warning: 'Some of your toolbars have not reached the server. If you sign out now, they are lost.',
    isWaiting: async () =>
      getState()['favorite-toolbars'] !== undefined &&
      (await import('@/canvas/toolbox/toolbar-requests')).hasUnsentToolbars(),
    async send() {
      const { askAlone, sendUnsentToolbars } = await import('@/canvas/toolbox/toolbar-requests')
      await askAlone(sendUnsentToolbars)
    },
  },
  {
    warning: 'Some of your signatures have not reached the server. If you sign out now, they are lost.',
    isWaiting: async () =>
      getState().signatures !== undefined && (await import('@/sync/signatures')).hasUnsentSignatures(getState()),
    send: async () => (await import('@/sync/signatures')).sendUnsentSignatures(),
  },
  {
    warning: 'Some of your settings have not reached the server. If you sign out now, they are lost.',
    // How often a tool was used counts among them, but nobody has chosen that.
    isWaiting: () => Object.keys(unsentSettings.getState()).some((path) => !path.startsWith('analyticsEvents.')),
    send: async () => (await import('@/account/settings-changes')).sendUnsentSettings(),
  },
]

async function sendOrTell(work: WaitingWork, mostMs: number): Promise<readonly string[]> {
  if (!(await work.isWaiting())) return []
  const isOver = new Promise((resolve) => setTimeout(resolve, mostMs))
  await Promise.race([work.send?.(mostMs), isOver]).catch((failure) => console.warn('Sending has failed', failure))
  return (await work.isWaiting()) ? [work.warning] : []
}

/** Sends what waits, as long as somebody waits for that, and tells what is still to be said of the rest. */
export async function findWaitingWork(mostMs: number): Promise<readonly string[]> {
  const left = await Promise.all(
    WAITING_WORK.map((work) =>
      sendOrTell(work, mostMs).catch((failure) => {
        console.warn('What waits could not be found', failure)
        return []
      }),
    ),
  )
  return left.flat()
}
