import { isTextType } from '@/annotations/kinds'
import { copyAnnotationForPage } from '@/annotations/records'
import { delayResolve } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { HttpError, NetworkRequestError } from '@/core/errors'
import { runInOneTab } from '@/core/messaging/one-tab'
import type { PageKey } from '@/core/values/document-keys'
import { DAY_MS } from '@/core/values/numbers'
import { serverErrorsOf } from '@/services/refusals'
import { withFieldsOf } from './changed-fields'
import { ClosedDocuments } from './closed-documents'
import { type FoldedCommand, foldCommands } from './command-folding'
import {
  answerCommands,
  attachCommandSender,
  type CommandAnswer,
  onCommandAnswers,
  onDocumentOpening,
  type Refusal,
  readWaitingCommands,
  tellRefusal,
} from './command-queue'
import { type QueuedCommand, type SentTogether, triedNote } from './command-store'
import { type AnnotationCommandResult, postPageCommands } from './markup-requests'
import { incomingCommandToChange } from './server-annotations/incoming-commands'
import { buildCommandBatch, filesToSend } from './server-annotations/outgoing-commands'

const MOST_IN_POST = 50
const FIRST_PAUSE_MS = 500
const LONGEST_PAUSE_MS = 10_000
const LOOK_AGAIN_MS = 10_000
/** As often somebody else may be faster before a change waits for a while. */
const MOST_JOINS = 5

type Sent = FoldedCommand & Required<Pick<FoldedCommand, 'sent'>>

const isSent = (folded: FoldedCommand): folded is Sent => folded.sent !== undefined

const PASSING = new Set([401, 408, 425, 429])
const isPassing = ({ status }: HttpError): boolean => status >= 500 || PASSING.has(status)
/** Such an answer holds for a whole post, though only one command may be at fault. */
const isAboutContents = (failure: unknown): boolean =>
  !HttpError.is(failure) || [400, 413, 422].includes(failure.status)

const answerOf = (
  { ids, pageKey, annotationId, sent }: FoldedCommand,
  more?: Partial<CommandAnswer>,
): CommandAnswer => ({
  ids,
  pageKey,
  annotationId,
  type: sent?.type ?? 'del',
  ...more,
})

const STATUS_TEXTS: Readonly<Record<number, string>> = { 403: 'Forbidden', 404: 'NotFound' }

/** As long as a document can be brought back from the trash */
const WAIT_MOST_MS = 30 * DAY_MS

/** Nothing was wrong with the commands: somebody has closed the document to this user, and may open it again. */
function whyClosed(failure: unknown): Refusal | undefined {
  if (!HttpError.is(failure)) return undefined
  if (failure.status === 403) return 'forbidden'
  return failure.status === 404 && serverErrorsOf(failure)[0]?.errorCode === 'InTrash' ? 'inTrash' : undefined
}

class DocumentRefused extends Error {
  constructor(readonly refusal: Refusal) {
    super(refusal)
  }
}

const failureText = (failure: unknown): string =>
  (HttpError.is(failure) && STATUS_TEXTS[failure.status]) || String((failure as Error).message)

/** Somebody else was faster: what this user changed is laid over the markup as it is now. */
function joinWithStored(folded: Sent, { errorCode, stored }: AnnotationCommandResult): Sent | undefined {
  if (errorCode !== 'Stale' || !stored) return undefined
  const { sent } = folded
  const { annotation } = incomingCommandToChange({ ...stored, commandType: 'UpdateAnnot' }, {})
  const joined = sent.changed ? withFieldsOf(annotation, sent.annotation, sent.changed) : sent.annotation
  return { ...folded, sent: { ...sent, annotation: { ...joined, revision: annotation.revision + 1 } } }
}

/** Somebody has deleted the text box, but not what was written into it since: those words get a box of their own. */
function rescueWords({ sent, ...folded }: Sent, { errorCode }: AnnotationCommandResult): Sent | undefined {
  const { id, type, annotation, changed } = sent
  const isWritten = type === 'update' && isTextType(annotation.type) && changed?.includes('content')
  if (errorCode !== 'AnnotId-NotFound' || !isWritten || !annotation.content?.trim()) return undefined
  // Where the answer is lost, the second attempt means the same markup.
  const rescued = copyAnnotationForPage({ annotation, pageKey: folded.pageKey }, { id, revision: 1 })
  return { ...folded, sent: { id, type: 'add', annotation: rescued } }
}

/** The answers of the server, or what is wrong with the commands. Throws while the server can't be reached. */
async function request(commands: readonly Sent[]): Promise<readonly AnnotationCommandResult[] | { failure: unknown }> {
  const pageKey = commands[0]?.pageKey as PageKey
  try {
    const batch = await buildCommandBatch(
      pageKey,
      commands.map(({ sent }) => sent),
    )
    // Whatever goes wrong from here on without an answer is the connection.
    return await postPageCommands(pageKey, batch).catch((failure) => {
      throw HttpError.is(failure) ? failure : new NetworkRequestError('NETWORK_ERROR').withCause(failure)
    })
  } catch (failure) {
    if (NetworkRequestError.is(failure) || (HttpError.is(failure) && isPassing(failure))) throw failure
    return { failure }
  }
}

/** Sends commands of one page, and gives what became of them. */
async function post(commands: readonly Sent[], joins = 0): Promise<readonly CommandAnswer[]> {
  if (commands.length === 0) return []
  const results = await request(commands)
  if ('failure' in results) {
    const { failure } = results
    const refusal = whyClosed(failure)
    if (refusal && commands.some(({ madeAt }) => madeAt > Date.now() - WAIT_MOST_MS)) throw new DocumentRefused(refusal)
    const middle = commands.length >> 1
    if (middle === 0 || !isAboutContents(failure)) {
      return commands.map((command) => answerOf(command, { error: failureText(failure) }))
    }
    return [...(await post(commands.slice(0, middle), joins)), ...(await post(commands.slice(middle), joins))]
  }
  const byId = new Map(results.map((result) => [result.cmdId, result]))
  const again: Sent[] = []
  const answers = commands.flatMap((command): CommandAnswer | [] => {
    const { sent } = command
    const result = byId.get(sent.id)
    const changed = result && (joinWithStored(command, result) ?? rescueWords(command, result))
    if (changed) {
      again.push(changed)
      return []
    }
    if (result && !result.isSuccess) return answerOf(command, { error: result.error ?? '' })
    // What was joined with others' changes has to be fetched.
    const revision = sent.type === 'del' || joins > 0 ? undefined : sent.annotation.revision
    const files = filesToSend([sent]).map(({ key }) => key)
    return answerOf(command, { ...(revision && { revision }), ...(files.length > 0 && { files }) })
  })
  if (again.length > 0 && joins === MOST_JOINS) throw new NetworkRequestError('NETWORK_ERROR')
  return [...answers, ...(await post(again, joins + 1))]
}

/**
 * The next post: of one page, and no markup twice. What is refused because somebody else was faster goes again at once, and
 * would come behind the later change.
 */
function takePost(commands: readonly Sent[]): readonly Sent[] {
  const pageId = commands[0]?.pageKey.pageId
  const taken = new Map<string, Sent>()
  for (const command of commands) {
    if (taken.size === MOST_IN_POST) break
    if (command.pageKey.pageId === pageId && !taken.has(command.annotationId)) taken.set(command.annotationId, command)
  }
  return [...taken.values()]
}

/** Ends early when the connection is back. */
function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(end, ms)
    function end() {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      globalThis.removeEventListener?.('online', end)
      resolve()
    }
    signal.addEventListener('abort', end)
    globalThis.addEventListener?.('online', end)
  })
}

async function send(userId: string, signal: AbortSignal): Promise<void> {
  const waiting = new Map<string, QueuedCommand>()
  let tried: readonly SentTogether[] = (await triedNote.read(userId).catch(() => undefined)) ?? []
  let wake = () => {}
  const closed = await ClosedDocuments.of(userId)

  /** Whether the server has answered; else the document is closed. */
  async function tryPost(commands: readonly Sent[]): Promise<boolean> {
    const { documentId = '' } = commands[0]?.pageKey ?? {}
    try {
      await answerCommands(await post(commands))
      closed.open(documentId)
      return true
    } catch (failure) {
      if (!(failure instanceof DocumentRefused)) throw failure
      if (closed.close(documentId)) tellRefusal({ documentId, refusal: failure.refusal })
      return false
    }
  }

  async function flush(): Promise<void> {
    const folded = foldCommands(waiting.values(), tried)
    const unsent = folded.filter((command) => !isSent(command))
    if (unsent.length > 0) await answerCommands(unsent.map((command) => answerOf(command)))
    for (let left = folded.filter(isSent).filter(closed.isOpen); left.length > 0 && !signal.aborted; ) {
      const next = takePost(left)
      const sentNow = new Set(next.flatMap(({ ids }) => ids))
      tried = [...tried.filter((ids) => !ids.some((id) => sentNow.has(id))), ...next.map(({ ids }) => ids)]
      await triedNote.write(userId, tried).catch(reportError)
      if (!(await tryPost(next))) {
        left = left.filter(closed.isOpen)
        continue
      }
      tried = tried.filter((ids) => ids.some((id) => waiting.has(id)))
      const done = new Set(next)
      left = left.filter((command) => !done.has(command))
    }
  }

  /** Another tab may be about to hand on something older, or may have crashed before it could. */
  async function putInOrder(): Promise<void> {
    const stored = await readWaitingCommands(userId).catch((failure) => {
      reportError(failure)
      return []
    })
    const handed = [...waiting.values()]
    waiting.clear()
    for (const queued of [...stored, ...handed]) if (!waiting.has(queued.id)) waiting.set(queued.id, queued)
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
    if ([...waiting.values()].some(closed.isOpen) || signal.aborted) continue
    const woken = new Promise<void>((resolve) => {
      wake = resolve
    })
    await Promise.race([woken, delayResolve(undefined, LOOK_AGAIN_MS)])
  }
  detach()
  stopOpening()
  stopHearing()
}

/** Sends what the user does in any tab to the server. Returns how to end it. */
export const startCommandSender = (userId: string): (() => void) =>
  runInOneTab(`sending markups of ${userId}`, (signal) => send(userId, signal))
