import type { HubConnection } from '@microsoft/signalr'
import { loadPart } from '@/core/async/load-part'
import { UnauthorizedError } from '@/core/errors'
import { notificationsPath } from '@/services/endpoints'
import { getAuthToken } from '@/services/http-client'
import { greetServer } from '@/services/server-starts'

// One connection for the window, open as long as somebody here wants to hear something.

const PING_MS = 12_000
const SILENCE_MS = 24_100
const FIRST_WAIT_MS = 1000
const LONGEST_WAIT_MS = 30_000
/** Whoever leaves one document mostly opens another. */
const LINGER_MS = 3000

type Starter = (connection: HubConnection) => void
type Handler = (message: never) => void

const MESSAGES = [
  'ReceiveConnect',
  'ReceivePresent',
  'ReceiveFollow',
  'ReceiveDocument',
  'ReceivePageData',
  'ReceiveLayerData',
  'ReceiveSelf',
] as const
type HubMessage = (typeof MESSAGES)[number]

const starters = new Set<Starter>()
const handlers = new Map<HubMessage, Set<Handler>>(MESSAGES.map((name) => [name, new Set()]))

let connection: HubConnection | undefined
let isRunning = false
let wake: (() => void) | undefined

const isWanted = () => starters.size > 0 || [...handlers.values()].some(({ size }) => size > 0)

/** Ends early when the browser is back on its network. */
const waitBeforeRetry = (ms: number) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(() => wake?.(), ms * (1 + Math.random() / 2))
    wake = () => {
      clearTimeout(timer)
      window.removeEventListener('online', goOn)
      wake = undefined
      resolve()
    }
    const goOn = () => wake?.()
    window.addEventListener('online', goOn)
  })

async function connect(): Promise<HubConnection> {
  const { HubConnectionBuilder, LogLevel } = await loadPart(() => import('@microsoft/signalr'))
  const next = new HubConnectionBuilder()
    .withUrl(notificationsPath({}), {
      accessTokenFactory: async () => (await getAuthToken()) ?? '',
      // A server elsewhere lets no cookies in.
      withCredentials: false,
    })
    .withServerTimeout(SILENCE_MS)
    .withKeepAliveInterval(PING_MS)
    .configureLogging(LogLevel.None)
    .build()
  for (const name of MESSAGES)
    next.on(name, (message) => {
      for (const handler of [...(handlers.get(name) ?? [])]) {
        try {
          handler(message as never)
        } catch (failure) {
          console.error(`Handling ${name} failed`, failure)
        }
      }
    })
  // What others do now would hide that something from before is lost.
  await greetServer()
  await next.start()
  return next
}

async function stayConnected(): Promise<void> {
  if (isRunning) return
  isRunning = true
  for (let wait = FIRST_WAIT_MS; isWanted(); ) {
    try {
      if (!(await getAuthToken())) break
      const next = await connect()
      const ended = new Promise<void>((resolve) => next.onclose(() => resolve()))
      connection = next
      wait = FIRST_WAIT_MS
      for (const start of [...starters]) start(next)
      await ended
    } catch (failure) {
      // Whoever signs in calls `reconnectLiveHub`.
      if (UnauthorizedError.is(failure)) break
      // The server is away, or restarts: everything goes on without it.
    }
    connection = undefined
    if (!isWanted()) break
    await waitBeforeRetry(wait)
    wait = Math.min(wait * 2, LONGEST_WAIT_MS)
  }
  isRunning = false
}

function want<T>(wishes: Set<T>, wish: T): () => void {
  wishes.add(wish)
  void stayConnected()
  return () => {
    wishes.delete(wish)
    setTimeout(() => !isWanted() && void connection?.stop(), LINGER_MS)
  }
}

/** Another person has signed in, or nobody is: what was heard in the old name ends. */
export function reconnectLiveHub(): void {
  void connection?.stop()
  wake?.()
  void stayConnected()
}

/** Called with each connection as it starts, and at once if there is one. */
export function onHubConnectionStart(start: Starter): () => void {
  const stop = want(starters, start)
  if (connection) start(connection)
  return stop
}

/** Runs at once, and whenever a lost connection is back: nobody repeats what others did meanwhile. */
export function catchUpWhenConnected(catchUp: () => void): () => void {
  let isLater = false
  const stop = onHubConnectionStart(() => isLater && catchUp())
  isLater = true
  window.addEventListener('online', catchUp)
  catchUp()
  return () => {
    stop()
    window.removeEventListener('online', catchUp)
  }
}

export const hubSubscriber =
  <Message>(name: HubMessage) =>
  (handler: (message: Message) => void): (() => void) =>
    want(handlers.get(name) as Set<(message: Message) => void>, handler)

/** Says something once, if anybody can hear it. */
function send(method: string, ...args: readonly unknown[]): void {
  connection?.invoke(method, ...args).catch((failure: Error) => console.debug(`${method} failed:`, failure.message))
}

// ---- streams ----

export interface Upstream {
  next(item: string): void
  complete(): void
}

/** A stream to the others, opened anew with each connection; its first item says what it is about. */
function openHubUpstream(method: string, about: string): Upstream {
  let current: HubConnection | undefined
  let subject: import('@microsoft/signalr').Subject<string> | undefined
  let isClosed = false
  // Whatever is said after the end of a connection fails, with nobody to hear of it.
  const isOpen = () => current?.state === 'Connected'
  const stop = onHubConnectionStart(async (started) => {
    const { Subject } = await import('@microsoft/signalr')
    if (isClosed || started !== connection) return
    current = started
    subject = new Subject<string>()
    // The server hears it as both arguments.
    started.send(method, subject, subject).catch(() => undefined)
    subject.next(about)
  })
  return {
    // Without a connection, where somebody pointed is old before it arrives.
    next: (item) => isOpen() && subject?.next(item),
    complete() {
      if (isClosed) return
      isClosed = true
      stop()
      if (isOpen()) subject?.complete()
    },
  }
}

interface HubStreamItem<Data> {
  readonly userId: string
  readonly connectionId: string
  readonly data: Data
}

/** A stream from the others, opened anew with each connection. Whoever repeats the same says nothing new. */
function subscribeHubStream<Data>(
  method: string,
  handle: (item: HubStreamItem<Data>) => void,
  ...args: readonly string[]
): () => void {
  const lastOf = new Map<string, string>()
  let subscription: { dispose(): void } | undefined
  const stop = onHubConnectionStart((current) => {
    subscription?.dispose()
    lastOf.clear()
    subscription = current.stream<string>(method, ...args).subscribe({
      next(item) {
        const [, userId = '', connectionId = '', text = ''] = /^([^|]*)\|([^|]*)\|(.*)$/s.exec(item) ?? []
        const sender = `${userId}|${connectionId}`
        if (!text || lastOf.get(sender) === text) return
        lastOf.set(sender, text)
        try {
          handle({ userId, connectionId, data: JSON.parse(text) as Data })
        } catch (failure) {
          console.warn(`An item of ${method} is unreadable`, failure)
        }
      },
      complete: () => undefined,
      error: (failure: unknown) => console.debug('DATA ERROR:', method, failure),
    })
  })
  return () => {
    stop()
    subscription?.dispose()
  }
}

// ---- what is said, and heard ----

/**
 * Until it is stopped, this window hears what happens in a document, also after lost connections. Calls back each time
 * that the server has begun: before, it takes nothing that is said about the document.
 */
export function listenToDocument(documentId: string, userId: string, onStart: () => void): () => void {
  const stop = onHubConnectionStart((current) => {
    current
      .invoke('DocumentListenStart', documentId, userId)
      .then(onStart)
      .catch((failure: Error) => console.debug('Listening to a document failed:', failure.message))
  })
  return () => {
    stop()
    send('DocumentListenStop', documentId, userId)
  }
}

export const confirmExternalSync = (documentId: string, confirmationId: string): void =>
  send('ConfirmExternalSync', documentId, confirmationId)

export const sendPresent = (documentId: string, isPresenting: boolean): void =>
  send('SendPresent', documentId, isPresenting)
export const sendFollow = (connectionId: string, isFollowing: boolean): void =>
  send('SendFollow', connectionId, isFollowing)

export const openLiveCursorStream = (documentId: string) => openHubUpstream('SendLiveCursor', documentId)
export const openLiveViewportStream = (documentId: string) => openHubUpstream('SendLiveViewport', documentId)

export const subscribeLiveCursors = <Data>(handle: (item: HubStreamItem<Data>) => void, documentId: string) =>
  subscribeHubStream('ReceiveLiveCursor', handle, documentId)
export const subscribeLiveViewports = <Data>(
  handle: (item: HubStreamItem<Data>) => void,
  documentId: string,
  connectionId: string,
) => subscribeHubStream('ReceiveLiveViewport', handle, documentId, connectionId)

interface ConnectionPlace {
  readonly userId: string
  readonly connectionId: string
}
export const onHubConnect = hubSubscriber<
  ConnectionPlace & { readonly connected: boolean; readonly isBroken?: boolean }
>('ReceiveConnect')
export const onPresent = hubSubscriber<
  ConnectionPlace & { readonly isPresenting: boolean; readonly bookIds: readonly string[] }
>('ReceivePresent')
export const onFollow = hubSubscriber<ConnectionPlace & { readonly isFollowing: boolean }>('ReceiveFollow')
