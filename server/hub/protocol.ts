import type { RawData, WebSocket } from 'ws'
import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'

/** Messages are JSON texts, each with this behind it. */
const END = '\u001e'

const KINDS = {
  invocation: 1,
  streamItem: 2,
  completion: 3,
  streamInvocation: 4,
  cancel: 5,
  ping: 6,
  close: 7,
} as const

interface Message {
  readonly type?: number
  readonly target?: string
  readonly arguments?: readonly unknown[]
  readonly invocationId?: string
  readonly streamIds?: readonly string[]
  readonly item?: unknown
  readonly result?: unknown
  readonly error?: string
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

/** What a client may be told of a call that failed */
type CallFailure = 'Forbidden' | 'NotFound' | 'Invalid' | 'TooMany'
export class RefusedCall extends Error {
  constructor(readonly failure: CallFailure) {
    super(failure)
  }
}

/** The answers to what clients send: calls, streams to us, and streams to them */
export interface Handlers {
  call(target: string, args: readonly unknown[]): Promise<unknown>
  /** Takes the items of a client's stream. */
  receive(target: string): { item(item: unknown): void; end(): void }
  /** Opens a stream to the client; returns what ends it. */
  send(target: string, args: readonly unknown[], push: (item: string) => void): Promise<() => void>
  close(): void
}

const PING_EVERY = 12_000
const SILENCE = 24_100
const LONGEST_ANSWER = 15_000
const MESSAGES_A_SECOND = 30
/** An open document has six. */
const MOST_STREAMS = 200
const MOST_WAITING = 16 * 2 ** 20
/** A slow connection gets the latest pointers only. */
const FULL = 2 ** 18

/** One client, from its handshake on */
export function openConnection(socket: WebSocket, handlersOf: (connection: HubConnection) => Handlers) {
  const [incoming, outgoing] = [new Map<string, ReturnType<Handlers['receive']>>(), new Map<string, () => void>()]
  const asked = new Map<string, (answer: unknown) => void>()
  let questions = 0
  let isOpen = false
  let heard = Date.now()
  let messages = { count: 0, since: heard }
  let waiting: string[] = []

  const flush = () => {
    if (waiting.length > 0) socket.send(waiting.join(''))
    waiting = []
  }
  const write = (message: Message) => {
    if (socket.bufferedAmount > MOST_WAITING) socket.terminate()
    // What comes in one moment leaves together.
    if (waiting.length === 0) setTimeout(flush, 10)
    waiting.push(JSON.stringify(message) + END)
  }
  const ask = (target: string, message: object) =>
    new Promise<unknown>((resolve) => {
      const invocationId = `asked ${++questions}`
      const timer = setTimeout(() => asked.get(invocationId)?.(undefined), LONGEST_ANSWER)
      asked.set(invocationId, (answer) => {
        clearTimeout(timer)
        asked.delete(invocationId)
        resolve(answer)
      })
      write({ type: KINDS.invocation, invocationId, target, arguments: [message] })
    })
  const connection = {
    ask,
    tell: (target: string, message: object) => write({ type: KINDS.invocation, target, arguments: [message] }),
    end: () => {
      write({ type: KINDS.close })
      flush()
      socket.close()
    },
  }
  const handlers = handlersOf(connection)

  const answer = async ({ target = '', arguments: args = [], invocationId, streamIds = [] }: Message) => {
    const reply = (more: object) =>
      invocationId !== undefined && write({ type: KINDS.completion, invocationId, ...more })
    try {
      if (streamIds.length > 0) {
        if (incoming.size + streamIds.length > MOST_STREAMS) throw new RefusedCall('TooMany')
        // The same stream comes as both arguments.
        const stream = handlers.receive(target)
        for (const id of streamIds) incoming.set(id, stream)
        reply({})
      } else reply({ result: (await handlers.call(target, args)) ?? null })
    } catch (failure) {
      if (!(failure instanceof RefusedCall)) console.error(failure)
      reply({ error: failure instanceof RefusedCall ? failure.failure : 'Invalid' })
    }
  }

  const openStream = async ({ target = '', arguments: args = [], invocationId = '' }: Message) => {
    let isWanted = true
    const refuse = (error: string) => write({ type: KINDS.completion, invocationId, error })
    if (outgoing.size >= MOST_STREAMS) return refuse('TooMany')
    outgoing.set(invocationId, () => (isWanted = false))
    const push = (item: string) => {
      if (socket.bufferedAmount < FULL) write({ type: KINDS.streamItem, invocationId, item })
    }
    try {
      const end = await handlers.send(target, args, push)
      if (isWanted) outgoing.set(invocationId, end)
      else end()
    } catch (failure) {
      outgoing.delete(invocationId)
      refuse(failure instanceof RefusedCall ? failure.failure : 'Invalid')
    }
  }

  const take = (message: Message) => {
    const { type, invocationId = '', item } = message
    if (type === KINDS.invocation) void answer(message)
    else if (type === KINDS.streamInvocation) void openStream(message)
    else if (type === KINDS.streamItem) {
      const stream = incoming.get(invocationId)
      // Both arguments bring each item: one of them is enough.
      if (stream && [...incoming].find(([, other]) => other === stream)?.[0] === invocationId) stream.item(item)
    } else if (type === KINDS.completion && asked.has(invocationId)) {
      asked.get(invocationId)?.(message.result)
    } else if (type === KINDS.completion) {
      incoming.get(invocationId)?.end()
      incoming.delete(invocationId)
    } else if (type === KINDS.cancel) {
      outgoing.get(invocationId)?.()
      outgoing.delete(invocationId)
    } else if (type === KINDS.close) socket.close()
  }

  socket.on('message', (data: RawData) => {
    heard = Date.now()
    if (heard - messages.since > 1000) messages = { count: 0, since: heard }
    const texts = String(data).split(END).filter(Boolean)
    messages.count += texts.length
    // A burst at the start opens everything; what goes on like that is no person.
    if (messages.count > MESSAGES_A_SECOND * 10) return socket.terminate()
    try {
      for (const text of texts) {
        const message = JSON.parse(text) as Message & { protocol?: string }
        if (!isMessage(message)) return socket.terminate()
        if (isOpen) take(message)
        else {
          isOpen = true
          socket.send((message.protocol === 'json' ? '{}' : '{"error":"Only JSON is spoken here."}') + END)
        }
      }
    } catch {
      socket.terminate()
    }
  })
  const pinging = setInterval(() => {
    if (Date.now() - heard > SILENCE) socket.terminate()
    else if (isOpen) write({ type: KINDS.ping })
  }, PING_EVERY)
  socket.on('error', () => socket.terminate())
  socket.on('close', () => {
    clearInterval(pinging)
    for (const stream of new Set(incoming.values())) stream.end()
    for (const end of outgoing.values()) end()
    for (const settle of [...asked.values()]) settle(undefined)
    handlers.close()
  })
  return connection
}

export interface HubConnection {
  /** Calls a method of the client. */
  tell(target: string, message: object): void
  /** Calls one for its answer; nothing when none comes. */
  ask(target: string, message: object): Promise<unknown>
  end(): void
}
