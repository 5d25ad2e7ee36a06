import { randomBytes } from 'node:crypto'
import { deepEqual } from '@/core/values/deep-equal'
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
  readonly userId: string
  readonly timer: NodeJS.Timeout
  /** None while its line is broken */
  host: HubConnection | undefined
  page?: HubConnection
  signature?: { readonly message: object; readonly isTaken: Promise<boolean> }
  isSigned: boolean
  /** Called when another connection is the host's, or none will be any more */
  readonly waiting: (() => void)[]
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

  const tellWaiting = ({ waiting }: Group) => {
    for (const resolve of waiting.splice(0)) resolve()
  }

  function end(groupId: string): void {
    const group = groups.get(groupId)
    if (!group) return
    clearTimeout(group.timer)
    groups.delete(groupId)
    tellWaiting(group)
  }

  /** A host whose line broke names its group, and goes on with it. */
  function createGroup(host: HubConnection, userId: string, formerId: unknown): { groupId: string } {
    if (!userId) throw new RefusedCall('Forbidden')
    const former = groups.get(String(formerId))
    if (former?.userId === userId) {
      former.host = host
      tellWaiting(former)
      return { groupId: String(formerId) }
    }
    const open = [...groups.values()].filter((group) => group.userId === userId && !group.isSigned)
    if (open.length >= MOST_GROUPS) throw new RefusedCall('TooMany')
    const groupId = randomBytes(16).toString('base64url')
    groups.set(groupId, { userId, timer: setTimeout(end, GROUP_LIFE, groupId), host, waiting: [], isSigned: false })
    return { groupId }
  }

  /** Whether the host has taken it. While its line is broken, the signature waits here. */
  async function bringToHost(groupId: string, group: Group, message: object): Promise<boolean> {
    while (groups.get(groupId) === group) {
      const { host } = group
      const change = new Promise<void>((resolve) => group.waiting.push(resolve))
      const answer = await Promise.race([host?.ask('ReceiveStatus', message) ?? change, change])
      // Nothing came: the line is broken, though nobody may have noticed yet.
      if (answer === undefined) continue
      group.isSigned = answer === true
      return group.isSigned
    }
    return false
  }

  /** Answers only when the other side has taken it: a signature that nobody got must not count as sent. */
  async function post(sender: HubConnection, groupId: string, message: unknown): Promise<void> {
    const group = groups.get(groupId)
    if (!group || typeof message !== 'object' || message === null) throw new RefusedCall('NotFound')
    const isHost = sender === group.host
    if (!isHost) group.page = sender
    const told = { ...message, groupId }
    if (isHost || !('status' in message) || message.status !== 'submit') {
      const receiver = isHost ? group.page : group.host
      if ((await receiver?.ask('ReceiveStatus', told)) !== true) throw new RefusedCall('NotFound')
      return
    }
    // Sent again after its answer was lost, it is the same signature; there is no second one.
    if (group.signature && !deepEqual(group.signature.message, told)) throw new RefusedCall('NotFound')
    group.signature ??= { message: told, isTaken: bringToHost(groupId, group, told) }
    if (await group.signature.isTaken) return
    delete group.signature
    throw new RefusedCall('NotFound')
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
            if (target === 'CreateGroup') return createGroup(connection, ticket.userId, groupId)
            return target === 'Post' && typeof groupId === 'string' ? post(connection, groupId, message) : notThere()
          },
          receive: notThere,
          send: async () => notThere(),
          close(isBroken) {
            connections.delete(connection)
            for (const [id, group] of groups) {
              if (group.host !== connection) continue
              group.host = undefined
              // The page may not know yet that its signature has arrived.
              if (!isBroken && !group.isSigned) end(id)
            }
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
