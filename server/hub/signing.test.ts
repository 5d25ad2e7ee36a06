/*
 * Drives the signing hub over real connections to a test server, with the SignalR client as host
 * and as page. A signed-in host creates a group, a page joins by posting to its id, and each post
 * succeeds only when the other side's `ReceiveStatus` handler answers true. One server and the
 * list `open` serve all tests, so connections of earlier tests may still be there in later ones.
 */
import { once } from 'node:events'
import { type HubConnection, HubConnectionBuilder, LogLevel } from '@microsoft/signalr'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import WebSocket from 'ws'
import { type Caller, startTestServer } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
const open: HubConnection[] = []
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(async () => {
  await Promise.all(open.map((connection) => connection.stop()))
  await server.stop()
})

async function connect(token: string | null = null) {
  const connection = new HubConnectionBuilder()
    .withUrl(`${server.url}/api/v1/client-group-hub`, { accessTokenFactory: () => token ?? '' })
    .configureLogging(LogLevel.None)
    .build()
  const heard: unknown[] = []
  // What this returns goes back to the server as the answer to `ask`: true means taken, and false
  // makes the post fail with NotFound.
  connection.on('ReceiveStatus', (message) => {
    heard.push(message)
    return message.status !== 'nobody takes this'
  })
  await connection.start()
  open.push(connection)
  return { heard, call: (target: string, ...args: unknown[]) => connection.invoke(target, ...args), connection }
}

/** As when a network is gone: nobody closes it. */
function breakLine(connection: HubConnection) {
  // Terminating the socket skips the closing handshake, so the server sees code 1006 and keeps the
  // group, where a proper `stop` would end it.
  const { transport } = Reflect.get(connection, 'connection') as { transport: { _webSocket: WebSocket } }
  transport._webSocket.terminate()
}

it('brings one signature from a page without an account to the device that waits for it', async () => {
  const ann = await server.register('ann')
  const [host, page] = [await connect(ann.token), await connect()]
  await expect(page.call('CreateGroup')).rejects.toThrow('Forbidden')
  const { groupId } = await host.call('CreateGroup')
  // The first post makes this connection the group's page; without it the host's 'ok' would have
  // no receiver.
  await page.call('Post', groupId, { status: 'ready' })
  await host.call('Post', groupId, { status: 'ok' })
  expect(page.heard).toEqual([{ groupId, status: 'ok' }])
  const signature = { status: 'submit', annotation: { type: 'Ink' } }
  await page.call('Post', groupId, signature)
  expect(host.heard).toEqual([
    { groupId, status: 'ready' },
    { groupId, ...signature },
  ])
  // Its answer may have been lost.
  await page.call('Post', groupId, signature)
  // An equal signature gets the result of the first, without asking the host again.
  expect(host.heard).toHaveLength(2)
  await expect(page.call('Post', groupId, { ...signature, annotation: {} })).rejects.toThrow('NotFound')
})

it('keeps the signature while the line of the device that waits for it is broken', async () => {
  const dora = await server.register('dora')
  const [host, page] = [await connect(dora.token), await connect()]
  const { groupId } = await host.call('CreateGroup')
  await page.call('Post', groupId, { status: 'ready' })
  breakLine(host.connection)
  // Not awaited yet: it settles only once a host has answered, and that one connects below.
  const sending = page.call('Post', groupId, { status: 'submit', annotation: {} })
  const back = await connect(dora.token)
  // Naming the former group puts this connection in as its host and wakes the waiting signature.
  expect(await back.call('CreateGroup', groupId)).toEqual({ groupId })
  await sending
  expect(back.heard).toEqual([{ groupId, status: 'submit', annotation: {} }])
})

it('has room for others, however many connections come from one address', async () => {
  const cleo = await server.register('cleo')
  const negotiate = (person: Caller) => person('POST', '/api/v1/client-group-hub/negotiate')
  // Guests count by address, 200 at most, so 210 tickets are enough to fill it. They are all
  // fetched before any socket opens.
  const tickets = await Promise.all(Array.from({ length: 210 }, () => negotiate(server.guest)))
  const opened = tickets.map(({ body }) => {
    const socket = new WebSocket(`${body.url.replace('http', 'ws')}?access_token=${body.accessToken}`)
    onTestFinished(() => socket.terminate())
    // A socket that is refused emits an error, which must not fail the test.
    return once(socket, 'open').catch(() => undefined)
  })
  await Promise.all(opened)
  // Cleo counts by her account, though she shares the address.
  expect([(await negotiate(server.guest)).status, (await negotiate(cleo)).status]).toEqual([429, 200])
})

it('says so when nobody takes it', async () => {
  const ben = await server.register('ben')
  const [host, page] = [await connect(ben.token), await connect()]
  const { groupId } = await host.call('CreateGroup')
  await expect(page.call('Post', groupId, { status: 'nobody takes this' })).rejects.toThrow('NotFound')
  await host.connection.stop()
  // The proper stop ends the unsigned group, so even a signature doesn't wait for the host.
  await expect(page.call('Post', groupId, { status: 'submit' })).rejects.toThrow('NotFound')
  await expect(page.call('Post', 'made up', { status: 'submit' })).rejects.toThrow('NotFound')
})
