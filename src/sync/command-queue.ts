import { reportError } from '@/core/diagnostics/crash-reporting'
import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import {
  canvasPageAnnotationsCreatedQueuePop,
  canvasPageAnnotationsDeletedQueuePop,
  canvasPageAnnotationsFilesSent,
} from './annotation-intents/page-collections'

/** What the user did to a markup of a document that the server keeps. */
export interface QueuedCommand {
  /** Stays the same when the command is sent again: so the server can tell. */
  readonly id: string
  /** Sorts the commands of all sessions as they were made. */
  readonly order: string
  readonly userId: string
  readonly pageKey: PageKey
  readonly command: MarkupCommand
}

type Sender = (commands: readonly QueuedCommand[]) => void

/**
 * Keeps every command until the server has answered it, over a crash and the end of the session too. As JSON text: the
 * keys of pages carry a function, which the database refuses.
 */
const database = createKeyValueStore<string>('unsentAnnotationCommands')

/** Those that are known here, of every user of this device. */
const unanswered = new Map<string, QueuedCommand>()
let sender: Sender | undefined
let count = 0

const nextOrder = (): string => `${Date.now()}-${`${count++}`.padStart(9, '0')}`

export function enqueueCommand(pageKey: PageKey, command: MarkupCommand): void {
  const queued = { id: newId(), order: nextOrder(), userId: getCurrentUserId(getState()), pageKey, command }
  unanswered.set(queued.id, queued)
  database.set(queued.order, JSON.stringify(queued)).catch(reportError)
  sender?.([queued])
}

async function readEarlierSessions(): Promise<QueuedCommand[]> {
  const records: KeyValueRecord<string>[] = await database.transaction((stored) => stored.getAll())
  return records.map(({ val }): QueuedCommand => JSON.parse(val)).filter(({ id }) => !unanswered.has(id))
}

/** Gives the sender all that waits, in its order, and from then on whatever is new. Answers with how to end this. */
export async function attachCommandSender(send: Sender): Promise<() => void> {
  const waiting = [...(await readEarlierSessions()), ...unanswered.values()]
  for (const queued of waiting) unanswered.set(queued.id, queued)
  sender = send
  const userId = getCurrentUserId(getState())
  const own = waiting.filter((queued) => queued.userId === userId)
  if (own.length > 0) send(own)
  return () => {
    if (sender === send) sender = undefined
  }
}

/** To be called once the server has taken or refused a command, and not when it couldn't be reached. */
export async function settleCommand(
  { id, order, pageKey, command }: QueuedCommand,
  isAccepted: boolean,
): Promise<void> {
  unanswered.delete(id)
  const { type, annotation } = command
  const waitsForMore = [...unanswered.values()].some((other) => other.command.annotation.id === annotation.id)
  // From now on the markup follows what others do to it.
  if (!waitsForMore) canvasPageAnnotationsCreatedQueuePop(pageKey, annotation.id)
  // It is still there, and the next comparison with the server brings it back.
  if (type === 'del' && !isAccepted) canvasPageAnnotationsDeletedQueuePop(pageKey, annotation.id)
  const sentFiles = type === 'add' && isAccepted ? (annotation.resourceReferences ?? []).map(({ key }) => key) : []
  if (sentFiles.length > 0) canvasPageAnnotationsFilesSent(pageKey, sentFiles)
  await database.del(order)
}
