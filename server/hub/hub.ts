import type { WebSocket } from 'ws'
import { uniqueValues } from '@/core/values/lists'
import { requireAccess } from '../access/access'
import type { Database } from '../database/database'
import { confirmSync } from '../drives/sync-requests'
import { forAccounts, type Routes } from '../http/call'
import { ApiFailure } from '../http/failures'
import type { Settings } from '../settings'
import { createDoor } from './door'
import { createDelivery, type Receiver } from './event-delivery'
import { type LiveNotice, openNotices } from './notices'
import { OtherProcesses, type Viewer } from './other-processes'
import { type HubConnection, openConnection, RefusedCall } from './protocol'
import type { Ticket } from './tickets'

const HUB = '/api/v1/notification-hub'
const MOST_CONNECTIONS = 50
/** So often, other processes hear that this one is alive. */
const TELL_EVERY = 5_000

type StreamKind = 'cursor' | 'viewport'

interface Client extends Viewer, Receiver {
  readonly sessionId: string
  readonly connection: HubConnection
  readonly documents: Set<string>
  /** Those who follow this one, and whom it follows, hear a document together. */
  readonly streams: Set<{
    readonly kind: StreamKind
    readonly documentId: string
    readonly from?: string
    push(item: string): void
  }>
}

const isText = (value: unknown): value is string => typeof value === 'string'

/** Who has which document open, on all processes, and what they show each other */
export function createHub(db: Database, settings: Settings, databaseUrl: string) {
  const clients = new Map<string, Client>()
  const listeners = new Map<string, Set<Client>>()
  const elsewhere = new OtherProcesses()

  const listenersOf = (documentId: string): Iterable<Client> => listeners.get(documentId) ?? []
  const tellListeners = (documentId: string, target: string, message: object, except?: string) => {
    for (const client of listenersOf(documentId)) if (client.connectionId !== except) client.tell(target, message)
  }

  const delivery = createDelivery(db, {
    listeners: listenersOf,
    accounts: (userIds) => [...clients.values()].filter(({ userId }) => userIds.includes(userId)),
    connectedUsers: () => uniqueValues([...clients.values()].map(({ userId }) => userId)),
    async accessChanged(documentId) {
      for (const client of [...listenersOf(documentId)])
        if (!(await mayRead(client, documentId))) leave(client, documentId)
    },
  })
  const notices = openNotices(databaseUrl, db, { event: delivery.notice, live: takeNotice, again: delivery.catchUp })

  async function mayRead({ userId }: Viewer, documentId: string): Promise<boolean> {
    try {
      await requireAccess(db, documentId, userId, 'Reader')
      return true
    } catch (failure) {
      if (failure instanceof ApiFailure) return false
      throw failure
    }
  }

  const connected = ({ userId, connectionId }: Viewer, isThere: boolean) => ({
    connected: isThere,
    userId,
    connectionId,
  })

  function leave(client: Client, documentId: string): void {
    if (!client.documents.delete(documentId)) return
    const others = listeners.get(documentId)
    others?.delete(client)
    if (others?.size === 0) listeners.delete(documentId)
    for (const stream of client.streams) if (stream.documentId === documentId) client.streams.delete(stream)
    const { userId, connectionId } = client
    tellListeners(documentId, 'ReceiveConnect', connected(client, false))
    notices.tell({ kind: 'left', documentId, userId, connectionId })
  }

  async function join(client: Client, documentId: string): Promise<void> {
    if (!(await mayRead(client, documentId))) throw new RefusedCall('Forbidden')
    if (client.documents.has(documentId) || !clients.has(client.connectionId)) return
    await delivery.follow(documentId)
    const { userId, connectionId } = client
    for (const other of [...listenersOf(documentId), ...elsewhere.viewersOf(documentId)])
      client.tell('ReceiveConnect', connected(other, true))
    tellListeners(documentId, 'ReceiveConnect', connected(client, true))
    client.documents.add(documentId)
    const all = listeners.get(documentId) ?? new Set()
    listeners.set(documentId, all.add(client))
    notices.tell({ kind: 'joined', documentId, userId, connectionId })
  }

  function pass(kind: StreamKind, documentId: string, sender: Viewer, text: string): void {
    const item = `${sender.userId}|${sender.connectionId}|${text}`
    for (const client of listenersOf(documentId)) {
      if (client.connectionId === sender.connectionId) continue
      for (const stream of client.streams)
        if (
          stream.kind === kind &&
          stream.documentId === documentId &&
          (!stream.from || stream.from === sender.connectionId)
        )
          stream.push(item)
    }
  }

  function takeNotice(notice: LiveNotice, from: string): void {
    const { kind, documentId, userId, connectionId } = notice as Record<string, string>
    if (kind === 'signedOut') {
      for (const client of clients.values())
        if (client.sessionId === notice.sessionId || client.userId === notice.userId) client.connection.end()
      return
    }
    if (elsewhere.hear(from)) {
      // A new process hears who is here.
      for (const client of clients.values())
        for (const id of client.documents)
          notices.tell({ kind: 'joined', documentId: id, userId: client.userId, connectionId: client.connectionId })
    }
    if (!documentId || !userId || !connectionId) return
    const viewer = { documentId, userId, connectionId }
    if (kind === 'joined') {
      if (elsewhere.join(from, viewer)) tellListeners(documentId, 'ReceiveConnect', connected(viewer, true))
    } else if (kind === 'left') {
      elsewhere.leave(from, viewer)
      tellListeners(documentId, 'ReceiveConnect', connected(viewer, false))
    } else if (kind === 'present') {
      const told = { userId, connectionId, isPresenting: Boolean(notice.isPresenting), bookIds: [] }
      tellListeners(documentId, 'ReceivePresent', told)
    } else if (kind === 'follow') {
      const told = { userId, connectionId, isFollowing: Boolean(notice.isFollowing) }
      clients.get(String(notice.to))?.tell('ReceiveFollow', told)
    } else if (kind === 'cursor' || kind === 'viewport') pass(kind, documentId, viewer, String(notice.text))
  }

  const watch = setInterval(() => {
    notices.tell({ kind: 'alive' })
    for (const viewer of elsewhere.takeLost())
      tellListeners(viewer.documentId, 'ReceiveConnect', connected(viewer, false))
  }, TELL_EVERY)

  async function call(client: Client, target: string, [first, second]: readonly unknown[]): Promise<void> {
    const { userId, connectionId } = client
    if (!isText(first)) throw new RefusedCall('Invalid')
    if (target === 'DocumentListenStart') return join(client, first)
    if (target === 'DocumentListenStop') return leave(client, first)
    if (target === 'SendFollow') {
      const followed = clients.get(first)
      const common = [...client.documents].find(
        (id) => followed?.documents.has(id) || elsewhere.viewersOf(id).some((viewer) => viewer.connectionId === first),
      )
      if (!common) throw new RefusedCall('NotFound')
      const isFollowing = Boolean(second)
      if (followed) followed.tell('ReceiveFollow', { userId, connectionId, isFollowing })
      else notices.tell({ kind: 'follow', documentId: common, userId, connectionId, isFollowing, to: first })
      return
    }
    // Whoever has a document in a drive needn't have it open.
    if (target === 'ConfirmExternalSync' && isText(second)) {
      const access = await requireAccess(db, first, userId, 'Owner').catch(() => null)
      if (!access) throw new RefusedCall('Forbidden')
      return confirmSync(db, access, second)
    }
    if (!client.documents.has(first)) throw new RefusedCall('Forbidden')
    if (target === 'SendPresent') {
      const isPresenting = Boolean(second)
      tellListeners(first, 'ReceivePresent', { userId, connectionId, isPresenting, bookIds: [] }, connectionId)
      notices.tell({ kind: 'present', documentId: first, userId, connectionId, isPresenting })
    } else throw new RefusedCall('NotFound')
  }

  const STREAMS: Readonly<Record<string, StreamKind>> = { SendLiveCursor: 'cursor', SendLiveViewport: 'viewport' }
  const VIEWS: Readonly<Record<string, StreamKind>> = { ReceiveLiveCursor: 'cursor', ReceiveLiveViewport: 'viewport' }

  function welcome(socket: WebSocket, { userId, sessionId, connectionId }: Ticket): void {
    let client: Client
    openConnection(socket, (connection) => {
      const [documents, streams]: [Client['documents'], Client['streams']] = [new Set(), new Set()]
      client = { userId, sessionId, connectionId, connection, documents, streams, tell: connection.tell }
      clients.set(connectionId, client)
      return {
        call: (target, args) => call(client, target, args),
        receive(target) {
          const kind = STREAMS[target]
          if (!kind) throw new RefusedCall('NotFound')
          let documentId: string | undefined
          return {
            item(item) {
              if (!isText(item)) return
              if (documentId === undefined) documentId = item
              // Whoever doesn't hear a document has nothing to say in it.
              else if (client.documents.has(documentId)) {
                pass(kind, documentId, client, item)
                notices.tell({ kind, documentId, userId, connectionId, text: item })
              }
            },
            end: () => undefined,
          }
        },
        async send(target, [documentId, from], push) {
          const kind = VIEWS[target]
          if (!kind || !isText(documentId)) throw new RefusedCall('NotFound')
          if (!(await mayRead(client, documentId))) throw new RefusedCall('Forbidden')
          const stream = { kind, documentId, push, ...(isText(from) && { from }) }
          streams.add(stream)
          return () => streams.delete(stream)
        },
        close() {
          for (const documentId of [...documents]) leave(client, documentId)
          clients.delete(connectionId)
        },
      }
    })
  }

  const door = createDoor(settings, HUB, welcome)

  const routes: Routes = {
    ...door.routes,
    [`POST ${HUB}/negotiate`]: forAccounts(async ({ caller }) => {
      if ([...clients.values()].filter(({ userId }) => userId === caller.id).length >= MOST_CONNECTIONS)
        throw new ApiFailure(429)
      return door.invite(caller)
    }),
  }

  return {
    routes,
    door,
    async stop(): Promise<void> {
      clearInterval(watch)
      for (const { connection } of clients.values()) connection.end()
      door.close()
      await notices.stop()
    },
  }
}
