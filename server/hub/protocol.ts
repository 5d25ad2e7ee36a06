import type { RawData, WebSocket } from 'ws'
import { createLimit } from '../http/limits'
import { answerHandshake, createOutbox, KINDS, type Message, parseMessage, splitMessages } from './messages'
import type { Ticket } from './tickets'

/** What a client may be told of a call that failed */
type CallFailure = 'Forbidden' | 'NotFound' | 'Invalid' | 'TooMany'
export class RefusedCall extends Error {
  constructor(readonly failure: CallFailure) {
    super(failure)
  }
}

/** Takes the items of a client's stream. */
interface Receiver {
  item(item: unknown): void
  end(): void
}

/** The answers to what clients send: calls, streams to us, and streams to them */
export interface Handlers {
  call(target: string, args: readonly unknown[]): Promise<unknown>
  receive(target: string): Receiver
  /** Opens a stream to the client; returns what ends it. */
  send(target: string, args: readonly unknown[], push: (item: string) => void): Promise<() => void>
  /** The line broke: the client may be back in a moment. */
  close(isBroken: boolean): void
}

export interface HubConnection {
  /** Calls a method of the client. */
  tell(target: string, message: object): void
  /** Passes on what is written already. */
  pass(bytes: Buffer): void
  /** Calls one for its answer: null if it has nothing to say, and nothing when the line breaks. */
  ask(target: string, message: object): Promise<unknown>
  end(): void
}

/** Of a line that nobody has closed */
const BROKEN = 1006
const PING_EVERY = 12_000
const SILENCE = 24_100
const LONGEST_ANSWER = 15_000
/** Whoever opens documents sends a burst, but no person sends more than this, in all windows. */
const messagesOfOne = createLimit(600, 1)
/** An open document has six. */
const MOST_STREAMS = 200
/** A slow connection gets the latest pointers only. */
const FULL = 2 ** 18

/** What the client is asked, until it has answered */
function createQuestions(write: (message: Message) => void) {
  const asked = new Map<string, (answer: unknown) => void>()
  let count = 0
  return {
    has: (id: string) => asked.has(id),
    answer: (id: string, answer: unknown) => asked.get(id)?.(answer),
    ask: (target: string, message: object) =>
      new Promise<unknown>((resolve) => {
        const invocationId = `asked ${++count}`
        const timer = setTimeout(() => asked.get(invocationId)?.(undefined), LONGEST_ANSWER)
        asked.set(invocationId, (answer) => {
          clearTimeout(timer)
          asked.delete(invocationId)
          resolve(answer)
        })
        write({ type: KINDS.invocation, invocationId, target, arguments: [message] })
      }),
    end() {
      for (const settle of [...asked.values()]) settle(undefined)
    },
  }
}

/** What the client streams to us. One stream comes under several ids, as the arguments of one call. */
function createIncomingStreams() {
  const receivers = new Map<string, Receiver>()
  return {
    open(ids: readonly string[], receive: () => Receiver) {
      if (receivers.size + ids.length > MOST_STREAMS) throw new RefusedCall('TooMany')
      const receiver = receive()
      for (const id of ids) receivers.set(id, receiver)
    },
    take(id: string, item: unknown) {
      const receiver = receivers.get(id)
      // Each argument brings every item: one of them is enough.
      if (receiver && [...receivers].find(([, other]) => other === receiver)?.[0] === id) receiver.item(item)
    },
    end(id: string) {
      receivers.get(id)?.end()
      receivers.delete(id)
    },
    endAll() {
      for (const receiver of new Set(receivers.values())) receiver.end()
    },
  }
}

/** What we stream to the client */
function createOutgoingStreams() {
  const ends = new Map<string, () => void>()
  return {
    async open(id: string, start: () => Promise<() => void>) {
      if (ends.size >= MOST_STREAMS) throw new RefusedCall('TooMany')
      // The client may end it before it has begun.
      let isWanted = true
      ends.set(id, () => (isWanted = false))
      try {
        const end = await start()
        if (isWanted) ends.set(id, end)
        else end()
      } catch (failure) {
        ends.delete(id)
        throw failure
      }
    },
    end(id: string) {
      ends.get(id)?.()
      ends.delete(id)
    },
    endAll() {
      for (const end of ends.values()) end()
    },
  }
}

function reasonOf(failure: unknown): CallFailure {
  if (failure instanceof RefusedCall) return failure.failure
  console.error(failure)
  return 'Invalid'
}

/** One client, from its handshake on */
export function openConnection(
  socket: WebSocket,
  { userId, connectionId }: Ticket,
  handlersOf: (connection: HubConnection) => Handlers,
): HubConnection {
  const { write, pass, flush } = createOutbox(socket)
  const [questions, incoming, outgoing] = [createQuestions(write), createIncomingStreams(), createOutgoingStreams()]
  const connection: HubConnection = {
    ask: questions.ask,
    pass,
    tell: (target, message) => write({ type: KINDS.invocation, target, arguments: [message] }),
    end() {
      write({ type: KINDS.close })
      flush()
      socket.close()
    },
  }
  const handlers = handlersOf(connection)

  async function answer({ target = '', arguments: args = [], invocationId, streamIds = [] }: Message) {
    const reply = (more: Message) =>
      invocationId !== undefined && write({ type: KINDS.completion, invocationId, ...more })
    try {
      if (streamIds.length > 0) {
        incoming.open(streamIds, () => handlers.receive(target))
        reply({})
      } else reply({ result: (await handlers.call(target, args)) ?? null })
    } catch (failure) {
      reply({ error: reasonOf(failure) })
    }
  }

  async function openStream({ target = '', arguments: args = [], invocationId = '' }: Message) {
    const push = (item: string) => {
      if (socket.bufferedAmount < FULL) write({ type: KINDS.streamItem, invocationId, item })
    }
    try {
      await outgoing.open(invocationId, () => handlers.send(target, args, push))
    } catch (failure) {
      write({ type: KINDS.completion, invocationId, error: reasonOf(failure) })
    }
  }

  function take(message: Message): void {
    const { type, invocationId = '', item, result } = message
    if (type === KINDS.invocation) void answer(message)
    else if (type === KINDS.streamInvocation) void openStream(message)
    else if (type === KINDS.streamItem) incoming.take(invocationId, item)
    else if (type === KINDS.completion && questions.has(invocationId)) questions.answer(invocationId, result ?? null)
    else if (type === KINDS.completion) incoming.end(invocationId)
    else if (type === KINDS.cancel) outgoing.end(invocationId)
    else if (type === KINDS.close) socket.close()
  }

  let isOpen = false
  let heard = Date.now()
  socket.on('message', (data: RawData) => {
    heard = Date.now()
    const texts = splitMessages(data)
    try {
      messagesOfOne.take(userId || connectionId, texts.length)
      for (const text of texts) {
        const message = parseMessage(text)
        if (!message) return socket.terminate()
        if (isOpen) take(message)
        else answerHandshake(socket, message)
        isOpen = true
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
  socket.on('close', (code) => {
    clearInterval(pinging)
    incoming.endAll()
    outgoing.endAll()
    questions.end()
    handlers.close(code === BROKEN)
  })
  return connection
}
