import { serialQueue } from '@/core/async/calls'
import { requireAccess } from '../access/access'
import { confirmSync } from '../drives/sync-requests'
import type { Client, StreamKind } from './clients'
import { type Hub, join, leave, mayRead } from './presence'
import { type Handlers, RefusedCall } from './protocol'

const isText = (value: unknown): value is string => typeof value === 'string'

function follow({ clients, elsewhere, notices }: Hub, client: Client, to: string, isFollowing: boolean): void {
  const { userId, connectionId } = client
  const followed = clients.get(to)
  // Only those who hear a document together follow each other.
  const documentId = [...client.documents].find(
    (id) => followed?.documents.has(id) || elsewhere.viewersOf(id).some((viewer) => viewer.connectionId === to),
  )
  if (!documentId) throw new RefusedCall('NotFound')
  if (followed) followed.tell('ReceiveFollow', { userId, connectionId, isFollowing })
  else notices.tell({ kind: 'follow', documentId, userId, connectionId, isFollowing, to })
}

/** Whoever has a document in a drive needn't have it open. */
async function confirmExport({ db }: Hub, { userId }: Client, documentId: string, confirmation: string): Promise<void> {
  const access = await requireAccess(db, documentId, userId, 'Owner').catch(() => null)
  if (!access) throw new RefusedCall('Forbidden')
  return confirmSync(db, access, confirmation)
}

function present({ clients, notices }: Hub, client: Client, documentId: string, isPresenting: boolean): void {
  const { userId, connectionId } = client
  const told = { userId, connectionId, isPresenting, bookIds: [] }
  clients.tellListeners(documentId, 'ReceivePresent', told, connectionId)
  notices.tell({ kind: 'present', documentId, userId, connectionId, isPresenting })
}

async function call(hub: Hub, client: Client, target: string, [first, second]: readonly unknown[]): Promise<void> {
  if (!isText(first)) throw new RefusedCall('Invalid')
  if (target === 'DocumentListenStart') return join(hub, client, first)
  if (target === 'DocumentListenStop') return leave(hub, client, first)
  if (target === 'SendFollow') return follow(hub, client, first, Boolean(second))
  if (target === 'ConfirmExternalSync' && isText(second)) return confirmExport(hub, client, first, second)
  if (!client.documents.has(first)) throw new RefusedCall('Forbidden')
  if (target === 'SendPresent') return present(hub, client, first, Boolean(second))
  throw new RefusedCall('NotFound')
}

const STREAMS: Readonly<Record<string, StreamKind>> = { SendLiveCursor: 'cursor', SendLiveViewport: 'viewport' }
const VIEWS: Readonly<Record<string, StreamKind>> = { ReceiveLiveCursor: 'cursor', ReceiveLiveViewport: 'viewport' }

/** What a client may ask of the hub */
export function handlersFor(hub: Hub, client: Client): Handlers {
  const { clients, notices } = hub
  const { userId, connectionId, documents, streams } = client
  return {
    // In turn: whoever closes a document while it is still being opened for them has left it afterwards.
    call: serialQueue()((target, args) => call(hub, client, target, args)),
    receive(target) {
      const kind = STREAMS[target]
      if (!kind) throw new RefusedCall('NotFound')
      let documentId: string | undefined
      return {
        item(item) {
          if (!isText(item)) return
          if (documentId === undefined) documentId = item
          // Whoever doesn't hear a document has nothing to say in it.
          else if (documents.has(documentId)) {
            clients.stream(kind, documentId, client, item)
            notices.tell({ kind, documentId, userId, connectionId, text: item })
          }
        },
        end: () => undefined,
      }
    },
    async send(target, [documentId, from], push) {
      const kind = VIEWS[target]
      if (!kind || !isText(documentId)) throw new RefusedCall('NotFound')
      if (!(await mayRead(hub, client, documentId))) throw new RefusedCall('Forbidden')
      const stream = { kind, documentId, push, ...(isText(from) && { from }) }
      streams.add(stream)
      return () => streams.delete(stream)
    },
    close(isBroken) {
      for (const documentId of [...documents]) leave(hub, client, documentId, isBroken)
      clients.remove(client)
    },
  }
}
