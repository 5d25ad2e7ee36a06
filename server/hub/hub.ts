/*
 * Builds the hub of one process and ties its parts together around one shared `hub` object. A
 * client first posts to the negotiate route here, which answers with the door's address and a
 * ticket; it negotiates once more there, then opens its WebSocket with that ticket. Stored events
 * reach the clients through the delivery, passing news between processes through the notices.
 */
import type { Database } from '../database/database'
import { forAccounts, type Routes } from '../http/call'
import { isAlive } from '../identity/oidc-store'
import { anonymousSession } from '../identity/tokens'
import type { Settings } from '../settings'
import { handlersFor } from './client-calls'
import { type Client, Clients } from './clients'
import { createDoor } from './door'
import { createDelivery } from './event-delivery'
import { openNotices } from './notices'
import { OtherProcesses } from './other-processes'
import { type Hub, leaveTogether, putOut, takeNotice, tellLost } from './presence'
import { openConnection } from './protocol'

const HUB = '/api/v1/notification-hub'
const MOST_CONNECTIONS = 50
/** So often, other processes hear that this one is alive. */
const TELL_EVERY = 5_000

/** Who has which document open, on all processes, and what they show each other */
export function createHub(db: Database, settings: Settings, databaseUrl: string) {
  const clients = new Clients()
  const delivery = createDelivery(db, {
    listeners: clients.listenersOf,
    accounts: clients.ofAccounts,
    connectedUsers: clients.connectedUsers,
    // `hub` is assigned only further down. That works because this runs later, from a delivery,
    // never while `createHub` itself is running.
    accessChanged: (documentId) => putOut(hub, documentId),
  })
  const notices = openNotices(databaseUrl, db, {
    event: delivery.notice,
    live: (notice, from) => takeNotice(hub, notice, from),
    again: delivery.catchUp,
  })
  const hub: Hub = { db, clients, elsewhere: new OtherProcesses(), delivery, notices }

  const watch = setInterval(() => {
    notices.tell({ kind: 'alive' })
    tellLost(hub)
  }, TELL_EVERY)

  const door = createDoor(settings, HUB, {
    // Asked both for the ticket and at the upgrade: with 49 open one more gets in, with 50 none
    // does. The door passes the session's id where there is no user id.
    hasRoom: (userId) => clients.ofAccounts([userId]).length < MOST_CONNECTIONS,
    welcome: (socket, ticket) =>
      openConnection(socket, ticket, (connection) => {
        const { userId, sessionId, connectionId } = ticket
        const person = { userId, sessionId, connectionId, connection, tell: connection.tell, pass: connection.pass }
        const client: Client = { ...person, documents: new Set(), streams: new Set() }
        clients.add(client)
        // Whoever took the ticket may have signed out since. From here on, they hear of it.
        const grantId = sessionId === anonymousSession(userId) ? null : sessionId
        // Nothing waits for this answer: the handlers are returned meanwhile. A lookup that fails
        // ends the connection too.
        isAlive(db, { userId, grantId }).then(
          (isSignedIn) => isSignedIn || connection.end(),
          () => connection.end(),
        )
        return handlersFor(hub, client)
      }),
  })

  const routes: Routes = {
    ...door.routes,
    [`POST ${HUB}/negotiate`]: forAccounts(async ({ caller }) => door.invite(caller)),
  }

  return {
    routes,
    door,
    async stop(): Promise<void> {
      clearInterval(watch)
      leaveTogether(hub)
      door.close()
      // Last, because it sends what is still gathered, including anything told while leaving.
      await notices.stop()
    },
  }
}
