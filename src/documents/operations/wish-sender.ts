import { getIsCurrentUserAnonymous } from '@/account/profile'
import { singleFlight } from '@/core/async/calls'
import { pause } from '@/core/async/pause'
import { hasStatus, isPassingFailure } from '@/core/errors'
import { whileNoOtherTab } from '@/core/messaging/one-tab'
import { getState } from '@/core/store/access'
import { sendChange } from '@/core/store/server-answers'
import { getConsumedLink, removeConsumedLink } from '@/services/account'
import { deleteDocument, emptyDeletedDocuments, restoreDocument, setDocumentTags } from '@/services/document-requests'
import { forgetMessage, messageInfo } from '@/ui/toasts/toasts-slice'
import { type DocumentWish, forgetWishes, getDocumentWishes } from '../store/document-wishes'
import { forEachDocument } from './many-documents'

type Wishes = readonly (readonly [id: string, wish: DocumentWish])[]

async function moveToTrash(documentId: string): Promise<void> {
  await deleteDocument({ documentId }).catch((failure) => {
    if (!hasStatus(failure, 404)) throw failure
  })
  if (getIsCurrentUserAnonymous(getState()) && getConsumedLink(documentId)) removeConsumedLink(documentId)
}

async function carryOut(documentId: string, wish: DocumentWish): Promise<void> {
  const { place, isTrashUnsent, added = [], removed = [] } = wish
  const isKept = place === undefined || place === 'list'
  if (isKept && added.length + removed.length > 0) {
    const tags = { AddTags: added, RemoveTags: removed }
    await sendChange(`document ${documentId}`, () => setDocumentTags({ documentId }, tags))
  }
  if (place === 'list') await restoreDocument({ documentId })
  if (place === 'trash' || isTrashUnsent) await moveToTrash(documentId)
}

/** So many at once: the rest follows in the next round, and shows how far this is. */
const A_ROUND = 50
/** Fewer are done before anybody could read of them. */
const TOLD_FROM = 100
const ABOUT = { messageId: 'documents on their way', timeout: 'none' } as const

function tellProgress(left: number, all: number): void {
  if (all < TOLD_FROM) return
  if (left === 0) forgetMessage(ABOUT.messageId)
  else messageInfo(`${left} documents are still being changed…`, ABOUT)
}

async function sendRound(wishes: Wishes): Promise<ReadonlyMap<string, unknown>> {
  const failures = new Map<string, unknown>()
  for (const [[id], failure] of await forEachDocument(wishes, ([id, wish]) => carryOut(id, wish)))
    failures.set(id, failure)
  const documentIds = wishes.flatMap(([id, { place }]) => (place === 'gone' && !failures.has(id) ? id : []))
  if (documentIds.length === 0) return failures
  await emptyDeletedDocuments({ documentIds }).catch((failure: unknown) => {
    for (const id of documentIds) failures.set(id, failure)
  })
  return failures
}

const AGAIN_MS = 20_000

/** The live connection bears with a network that is away for some seconds: nothing else would ask for the rest. */
const goOnLater = singleFlight(async () => {
  await pause(AGAIN_MS)
  sendDocumentWishes().catch((failure) => console.warn('Going on with documents failed', failure))
})

/**
 * Carries out all that is wished for documents, whoever asks; gives what the server refuses. Without a connection the rest
 * waits for it.
 */
export const sendDocumentWishes = (): Promise<ReadonlyMap<string, unknown>> =>
  whileNoOtherTab('wishes for documents', async () => {
    const refused = new Map<string, unknown>()
    const waiting = () => Object.entries(getDocumentWishes(getState()))
    let all = 0
    try {
      for (let left = waiting(); left.length > 0; left = waiting()) {
        all = Math.max(all, left.length)
        const round = left.slice(0, A_ROUND)
        const failures = await sendRound(round)
        const isPassing = (id: string) => failures.has(id) && isPassingFailure(failures.get(id))
        for (const [id, failure] of failures) if (!isPassing(id)) refused.set(id, failure)
        forgetWishes(Object.fromEntries(round.filter(([id]) => !isPassing(id))))
        if (round.some(([id]) => isPassing(id))) {
          void goOnLater()
          break
        }
        // Not before: without a connection, it would come and go with each try.
        tellProgress(waiting().length, all)
      }
    } finally {
      tellProgress(0, all)
    }
    return refused
  })
