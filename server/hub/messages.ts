import type { RawData, WebSocket } from 'ws'
import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'

export const KINDS = {
  invocation: 1,
  streamItem: 2,
  completion: 3,
  streamInvocation: 4,
  cancel: 5,
  ping: 6,
  close: 7,
} as const

export interface Message {
  readonly type?: number
  readonly target?: string
  readonly arguments?: readonly unknown[]
  readonly invocationId?: string
  readonly streamIds?: readonly string[]
  readonly item?: unknown
  readonly result?: unknown
  readonly error?: string
  /** In the first message alone, which is no message yet but a handshake */
  readonly protocol?: string
}

const orMissing =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value)
const isMessage = hasFields({
  target: orMissing(isText),
  arguments: orMissing(Array.isArray),
  invocationId: orMissing(isText),
  streamIds: orMissing(isListOf(isText)),
})

/** Messages are JSON texts, each with this behind it. */
const END = '\u001e'

export const splitMessages = (data: RawData): string[] => String(data).split(END).filter(Boolean)

export function parseMessage(text: string): Message | undefined {
  const message: unknown = JSON.parse(text)
  return isMessage(message) ? (message as Message) : undefined
}

export const answerHandshake = (socket: WebSocket, { protocol }: Message): void =>
  socket.send((protocol === 'json' ? '{}' : '{"error":"Only JSON is spoken here."}') + END)

const write = (message: Message): Buffer => Buffer.from(JSON.stringify(message) + END)

/** An event as clients get it, written once for all of them. Its payload comes as JSON from the database. */
export const writeEvent = (target: string, payload: string): Buffer =>
  Buffer.from(`{"type":${KINDS.invocation},"target":"${target}","arguments":[{"payload":${payload}}]}${END}`)

const MOST_WAITING = 16 * 2 ** 20
/** Longer ones leave alone: all connections then share the same bytes. */
const LONG = 2 ** 16

/** What comes in one moment leaves together. */
export function createOutbox(socket: WebSocket) {
  let waiting: Buffer[] = []
  const send = (bytes: Buffer) => socket.send(bytes, { binary: false })
  const flush = () => {
    if (waiting.length > 0) send(Buffer.concat(waiting))
    waiting = []
  }
  const pass = (bytes: Buffer) => {
    // Whoever can't take so much comes back, and fetches in portions what has changed.
    if (socket.bufferedAmount + bytes.byteLength > MOST_WAITING) return socket.terminate()
    if (bytes.byteLength > LONG) {
      flush()
      return send(bytes)
    }
    if (waiting.length === 0) setTimeout(flush, 10)
    waiting.push(bytes)
  }
  return { flush, pass, write: (message: Message) => pass(write(message)) }
}
