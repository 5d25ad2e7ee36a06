import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { makePageKey, type PageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'

/** What the user did to a markup of a document that the server keeps. */
export interface QueuedCommand {
  /** Stays the same when the command is sent again: so the server can tell. */
  readonly id: string
  readonly userId: string
  /** Milliseconds since 1970, and no two alike: commands keep the order in which they were made. */
  readonly madeAt: number
  readonly pageKey: PageKey
  readonly command: MarkupCommand
}

/** As text, for the keys of pages carry a function, which neither databases nor other tabs take. */
export const commandsToText = (commands: readonly QueuedCommand[]): string => JSON.stringify(commands)

export function revivePageKey<T extends { readonly pageKey: PageKey }>(item: T): T {
  const { pageKey } = item
  const { pageId, page } = pageKey
  return { ...item, pageKey: makePageKey({ pageId, pageIndex: page - 1, documentKey: pageKey }) }
}

export const commandsFromText = (text: string): QueuedCommand[] =>
  (JSON.parse(text) as QueuedCommand[]).map(revivePageKey)

/** Keeps every command until the server has answered it, over a crash and the end of the session too. */
const database = createKeyValueStore<string>('unsentAnnotationCommands')

const isCommand = (key: string) => !key.startsWith('!')

/** So many are written or read without a pause: drawing goes on meanwhile. */
const AT_ONCE = 200

let lastMoment = 0

/** All tabs have the same clock. Should it have been set back, the last command still counts. */
export function nextMoment(): number {
  lastMoment = Math.max(Date.now(), lastMoment + 0.001)
  return lastMoment
}

/** What ends as the page is left must be on its way when this returns. */
async function storeSome(commands: readonly QueuedCommand[]): Promise<void> {
  const records = commands.map((queued) => ({
    key: queued.id,
    val: `${queued.madeAt} ${JSON.stringify(queued)}`,
    createdAt: queued.madeAt,
  }))
  await database.writeAtOnce(records).catch(() =>
    // The database wasn't open yet.
    database.transaction((stored) => {
      for (const record of records) stored.put(record).catch(() => {})
    }, 'readwrite'),
  )
}

export async function storeCommands(commands: readonly QueuedCommand[]): Promise<void> {
  for (let start = 0; start < commands.length; start += AT_ONCE) {
    await storeSome(commands.slice(start, start + AT_ONCE))
  }
}

interface StoredCommand {
  readonly order: number
  readonly queued: QueuedCommand
}

function parseStored(text: string): StoredCommand {
  const end = text.indexOf(' ')
  return { order: Number(text.slice(0, end)), queued: JSON.parse(text.slice(end + 1)) }
}

/** What this user did in any tab and session and the server hasn't answered, in order. */
export async function readStoredCommands(userId: string): Promise<QueuedCommand[]> {
  const keys = (await database.getAllKeys()).map(String).filter(isCommand)
  const found: StoredCommand[] = []
  for (let start = 0; start < keys.length; start += AT_ONCE) {
    const [first, last] = [keys[start], keys[Math.min(start + AT_ONCE, keys.length) - 1]]
    const records: KeyValueRecord<string>[] = await database.transaction((stored) =>
      stored.getAll(IDBKeyRange.bound(first, last)),
    )
    for (const { val } of records) found.push(parseStored(val))
  }
  for (const { order } of found) lastMoment = Math.max(lastMoment, order)
  return found
    .filter(({ queued }) => queued.userId === userId)
    .sort((a, b) => a.order - b.order)
    .map(({ queued }) => revivePageKey(queued))
}

export async function forgetStoredCommands(ids: readonly string[]): Promise<void> {
  if (ids.length > 0) await database.delAll(ids)
}

/** The ids of commands that were sent as one. */
export type SentTogether = readonly string[]

/** What the sender has to know of each user in its next session */
const note = <T>(name: string) => ({
  write: (userId: string, value: T): Promise<unknown> => database.set(`!${name} ${userId}`, JSON.stringify(value)),
  async read(userId: string): Promise<T | undefined> {
    const record = await database.get(`!${name} ${userId}`)
    return record ? JSON.parse(record.val) : undefined
  },
})

/**
 * What is about to be sent. If no answer comes, it has to go again just as it was: the server tells by the id whether it has
 * it already.
 */
export const triedNote = note<readonly SentTogether[]>('tried')
/** The ids of documents that took nothing when they were last tried */
export const closedNote = note<readonly string[]>('closed')

/** Whoever worked without an account takes it all along into theirs. */
export async function giveStoredCommands(from: string, to: string): Promise<void> {
  await database.transaction(async (stored) => {
    for (const record of (await stored.getAll()) as KeyValueRecord<string>[]) {
      if (!isCommand(record.key)) continue
      const { order, queued } = parseStored(record.val)
      if (queued.userId !== from) continue
      const val = `${order} ${JSON.stringify({ ...queued, userId: to })}`
      stored.put({ ...record, val }).catch(() => {})
    }
  }, 'readwrite')
}
