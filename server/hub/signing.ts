import { randomBytes } from 'node:crypto'
import { forEverybody, type Routes } from '../http/call'
import type { Settings } from '../settings'
import { createDoor } from './door'
import { type HubConnection, openConnection, RefusedCall } from './protocol'

const HUB = '/api/v1/client-group-hub'
const GROUP_LIFE = 10 * 60_000
const MOST_GROUPS = 10
const MOST_CONNECTIONS = 2000
/** An office may share one address. */
const MOST_OF_ONE = 200

/** One signature that a device waits for. Whoever knows its id may send it. */
interface Group {
  readonly host: HubConnection
  readonly userId: string
  readonly timer: NodeJS.Timeout
  page?: HubConnection
  isSigned: boolean
}

const notThere = () => {
  throw new RefusedCall('NotFound')
}

/**
 * Signing on another device: the host opens a group, and a page without an account sends it a signature. Groups live in
 * this process: where there are several, both devices must reach the same one.
 */
export function createSigningHub(settings: Settings) {
  const groups = new Map<string, Group>()
  /** Each with its account, or the address of whoever has none */
  const connections = new Map<HubConnection, string>()

  function end(groupId: string): void {
    clearTimeout(groups.get(groupId)?.timer)
    groups.delete(groupId)
  }

  function createGroup(host: HubConnection, userId: string): { groupId: string } {
    if (!userId) throw new RefusedCall('Forbidden')
    if ([...groups.values()].filter((group) => group.userId === userId).length >= MOST_GROUPS)
      throw new RefusedCall('TooMany')
    const groupId = randomBytes(16).toString('base64url')
    groups.set(groupId, { host, userId, timer: setTimeout(end, GROUP_LIFE, groupId), isSigned: false })
    return { groupId }
  }

  /** Answers only when the other side has taken it: a signature that nobody got must not count as sent. */
  async function post(sender: HubConnection, groupId: string, message: unknown): Promise<void> {
    const group = groups.get(groupId)
    if (!group || typeof message !== 'object' || message === null) throw new RefusedCall('NotFound')
    const isHost = sender === group.host
    const isSignature = !isHost && 'status' in message && message.status === 'submit'
    if (isSignature && group.isSigned) throw new RefusedCall('NotFound')
    if (!isHost) group.page = sender
    if (isSignature) group.isSigned = true
    const receiver = isHost ? group.page : group.host
    const isTaken = (await receiver?.ask('ReceiveStatus', { ...message, groupId })) === true
    if (isSignature && isTaken) end(groupId)
    else if (isSignature) group.isSigned = false
    if (!isTaken) throw new RefusedCall('NotFound')
  }

  const door = createDoor(settings, HUB, {
    hasRoom(person) {
      const own = [...connections.values()].filter((other) => other === person)
      return connections.size < MOST_CONNECTIONS && (!person || own.length < MOST_OF_ONE)
    },
    welcome: (socket, ticket) =>
      openConnection(socket, ticket, (connection) => {
        connections.set(connection, ticket.userId || ticket.sessionId)
        return {
          async call(target, [groupId, message]) {
            if (target === 'CreateGroup') return createGroup(connection, ticket.userId)
            return target === 'Post' && typeof groupId === 'string' ? post(connection, groupId, message) : notThere()
          },
          receive: notThere,
          send: async () => notThere(),
          close() {
            connections.delete(connection)
            for (const [id, { host }] of groups) if (host === connection) end(id)
          },
        }
      }),
  })

  const routes: Routes = {
    ...door.routes,
    [`POST ${HUB}/negotiate`]: forEverybody(async ({ caller, address }) =>
      door.invite(caller ?? { id: '', sessionId: address }),
    ),
  }

  return {
    routes,
    door,
    stop(): void {
      for (const id of [...groups.keys()]) end(id)
      for (const connection of connections.keys()) connection.end()
      door.close()
    },
  }
}
