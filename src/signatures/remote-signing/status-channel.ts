import type { HubConnection } from '@microsoft/signalr'
import { loadPart } from '@/core/async/load-part'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { clientGroupNotificationsPath } from '@/services/endpoints'
import { getAuthToken } from '@/services/http-client'
import type { PdfApiAnnotation } from '@/sync/server-annotations/pdf-annotations'

/** What two devices tell each other until one has the signature that was drawn on the other */
type SigningStatus =
  | { readonly status: 'ready' }
  | { readonly status: 'ok' }
  | { readonly status: 'submit'; readonly annotation: PdfApiAnnotation }

/** Nobody waits for a signature there, or not any more. */
export const isClosedGroup = (failure: unknown): boolean =>
  failure instanceof Error && failure.message.includes('NotFound')

type Listener = (message: SigningStatus & { readonly groupId: string }) => unknown

/** Whoever signs needs no account. */
const accessTokenFactory = async () => (isSignedIn(getState()) && (await getAuthToken())) || ''

/** One device's side of the channel. It connects when something is sent, and again after the device has slept. */
export class SigningChannel {
  readonly #listener: Listener
  #connection: Promise<HubConnection> | undefined
  #isClosed = false

  constructor(listener: Listener) {
    this.#listener = listener
  }

  async #connect(): Promise<HubConnection> {
    const { HubConnectionBuilder, LogLevel } = await loadPart(() => import('@microsoft/signalr'))
    const connection = new HubConnectionBuilder()
      .withUrl(clientGroupNotificationsPath({}), { accessTokenFactory, withCredentials: false })
      .configureLogging(LogLevel.None)
      .build()
    connection.on('ReceiveStatus', async (message) => (await this.#listener(message)) !== false)
    connection.onclose(() => {
      this.#connection = undefined
    })
    await connection.start()
    if (this.#isClosed) await connection.stop()
    return connection
  }

  async #call<T>(method: string, ...args: unknown[]): Promise<T> {
    this.#connection ??= this.#connect()
    this.#connection.catch(() => {
      this.#connection = undefined
    })
    return (await this.#connection).invoke<T>(method, ...args)
  }

  /** Opens the group in which the other device finds this one. It ends with this side's connection. */
  createGroup = async (): Promise<string> => (await this.#call<{ groupId: string }>('CreateGroup')).groupId

  /** Fails unless the other side has taken it. */
  post = (groupId: string, status: SigningStatus): Promise<void> => this.#call('Post', groupId, status)

  close(): void {
    this.#isClosed = true
    void this.#connection?.then(
      (connection) => connection.stop(),
      () => undefined,
    )
  }
}
