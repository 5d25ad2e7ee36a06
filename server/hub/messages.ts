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

const MOST_WAITING = 16 * 2 ** 20

/** What comes in one moment leaves together. */
export function createOutbox(socket: WebSocket) {
  let waiting: string[] = []
  const flush = () => {
    if (waiting.length > 0) socket.send(waiting.join(''))
    waiting = []
  }
  return {
    flush,
    write(message: Message) {
      if (socket.bufferedAmount > MOST_WAITING) socket.terminate()
      if (waiting.length === 0) setTimeout(flush, 10)
      waiting.push(JSON.stringify(message) + END)
    },
  }
}
