import type { HubConnection } from '@microsoft/signalr'
import { retry } from '@/core/async/calls'
import { loadPart } from '@/core/async/load-part'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { clientGroupNotificationsPath } from '@/services/endpoints'
import { getAuthToken } from '@/services/http-client'
import type { PdfApiAnnotation } from '@/sync/server-annotations/pdf-annotations'

/** What two devices tell each other until one has the signature that was drawn on the other */
type SigningStatus =
  | { readonly status: 'ready' }
  | { readonly status: 'ok' }
  | { readonly status: 'submit'; readonly annotation: PdfApiAnnotation }

const isRefused = (failure: unknown, reasons: RegExp): boolean =>
  failure instanceof Error && reasons.test(failure.message)

/** Nobody waits for a signature there, or not any more. */
export const isClosedGroup = (failure: unknown): boolean => isRefused(failure, /NotFound/)

/** So long, the line may come back: phones sleep, and computers change their network. */
const AGAIN = { attempts: Number.POSITIVE_INFINITY, timeout: 500, backoffMultiplier: 2, maxTimeout: 10_000 }

type Message = SigningStatus & { readonly groupId: string }
type Listener = (message: Message) => unknown

/** Whoever signs needs no account. */
const accessTokenFactory = async () => (isSignedIn(getState()) && (await getAuthToken())) || ''

/** One device's side of the channel. It connects when something is sent, and again after the device has slept. */
export class SigningChannel {
  readonly #listener: Listener
  #connection: Promise<HubConnection> | undefined
  #groupId: string | undefined
  #isClosed = false
  /** The signature that came last, which may come again when a line broke before its answer */
  #taken: { readonly message: Message; readonly isTaken: Promise<boolean> } | undefined

  constructor(listener: Listener) {
    this.#listener = listener
  }

  async #connect(): Promise<HubConnection> {
    const { HubConnectionBuilder, LogLevel } = await loadPart(() => import('@microsoft/signalr'))
    const connection = new HubConnectionBuilder()
      .withUrl(clientGroupNotificationsPath({}), { accessTokenFactory, withCredentials: false })
      .configureLogging(LogLevel.None)
      .build()
    connection.on('ReceiveStatus', (message: Message) => this.#take(message))
    connection.onclose(() => {
      this.#connection = undefined
      // The server keeps what is sent meanwhile.
      if (this.#groupId && !this.#isClosed) this.#again('CreateGroup', this.#groupId).catch(console.warn)
    })
    await connection.start()
    if (this.#isClosed) await connection.stop()
    return connection
  }

  #take(message: Message): Promise<boolean> {
    if (this.#taken && deepEqual(this.#taken.message, message)) return this.#taken.isTaken
    const isTaken = Promise.resolve(this.#listener(message)).then((answer) => answer !== false)
    if (message.status === 'submit') this.#taken = { message, isTaken }
    return isTaken
  }

  async #call<T>(method: string, ...args: unknown[]): Promise<T> {
    this.#connection ??= this.#connect()
    this.#connection.catch(() => {
      this.#connection = undefined
    })
    return (await this.#connection).invoke<T>(method, ...args)
  }

  /** For as long as the line is broken, but not when the server refuses. */
  #again = <T>(method: string, ...args: unknown[]): Promise<T> =>
    retry(() => this.#call<T>(method, ...args), {
      ...AGAIN,
      abortOn: (failure) => this.#isClosed || isRefused(failure, /NotFound|Forbidden|Invalid|TooMany/),
    })

  /** Opens the group in which the other device finds this one, until this side closes. */
  async createGroup(): Promise<string> {
    const { groupId } = await this.#call<{ groupId: string }>('CreateGroup')
    this.#groupId = groupId
    return groupId
  }

  /** Done once the other side has taken it, whichever line breaks meanwhile. */
  post = (groupId: string, status: SigningStatus): Promise<void> => this.#again('Post', groupId, status)

  close(): void {
    this.#isClosed = true
    void this.#connection?.then(
      (connection) => connection.stop(),
      () => undefined,
    )
  }
}
