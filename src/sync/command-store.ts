import { isTextType } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import { withRoomOnDisk } from '@/core/storage/disk-space'
import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { parse } from '@/core/store/stored-records'
import { makePageKey, type PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { groupedBy, toArray, uniqueValues } from '@/core/values/lists'
import { pick } from '@/core/values/records'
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

/** A window of an earlier version doesn't say when. */
export const commandsFromText = (text: string): QueuedCommand[] =>
  (JSON.parse(text) as QueuedCommand[]).map((queued) =>
    revivePageKey({ ...queued, madeAt: queued.madeAt ?? nextMoment() }),
  )

/** Keeps every command until the server has answered it, over a crash and the end of the session too. */
const database = createKeyValueStore<string>('unsentAnnotationCommands')

const isCommand = (key: string) => !key.startsWith('!')

/**
 * What was done to thousands of markups at once must be safe within a moment: so many commands share a record, whose name
 * their ids begin with.
 */
const IN_RECORD = 100
/** So many are written without a pause: drawing goes on meanwhile. */
const AT_ONCE = 3000
/** So many records are read without a pause. */
const READ_AT_ONCE = 20

const recordOf = (id: string): string => id.replace(/-.*/, '')

/** For commands that are made together */
export function newCommandIds(count: number): string[] {
  let record = newId()
  return Array.from({ length: count }, (_, index) => {
    if (index > 0 && index % IN_RECORD === 0) record = newId()
    return count === 1 ? record : `${record}-${index}`
  })
}

let lastMoment = 0

/** All tabs have the same clock. Should it have been set back, the last command still counts. */
export function nextMoment(): number {
  lastMoment = Math.max(Date.now(), lastMoment + 0.001)
  return lastMoment
}

const KEPT = ['id', 'type', 'userId', 'pageId', 'revision', 'created', 'lastEdited', 'isLocked', 'isHidden'] as const

/** Of an edit, only what it changes: strokes are long, and whoever sends it later asks the server for the rest. */
function toStored(queued: QueuedCommand): QueuedCommand {
  const { type, annotation, changed } = queued.command
  // If a text is deleted meanwhile, its words go on in a new box.
  const isPart = type === 'update' && !!changed && !isTextType(annotation.type)
  if (!isPart && type !== 'del') return queued
  const part = pick(annotation, [...KEPT, ...(changed ?? [])]) as AnnotationRecord
  return { ...queued, command: { ...queued.command, annotation: part, ...(isPart && { isPart }) } }
}

const toRecord = (key: string, commands: readonly QueuedCommand[]): KeyValueRecord<string> => {
  const [{ madeAt = 0 } = {}] = commands
  return { key, val: `${madeAt} ${JSON.stringify(commands)}`, createdAt: madeAt }
}

/** What ends as the page is left must be on its way when this returns. */
async function storeSome(commands: readonly QueuedCommand[]): Promise<void> {
  const byRecord = groupedBy(commands.map(toStored), ({ id }) => recordOf(id))
  const records = [...byRecord].map(([key, together]) => toRecord(key, together))
  await database.writeAtOnce(records).catch(() =>
    // The database wasn't open yet, or the disk is full.
    withRoomOnDisk(() =>
      database.transaction((stored) => {
        for (const record of records) stored.put(record).catch(() => {})
      }, 'readwrite'),
    ),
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

/** Nothing where the record is damaged: the others go on without it. */
function parseStored({ val, createdAt }: KeyValueRecord<string>): readonly StoredCommand[] {
  const end = val.indexOf(' ')
  const commands = parse(val.slice(end + 1)) as QueuedCommand | readonly QueuedCommand[] | undefined
  // Earlier versions gave each a record, and counted them: only the record says when it was made.
  return toArray(commands ?? []).flatMap((queued) =>
    queued.pageKey
      ? { order: Number(val.slice(0, end)), queued: { ...queued, madeAt: queued.madeAt ?? createdAt } }
      : [],
  )
}

/** One unreadable record fails a whole list: read one by one, only that one is missing. */
const readSome = (keys: readonly string[]): Promise<(KeyValueRecord<string> | null | undefined)[]> =>
  database
    .transaction((stored) => stored.getAll(IDBKeyRange.bound(keys[0], keys.at(-1))))
    .catch(() => Promise.all(keys.map((key) => database.get(key).catch(() => undefined))))

/** What this user did in any tab and session and the server hasn't answered, in order. */
export async function readStoredCommands(userId: string): Promise<QueuedCommand[]> {
  const keys = (await database.getAllKeys()).map(String).filter(isCommand)
  const found: StoredCommand[] = []
  for (let start = 0; start < keys.length; start += READ_AT_ONCE) {
    const records = await readSome(keys.slice(start, start + READ_AT_ONCE))
    found.push(...records.flatMap((record) => (record ? parseStored(record) : [])))
  }
  for (const { queued } of found) lastMoment = Math.max(lastMoment, queued.madeAt)
  return found
    .filter(({ queued }) => queued.userId === userId)
    .sort((a, b) => a.queued.madeAt - b.queued.madeAt || a.order - b.order)
    .map(({ queued }) => revivePageKey(queued))
}

/** All that waits to be sent, whoever did it, to look for what it names. */
export const readCommandsText = async (): Promise<string> =>
  JSON.stringify(await database.transaction((stored) => stored.getAll()))

export async function forgetStoredCommands(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  const gone = new Set(ids)
  await database.transaction(async (stored) => {
    const forget = async (key: string) => {
      const record: KeyValueRecord<string> | undefined = await stored.get(key)
      const commands = record ? parseStored(record).map(({ queued }) => queued) : []
      const left = commands.filter(({ id }) => !gone.has(id))
      if (left.length > 0) await stored.put(toRecord(key, left))
      else await stored.delete(key)
    }
    await Promise.all(uniqueValues(ids.map(recordOf)).map(forget))
  }, 'readwrite')
}

/** The ids of commands that were sent as one. */
export type SentTogether = readonly string[]

/** What the sender has to know of each user in its next session */
const note = <T>(name: string) => ({
  /** Also for a page that may be gone after this call */
  write(userId: string, value: T): Promise<unknown> {
    const [key, val] = [`!${name} ${userId}`, JSON.stringify(value)]
    return database.writeAtOnce([{ key, val, createdAt: Date.now() }]).catch(() => database.set(key, val))
  },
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
      const commands = isCommand(record.key) ? parseStored(record).map(({ queued }) => queued) : []
      if (commands[0]?.userId !== from) continue
      const given = commands.map((queued) => ({ ...queued, userId: to }))
      stored.put(toRecord(record.key, given)).catch(() => {})
    }
  }, 'readwrite')
}
