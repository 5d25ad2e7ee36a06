import type { AnnotationRecord } from '@/annotations/records'
import { delayResolve } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { onSavingAtLeaving } from '@/core/messaging/leaving'
import { Listeners } from '@/core/messaging/listeners'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { visitToken } from '@/core/messaging/visit'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { hasSameEdit, joinEdit } from './changed-fields'
import {
  commandsFromText,
  commandsToText,
  forgetStoredCommands,
  giveStoredCommands,
  newCommandIds,
  nextMoment,
  type QueuedCommand,
  readStoredCommands,
  revivePageKey,
  storeCommands,
} from './command-store'

/** What became of all that was sent of a markup. */
export interface CommandAnswer {
  readonly ids: readonly string[]
  readonly pageKey: PageKey
  readonly annotationId: string
  readonly type: MarkupCommand['type']
  /** The one that the server has now; missing after a refusal, and where more than these commands made it. */
  readonly revision?: number
  /** Files that came along. */
  readonly files?: readonly string[]
  /** Words of others that gave way to those that were sent */
  readonly lost?: readonly string[]
  /** Why the server refused it. */
  readonly error?: string
}

/** Why a document takes nothing from this user at present; each passes. */
export type Refusal = 'inTrash' | 'forbidden' | 'noRoom'

interface RefusedDocument {
  readonly documentId: string
  readonly refusal: Refusal
}

/** Between the tabs, as text: commands in one direction, answers in the other. */
interface Messages {
  queued: string
  answered: string
  refused: RefusedDocument
  /** Whoever has something unsent tells it. */
  newSender: undefined
}

type Sender = (commands: readonly QueuedCommand[]) => void

/** Edits that follow each other quickly go as one; a single one goes almost at once. */
const GATHER_MS = 500
const GATHER_AT_LEAST_MS = 50
const RETRY_STORING_MS = 10_000
const UNSAVED = 'markups for the server'

/** What the server hasn't answered, of this session and of earlier ones, in order. */
const unsent = new Map<string, QueuedCommand>()
const unsentOfMarkup = new Map<string, readonly QueuedCommand[]>()
/** What only this tab has, for the database has no room. */
const unstored = new Set<string>()
/** Done in this tab, where the markups are as these commands made them. */
const madeHere = new Set<string>()

/** A command may be handed on more than once; folded with later ones, it would go again as something new. */
const answered = new Set<string>()

let sender: Sender | undefined
let channel: ReturnType<typeof createTabChannel<Messages>> | undefined

const answers = new Listeners<[answers: readonly CommandAnswer[]]>()
/** Hears what became of commands, whichever tab has sent them. */
export const onCommandAnswers = answers.add

const refusals = new Listeners<[refused: RefusedDocument]>()
/** Hears of documents that take nothing now: what was done there waits. */
export const onDocumentRefusal = refusals.add

/** To be called by the sender. */
export function tellRefusal(refused: RefusedDocument): void {
  refusals.trigger(refused)
  getChannel().emit('refused', refused)
}

const openings = new Listeners<[documentId: string]>()
export const onDocumentOpening = openings.add
/** A document that took nothing may do so again. */
export const sendAgainTo = (documentId: string): void => openings.trigger(documentId)

// Without cloud documents, nobody needs it.
function getChannel() {
  if (channel) return channel
  channel = createTabChannel<Messages>('unsentAnnotationCommands')
  channel.on('queued', ({ value }) => feed(commandsFromText(value ?? '[]')))
  channel.on('answered', ({ value }) => settle((JSON.parse(value ?? '[]') as CommandAnswer[]).map(revivePageKey)))
  channel.on('refused', ({ value }) => value && refusals.trigger(value))
  channel.on('newSender', () => hand([...unsent.values()].filter(({ id }) => madeHere.has(id))))
  return channel
}

const markupOf = (pageId: string, annotationId: string) => `${pageId}/${annotationId}`

function remember(commands: readonly QueuedCommand[]): void {
  for (const queued of commands) {
    if (unsent.has(queued.id) || answered.has(queued.id)) continue
    unsent.set(queued.id, queued)
    const markup = markupOf(queued.pageKey.pageId, queued.command.annotation.id)
    unsentOfMarkup.set(markup, [...(unsentOfMarkup.get(markup) ?? []), queued])
  }
}

/** Done here since the last time that something was handed on */
let gathered: QueuedCommand[] = []
let lastHanded = 0
let stopListening: (() => void) | undefined

function handGathered(): void {
  lastHanded = Date.now()
  stopListening?.()
  const all = gathered
  gathered = []
  hand(all)
}

/** The timer runs in the tab that the user works in: browsers slow down those of others. */
function gather(commands: readonly QueuedCommand[]): void {
  if (gathered.length === 0) {
    setTimeout(handGathered, Math.max(GATHER_AT_LEAST_MS, lastHanded + GATHER_MS - Date.now()))
    stopListening = onSavingAtLeaving(handGathered)
  }
  gathered = [...gathered, ...commands]
}

function feed(commands: readonly QueuedCommand[]): void {
  if (!sender) return
  sender(commands.filter(({ id }) => !answered.has(id)))
  // Whoever hands on such a one has read it just before it was forgotten, and missed its answer.
  const missed = commands.filter(({ id }) => answered.has(id))
  if (missed.length > 0) getChannel().emit('answered', JSON.stringify(missed.map(answerAgain)))
}

const answerAgain = ({ id, pageKey, command: { type, annotation } }: QueuedCommand): CommandAnswer => ({
  ids: [id],
  pageKey,
  annotationId: annotation.id,
  type,
})

/** To whichever tab sends. */
function hand(commands: readonly QueuedCommand[]): void {
  if (commands.length === 0) return
  if (sender) feed(commands)
  else getChannel().emit('queued', commandsToText(commands))
}

async function store(commands: readonly QueuedCommand[]): Promise<void> {
  try {
    await storeCommands(commands)
    for (const { id } of commands) {
      // What a visit stores goes with its page.
      if (visitToken && unsent.has(id)) unstored.add(id)
      else unstored.delete(id)
    }
    // The server was faster.
    await forgetStoredCommands(commands.flatMap(({ id }) => (answered.has(id) ? id : [])))
  } catch (failure) {
    reportError(failure)
    for (const { id } of commands) unstored.add(id)
    setTimeout(() => store(commands.filter(({ id }) => unsent.has(id))), RETRY_STORING_MS)
  }
  setUnsaved(UNSAVED, unstored.size > 0)
}

/** Keeps what the user did on a page until the server has answered it. */
export function enqueueCommands(pageKey: PageKey, commands: readonly MarkupCommand[]): void {
  const userId = getCurrentUserId(getState())
  const ids = newCommandIds(commands.length)
  const queued = commands.map((command, index) => ({
    id: ids[index] ?? '',
    userId,
    madeAt: nextMoment(),
    pageKey,
    command,
  }))
  for (const { id } of queued) madeHere.add(id)
  remember(queued)
  void store(queued)
  gather(queued)
}

/** Gives the sender what is new in any tab, perhaps more than once. What waits already has to be read. */
export function attachCommandSender(send: Sender): () => void {
  sender = send
  getChannel().emit('newSender')
  feed([...unsent.values()])
  return () => {
    if (sender === send) sender = undefined
  }
}

/** What is stored and not answered, in the order in which it was made in all tabs. */
export async function readWaitingCommands(userId: string): Promise<readonly QueuedCommand[]> {
  const stored = await readStoredCommands(userId)
  // A tab may have stored them after their answer, and ended before it could forget them.
  await forgetStoredCommands(stored.flatMap(({ id }) => (answered.has(id) ? id : [])))
  return stored.filter(({ id }) => !answered.has(id))
}

function settle(settled: readonly CommandAnswer[]): void {
  for (const { ids, pageKey, annotationId } of settled) {
    const markup = markupOf(pageKey.pageId, annotationId)
    for (const id of ids) {
      answered.add(id)
      unsent.delete(id)
      unstored.delete(id)
    }
    const left = (unsentOfMarkup.get(markup) ?? []).filter(({ id }) => !answered.has(id))
    if (left.length > 0) unsentOfMarkup.set(markup, left)
    else unsentOfMarkup.delete(markup)
  }
  setUnsaved(UNSAVED, unstored.size > 0)
  answers.trigger(settled)
  for (const { ids } of settled) for (const id of ids) madeHere.delete(id)
}

/** To be called by the sender, once the server has taken or refused commands. */
export async function answerCommands(settled: readonly CommandAnswer[]): Promise<void> {
  settle(settled)
  getChannel().emit('answered', JSON.stringify(settled))
  await forgetStoredCommands(settled.flatMap(({ ids }) => ids)).catch(reportError)
}

export const isMadeHere = ({ ids }: CommandAnswer): boolean => ids.every((id) => madeHere.has(id))

// ---- what was fetched, and what the user did since ----

let reading: Promise<unknown> = Promise.resolve()

async function readUnsent(userId: string): Promise<void> {
  const found = await readStoredCommands(userId)
  remember(found)
  // A tab may have crashed before it could: what is done to these markups here must come behind.
  hand(found)
}

/** Takes in what earlier sessions and other tabs left. */
export function readUnsentCommands(userId: string): void {
  getChannel()
  reading = readUnsent(userId).catch(reportError)
}

/** Resolves when it is known what earlier sessions left. */
export const whenUnsentIsKnown = (): Promise<unknown> => reading

/** Another user has nothing to do with them; the database keeps them. */
export function forgetUnsentCommands(): void {
  for (const known of [unsent, unsentOfMarkup, unstored, madeHere]) known.clear()
  setUnsaved(UNSAVED, false)
}

/** Whether the server lacks any of the user's changes, in whatever window they were made. */
export async function isAnythingUnsent(): Promise<boolean> {
  return unsent.size > 0 || (await readWaitingCommands(getCurrentUserId(getState()))).length > 0
}

/** Resolves to whether the server has everything, as soon as it has, or after this time. */
export async function sendEverything(mostMs: number): Promise<boolean> {
  handGathered()
  // What other windows have made is answered here, too.
  await readUnsent(getCurrentUserId(getState()))
  const end = Date.now() + mostMs
  while (unsent.size > 0 && Date.now() < end) await delayResolve(undefined, 50)
  return unsent.size === 0
}

/** Whoever worked without an account takes along what the server doesn't have yet. */
export async function takeOverCommands(from: string, to: string): Promise<void> {
  await giveStoredCommands(from, to)
  await readUnsent(to)
}

/**
 * A markup of the server, with what the user has done to it since: others see that as soon as it is sent. Nothing where
 * it was deleted.
 *
 * If it has none of that yet, the server will join both in its own way. Half a revision says so: what is done next doesn't
 * pass for an edit of what the server has, and the joined markup is fetched.
 */
export function withUnsentEdits(pageKey: PageKey, record: AnnotationRecord): AnnotationRecord | undefined {
  const commands = (unsentOfMarkup.get(markupOf(pageKey.pageId, record.id)) ?? []).map(({ command }) => command)
  if (commands.some(({ type }) => type === 'del')) return undefined
  // It may have been sent, though nobody has heard the answer.
  const arrived = commands.findLastIndex(({ annotation }) => hasSameEdit(annotation, record))
  const edits = commands.slice(arrived + 1).filter(({ type }) => type === 'update')
  if (edits.length === 0) return record
  const edited = edits.reduce((joined, edit) => joinEdit(joined, edit).annotation, record)
  return arrived < 0 ? { ...edited, revision: record.revision - 0.5 } : edited
}

/** The markups that the user has put on the page and the server doesn't know. */
export function findUnsentMarkups({ pageId }: PageKey): ReadonlyMap<string, AnnotationRecord> {
  const found = new Map<string, AnnotationRecord>()
  for (const { pageKey, command } of unsent.values()) {
    const { type, annotation } = command
    if (pageKey.pageId !== pageId) continue
    const known = found.get(annotation.id)
    if (type === 'add') found.set(annotation.id, annotation)
    else if (type === 'del') found.delete(annotation.id)
    else if (known) found.set(annotation.id, joinEdit(known, command).annotation)
  }
  return found
}

/** The ids of markups that the server may still have. */
export const findUnsentDeletions = ({ pageId }: PageKey): ReadonlySet<string> =>
  new Set(
    [...unsent.values()]
      .filter(({ pageKey, command }) => pageKey.pageId === pageId && command.type === 'del')
      .map(({ command }) => command.annotation.id),
  )
