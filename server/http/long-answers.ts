import { Readable } from 'node:stream'
import { setImmediate as nextMoment } from 'node:timers/promises'
import { requireAccess } from '../access/access'
import { createFairQueue } from '../files/fair-queue'
import type { AccountCall, DocumentCall } from './call'
import { ApiFailure } from './failures'
import { forgetBody, holdBody } from './large-bodies'

/** In characters. One is written in a moment; others are answered before the next. */
const PORTION = 2 ** 19
/** In bytes, of an answer that isn't read: its portion, and what the next ones are made of */
const UNREAD = 2 ** 21
/** The slowest phone takes a portion in less. Whoever has fallen asleep asks again. */
const LONGEST_PAUSE = 5 * 60_000

/** Somebody's twenty long answers wait for each other, and keep nobody else waiting. */
const inTurn = createFairQueue({ most: 8, share: 2 })

/** What is short and says so isn't packed, which would take longer than sending it. */
export const answerJson = (text: string): Response =>
  new Response(text, {
    headers: { 'Content-Type': 'application/json', 'Content-Length': String(Buffer.byteLength(text)) },
  })

/** What takes the database its time */
export const answerInTurn = ({ caller }: AccountCall, read: () => Promise<object>): Promise<Response> =>
  inTurn(caller.id, async () => answerJson(JSON.stringify(await read())))

/** The entries of a list, in the portions in which they come */
export async function* writeEntries(
  portions: AsyncIterable<readonly string[]> | Iterable<readonly string[]>,
): AsyncGenerator<string> {
  let isFirst = true
  for await (const entries of portions) {
    if (entries.length === 0) continue
    yield `${isFirst ? '' : ','}${entries.join()}`
    isFirst = false
  }
}

/** JSON that is written while it is read: all of it may be more than the memory has room for. */
export async function answerInParts(
  call: AccountCall | DocumentCall,
  parts: AsyncGenerator<string>,
): Promise<Response> {
  const { caller } = call
  const writePortion = () =>
    inTurn(caller.id, async () => {
      let [text, isLast] = ['', false]
      while (text.length < PORTION && !isLast) {
        const { value = '', done = false } = await parts.next()
        text += value
        isLast = done
      }
      return { text, isLast }
    })
  const first = await writePortion()
  if (first.isLast && first.text.length < PORTION) return answerJson(first.text)
  // Somebody may ask for hundreds, and read none.
  if (!holdBody(parts, caller.id, Math.max(UNREAD, 2 * first.text.length))) {
    await parts.return(undefined)
    throw new ApiFailure(429, {}, { retryAfter: 10 })
  }
  async function* write() {
    for (let portion = first; ; portion = await writePortion()) {
      const pause = setTimeout(() => body.destroy(), LONGEST_PAUSE)
      try {
        yield Buffer.from(portion.text)
      } finally {
        clearTimeout(pause)
      }
      if (portion.isLast) return
      await nextMoment()
      // Whoever reads slowly may have been removed meanwhile.
      if ('access' in call) await requireAccess(call.db, call.access.documentId, caller.id, call.access.wanted)
    }
  }
  const body = Readable.from(write(), { highWaterMark: 1 })
  body.once('close', () => {
    forgetBody(parts)
    // Whoever breaks off leaves something open.
    void parts.return(undefined)
  })
  return new Response(Readable.toWeb(body) as ReadableStream<Uint8Array>, {
    headers: { 'Content-Type': 'application/json' },
  })
}

/** The same for one list, with what stands before and behind its entries */
export function answerList<T>(
  call: AccountCall,
  before: string,
  portions: AsyncIterable<readonly T[]>,
  behind: string,
  writeEntry: (entry: T) => string,
): Promise<Response> {
  async function* entries() {
    // Each by itself: one may be as long as thousands.
    for await (const portion of portions) for (const entry of portion) yield [writeEntry(entry)]
  }
  async function* write() {
    yield before
    yield* writeEntries(entries())
    yield behind
  }
  return answerInParts(call, write())
}

export const textOf = ({ text }: { readonly text: string }): string => text
