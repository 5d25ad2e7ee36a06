import { delayResolve } from '@/core/async/calls'
import { pause } from '@/core/async/pause'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { hasStatus } from '@/core/errors'
import { onSavingAtLeaving } from '@/core/messaging/leaving'
import { runInOneTab } from '@/core/messaging/one-tab'
import { isOfThisDevice } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { ClosedDocuments } from './closed-documents'
import { foldCommands } from './command-folding'
import { answerOf, DocumentRefused, isSent, post, type Sent, takePost } from './command-posts'
import {
  answerCommands,
  attachCommandSender,
  onCommandAnswers,
  onDocumentOpening,
  readWaitingCommands,
  tellRefusal,
} from './command-queue'
import { type QueuedCommand, type SentTogether, triedNote } from './command-store'

const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 10_000
const LOOK_AGAIN_MS = 10_000

async function send(userId: string, signal: AbortSignal): Promise<void> {
  const waiting = new Map<string, QueuedCommand>()
  let tried: readonly SentTogether[] = (await triedNote.read(userId).catch(() => undefined)) ?? []
  let wake = () => {}
  const closed = await ClosedDocuments.of(userId)
  let isFullTold = false
  /** What belongs to this device again goes to the server as a whole. */
  const canGo = (command: Pick<QueuedCommand, 'pageKey'>) =>
    closed.isOpen(command) && !isOfThisDevice(findDocument(command.pageKey.documentId))

  /** Whether the server has answered; else the document is closed. */
  async function tryPost(commands: readonly Sent[]): Promise<boolean> {
    const { documentId = '' } = commands[0]?.pageKey ?? {}
    try {
      await answerCommands(await post(commands))
      closed.open(documentId)
      isFullTold = false
      return true
    } catch (failure) {
      if (hasStatus(failure, 507) && !isFullTold) {
        isFullTold = true
        tellRefusal({ documentId, refusal: 'noRoom' })
      }
      if (!(failure instanceof DocumentRefused)) throw failure
      if (closed.close(documentId)) tellRefusal({ documentId, refusal: failure.refusal })
      return false
    }
  }

  /** To be written down before they go: without an answer, they have to go again just as they were. */
  async function noteTried(next: readonly Sent[]): Promise<void> {
    const sentNow = new Set(next.flatMap(({ ids }) => ids))
    tried = [...tried.filter((ids) => !ids.some((id) => sentNow.has(id))), ...next.map(({ ids }) => ids)]
    await triedNote.write(userId, tried).catch(reportError)
  }

  async function flush(): Promise<void> {
    const folded = foldCommands(waiting.values(), tried)
    const unsent = folded.filter((command) => !isSent(command))
    if (unsent.length > 0) await answerCommands(unsent.map((command) => answerOf(command)))
    for (let left = folded.filter(isSent).filter(canGo); left.length > 0 && !signal.aborted; ) {
      const next = takePost(left)
      await noteTried(next)
      if (!(await tryPost(next))) {
        left = left.filter(canGo)
        continue
      }
      tried = tried.filter((ids) => ids.some((id) => waiting.has(id)))
      const done = new Set(next)
      left = left.filter((command) => !done.has(command))
    }
  }

  /** The page is closed, and its user may never come back: what waits goes at once. Should it go again, that does no harm. */
  function sendAtLast(): void {
    const begun = new Set<string>()
    // Nobody waits for answers any more: a deletion might overtake what it follows, would find nothing, and count as done.
    let left = foldCommands(waiting.values(), tried).filter((command): command is Sent => {
      const isFirst = !begun.has(command.annotationId)
      begun.add(command.annotationId)
      return isSent(command) && canGo(command) && (isFirst || command.sent.type !== 'del')
    })
    void noteTried(left)
    while (left.length > 0) {
      const next = new Set(takePost(left))
      post([...next]).catch(() => undefined)
      left = left.filter((command) => !next.has(command))
    }
  }

  /** Another tab may be about to hand on something older, or may have crashed before it could. */
  async function putInOrder(): Promise<void> {
    const stored = await readWaitingCommands(userId).catch((failure) => {
      reportError(failure)
      return []
    })
    const handed = new Map(waiting)
    waiting.clear()
    // Those that were handed on have their markup whole.
    for (const queued of [...stored, ...handed.values()]) waiting.set(queued.id, handed.get(queued.id) ?? queued)
  }

  const stopHearing = onCommandAnswers((answers) => {
    for (const { ids } of answers) for (const id of ids) waiting.delete(id)
  })
  const stopOpening = onDocumentOpening((documentId) => {
    if (closed.tryAgain(documentId)) wake()
  })
  const detach = attachCommandSender((commands) => {
    for (const queued of commands) if (queued.userId === userId) waiting.set(queued.id, queued)
    wake()
  })
  // Whatever is handed on in this moment goes along.
  const stopSaving = onSavingAtLeaving((isClosing) => isClosing && queueMicrotask(sendAtLast))
  signal.addEventListener('abort', () => wake())
  for (let failures = 0; !signal.aborted; ) {
    await putInOrder()
    try {
      await flush()
      failures = 0
    } catch (failure) {
      console.warn('Markups wait for the server:', String(failure))
      await pause(Math.min(FIRST_PAUSE_MS * 2 ** failures, LONGEST_PAUSE_MS), signal)
      failures += 1
    }
    if ([...waiting.values()].some(canGo) || signal.aborted) continue
    const woken = new Promise<void>((resolve) => {
      wake = resolve
    })
    await Promise.race([woken, delayResolve(undefined, LOOK_AGAIN_MS)])
  }
  detach()
  stopSaving()
  stopOpening()
  stopHearing()
}

/** Sends what the user does in any tab to the server. Returns how to end it. */
export const startCommandSender = (userId: string): (() => void) =>
  runInOneTab(`sending markups of ${userId}`, (signal) => send(userId, signal))
