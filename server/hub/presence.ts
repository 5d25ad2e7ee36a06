import { requireAccess } from '../access/access'
import type { Database } from '../database/database'
import { ApiFailure } from '../http/failures'
import type { Client, Clients } from './clients'
import type { createDelivery } from './event-delivery'
import type { LiveNotice, openNotices } from './notices'
import type { OtherProcesses, Viewer } from './other-processes'
import { RefusedCall } from './protocol'

/** What the parts of the hub share */
export interface Hub {
  readonly db: Database
  readonly clients: Clients
  readonly elsewhere: OtherProcesses
  readonly delivery: ReturnType<typeof createDelivery>
  readonly notices: ReturnType<typeof openNotices>
}

export async function mayRead({ db }: Pick<Hub, 'db'>, { userId }: Viewer, documentId: string): Promise<boolean> {
  try {
    await requireAccess(db, documentId, userId, 'Reader')
    return true
  } catch (failure) {
    if (failure instanceof ApiFailure) return false
    throw failure
  }
}

const connected = ({ userId, connectionId }: Viewer) => ({ connected: true, userId, connectionId })
/** Whoever has lost their line is back in a moment. */
const gone = ({ userId, connectionId }: Viewer, isBroken: boolean) => ({
  connected: false,
  userId,
  connectionId,
  isBroken,
})

// ---- on this process ----

export async function join(hub: Hub, client: Client, documentId: string): Promise<void> {
  const { clients, elsewhere, delivery, notices } = hub
  if (!(await mayRead(hub, client, documentId))) throw new RefusedCall('Forbidden')
  await delivery.follow(documentId)
  // Whoever asks twice joins once, and whoever has gone meanwhile would be shown for ever.
  if (client.documents.has(documentId) || !clients.get(client.connectionId)) return
  const { userId, connectionId } = client
  for (const other of [...clients.listenersOf(documentId), ...elsewhere.viewersOf(documentId)])
    client.tell('ReceiveConnect', connected(other))
  clients.tellListeners(documentId, 'ReceiveConnect', connected(client))
  clients.startListening(client, documentId)
  notices.tell({ kind: 'joined', documentId, userId, connectionId })
}

export function leave(hub: Hub, client: Client, documentId: string, isBroken = false): void {
  if (!client.documents.has(documentId)) return
  leaveOthers(hub, client, documentId, isBroken)
  hub.clients.tellListeners(documentId, 'ReceiveConnect', gone(client, isBroken))
}

/** Tells the other processes alone. */
function leaveOthers({ clients, notices }: Hub, client: Client, documentId: string, isBroken: boolean): void {
  const { userId, connectionId } = client
  clients.stopListening(client, documentId)
  notices.tell({ kind: 'left', documentId, userId, connectionId, isBroken })
}

/**
 * Ends all connections with this process. Others would show these people until they notice the silence; those here lose
 * each other for a moment only, and whoever follows somebody goes on when both are back.
 */
export function leaveTogether(hub: Hub): void {
  const all = [...hub.clients.all()]
  for (const client of all) for (const documentId of [...client.documents]) leaveOthers(hub, client, documentId, true)
  for (const client of all) client.connection.end()
}

/** Whoever has lost a document hears no more of it. */
export async function putOut(hub: Hub, documentId: string): Promise<void> {
  for (const client of [...hub.clients.listenersOf(documentId)])
    if (!(await mayRead(hub, client, documentId))) leave(hub, client, documentId)
}

// ---- on the others ----

function introduceAll({ clients, notices }: Hub): void {
  for (const { userId, connectionId, documents } of clients.all())
    for (const documentId of documents) notices.tell({ kind: 'joined', documentId, userId, connectionId })
}

/** Takes in what another process tells. */
export function takeNotice(hub: Hub, notice: LiveNotice, from: string): void {
  const { clients, elsewhere } = hub
  const { kind, documentId, userId, connectionId } = notice as Record<string, string>
  if (kind === 'signedOut') {
    for (const client of clients.all())
      if (client.sessionId === notice.sessionId || client.userId === notice.userId) client.connection.end()
    return
  }
  if (elsewhere.hear(from)) introduceAll(hub)
  if (!documentId || !userId || !connectionId) return
  const viewer = { documentId, userId, connectionId }
  if (kind === 'joined') {
    if (elsewhere.join(from, viewer)) clients.tellListeners(documentId, 'ReceiveConnect', connected(viewer))
  } else if (kind === 'left') {
    elsewhere.leave(from, viewer)
    clients.tellListeners(documentId, 'ReceiveConnect', gone(viewer, Boolean(notice.isBroken)))
  } else if (kind === 'present') {
    const told = { userId, connectionId, isPresenting: Boolean(notice.isPresenting), bookIds: [] }
    clients.tellListeners(documentId, 'ReceivePresent', told)
  } else if (kind === 'follow') {
    const told = { userId, connectionId, isFollowing: Boolean(notice.isFollowing) }
    clients.get(String(notice.to))?.tell('ReceiveFollow', told)
  } else if (kind === 'cursor' || kind === 'viewport') clients.stream(kind, documentId, viewer, String(notice.text))
}

/** Processes that have ended said no goodbye. */
export function tellLost({ clients, elsewhere }: Hub): void {
  for (const viewer of elsewhere.takeLost())
    clients.tellListeners(viewer.documentId, 'ReceiveConnect', gone(viewer, true))
}
