import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { makePageKey, type PageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'

/** What the user did to a markup of a document that the server keeps. */
export interface QueuedCommand {
  /** Stays the same when the command is sent again: so the server can tell. */
  readonly id: string
  readonly userId: string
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

const COUNTER = '!counter'
const TRIED = '!tried '
const isCommand = (key: string) => !key.startsWith('!')

/** So many are written or read without a pause: drawing goes on meanwhile. */
const AT_ONCE = 200

/** All tabs count on the same counter, so commands keep the order in which they were made. */
async function storeSome(commands: readonly QueuedCommand[]): Promise<void> {
  const texts = commands.map((queued) => [queued.id, JSON.stringify(queued)] as const)
  await database.transaction(async (stored) => {
    const counter: KeyValueRecord<string> | undefined = await stored.get(COUNTER)
    const first = Number(counter?.val ?? 0)
    const createdAt = Date.now()
    const put = (key: string, val: string) => void stored.put({ key, val, createdAt }).catch(() => {})
    put(COUNTER, String(first + texts.length))
    for (const [index, [id, text]] of texts.entries()) put(id, `${first + index} ${text}`)
  }, 'readwrite')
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

/**
 * Notes what is about to be sent. If no answer comes, it has to go again just as it was: the server tells by the id
 * whether it has it already.
 */
export const noteTried = (userId: string, groups: readonly SentTogether[]): Promise<unknown> =>
  database.set(TRIED + userId, JSON.stringify(groups))

export async function readTried(userId: string): Promise<SentTogether[]> {
  const record = await database.get(TRIED + userId)
  return record ? JSON.parse(record.val) : []
}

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
