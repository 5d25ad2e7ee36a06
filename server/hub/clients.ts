import { uniqueValues } from '@/core/values/lists'
import type { Receiver } from './event-delivery'
import type { Viewer } from './other-processes'
import type { HubConnection } from './protocol'

export type StreamKind = 'cursor' | 'viewport'

interface Stream {
  readonly kind: StreamKind
  readonly documentId: string
  /** Of one connection alone: whom the client follows */
  readonly from?: string
  push(item: string): void
}

export interface Client extends Viewer, Receiver {
  readonly sessionId: string
  readonly connection: HubConnection
  tell(target: string, message: object): void
  readonly documents: Set<string>
  readonly streams: Set<Stream>
}

/** Who is connected to this process, and which documents they hear */
export class Clients {
  readonly #all = new Map<string, Client>()
  readonly #listeners = new Map<string, Set<Client>>()

  all = (): Iterable<Client> => this.#all.values()
  get = (connectionId: string): Client | undefined => this.#all.get(connectionId)
  ofAccounts = (userIds: readonly string[]): Client[] =>
    [...this.all()].filter(({ userId }) => userIds.includes(userId))
  connectedUsers = (): string[] => uniqueValues([...this.all()].map(({ userId }) => userId))
  listenersOf = (documentId: string): Iterable<Client> => this.#listeners.get(documentId) ?? []

  add(client: Client): void {
    this.#all.set(client.connectionId, client)
  }

  remove({ connectionId }: Client): void {
    this.#all.delete(connectionId)
  }

  startListening(client: Client, documentId: string): void {
    client.documents.add(documentId)
    const listeners = this.#listeners.get(documentId) ?? new Set()
    this.#listeners.set(documentId, listeners.add(client))
  }

  stopListening(client: Client, documentId: string): void {
    client.documents.delete(documentId)
    const others = this.#listeners.get(documentId)
    others?.delete(client)
    if (others?.size === 0) this.#listeners.delete(documentId)
    for (const stream of client.streams) if (stream.documentId === documentId) client.streams.delete(stream)
  }

  tellListeners(documentId: string, target: string, message: object, except?: string): void {
    for (const client of this.listenersOf(documentId)) if (client.connectionId !== except) client.tell(target, message)
  }

  /** Shows the others where somebody points, or what they see. */
  stream(kind: StreamKind, documentId: string, { userId, connectionId }: Viewer, text: string): void {
    const item = `${userId}|${connectionId}|${text}`
    const isWanted = (stream: Stream) =>
      stream.kind === kind && stream.documentId === documentId && (!stream.from || stream.from === connectionId)
    for (const client of this.listenersOf(documentId)) {
      if (client.connectionId === connectionId) continue
      for (const stream of client.streams) if (isWanted(stream)) stream.push(item)
    }
  }
}
