/*
 * Runs `join` on real `Clients` and `OtherProcesses`, with access, delivery and notices replaced,
 * to check what it does after its awaits.
 */
import { expect, it, vi } from 'vitest'
import { type Client, Clients } from './clients'
import { OtherProcesses } from './other-processes'
import { type Hub, join } from './presence'

vi.mock('../access/access')

function connected(connectionId: string): Client {
  const connection = { tell: vi.fn(), pass: vi.fn(), ask: vi.fn(), end: vi.fn() }
  const person = {
    userId: connectionId,
    sessionId: '',
    connectionId,
    connection,
    tell: connection.tell,
    pass: connection.pass,
  }
  return { ...person, documents: new Set(), streams: new Set() }
}

it('shows whoever has asked twice once, and nobody who has gone meanwhile', async () => {
  const [clients, tell] = [new Clients(), vi.fn()]
  // Takes the client away while `join` waits for delivery, so that `clients.get` finds nobody
  // afterwards.
  const delivery = { follow: async () => clients.remove(gone) }
  const hub = { clients, delivery, elsewhere: new OtherProcesses(), notices: { tell } } as unknown as Hub
  const [gone, there] = [connected('gone'), connected('there')]
  for (const client of [gone, there]) clients.add(client)
  // Both calls for `there` get past the awaits; the second then finds 'plan' in `client.documents`
  // and returns before it tells anything.
  await Promise.all([gone, there, there].map((client) => join(hub, client, 'plan')))
  expect([...clients.listenersOf('plan')]).toEqual([there])
  expect(tell).toHaveBeenCalledOnce()
})
