import { once } from 'node:events'
import { type HubConnection, HubConnectionBuilder, LogLevel, Subject } from '@microsoft/signalr'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import WebSocket from 'ws'
import { newId } from '@/core/values/ids'
import { freePort } from '../database/postgres'
import { startServer } from '../server'
import { post, share, upload } from '../testing/documents'
import { type Caller, startTestServer } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Caller
let ben: Caller
const open: HubConnection[] = []
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.register('ann')
  ben = await server.register('ben')
})
afterAll(async () => {
  await Promise.all(open.map((connection) => connection.stop()))
  await server.stop()
})

const HUB = '/api/v1/notification-hub'

/** Connects as the page does, and notes all that comes. */
async function connect({ token }: Pick<Caller, 'token'>, url = `${server.url}${HUB}`) {
  const connection = new HubConnectionBuilder()
    .withUrl(url, { accessTokenFactory: () => token ?? '' })
    .configureLogging(LogLevel.None)
    .build()
  const heard: Record<string, unknown>[] = []
  for (const target of [
    'ReceiveConnect',
    'ReceivePresent',
    'ReceiveFollow',
    'ReceiveDocument',
    'ReceivePageData',
    'ReceiveSelf',
  ])
    connection.on(target, (message) => heard.push({ target, ...(message.payload ?? message) }))
  await connection.start()
  open.push(connection)
  return { connection, heard }
}

it('keeps nobody who comes with a ticket from before they signed out', async () => {
  const eve = await server.register('eve')
  const { url, accessToken } = (await eve('POST', `${HUB}/negotiate`)).body
  await eve.tokens.signOut()
  const socket = new WebSocket(`${url.replace('http', 'ws')}?access_token=${accessToken}`)
  await once(socket, 'close')
})

it('tells colleagues, and nobody else, that somebody has another name', async () => {
  const [fay, gil, eve] = await Promise.all(['fay', 'gil', 'eva'].map((name) => server.register(name)))
  if (!fay || !gil || !eve) throw new Error('Nobody is there')
  const { id } = await upload(fay)
  await gil('GET', `/api/v1/documents/links/${await share(fay, id, 'Reader')}`)
  const [gils, eves] = [await connect(gil), await connect(eve)]
  await fay('POST', '/identity/api/v2/profile', { givenName: 'Fanny' })
  const news = expect.objectContaining({ actionPerformed: 'PersonChanged', firstName: 'Fanny' })
  await expect.poll(() => gils.heard).toContainEqual(news)
  expect(eves.heard).not.toContainEqual(news)
})

it('tells who is there, what changes, and where others point', async () => {
  const place = await upload(ann)
  await ben('GET', `/api/v1/documents/links/${await share(ann, place.id, 'Collaborator')}`)
  const [anns, bens] = [await connect(ann), await connect(ben)]
  await anns.connection.invoke('DocumentListenStart', place.id, 'anybody')
  await bens.connection.invoke('DocumentListenStart', place.id, 'anybody')
  await expect
    .poll(() => anns.heard)
    .toContainEqual(expect.objectContaining({ target: 'ReceiveConnect', connected: true }))
  await expect.poll(() => bens.heard).toContainEqual(expect.objectContaining({ connected: true }))

  const items: string[] = []
  bens.connection
    .stream('ReceiveLiveCursor', place.id)
    .subscribe({ next: (item) => items.push(item), complete: () => undefined, error: () => undefined })
  const cursor = new Subject<string>()
  void anns.connection.send('SendLiveCursor', cursor, cursor)
  cursor.next(place.id)
  await expect
    .poll(() => {
      cursor.next('{"a":"1|2"}')
      return items[0]
    })
    .toMatch(/^\w+\|[\w-]+\|\{"a":"1\|2"\}$/)

  const line = { annotationId: newId() }
  await post(ann, place, 'AddAnnot', line)
  await post(ann, place, 'UpdateAnnot', line)
  const hidden = { annotationId: newId() }
  await post(ann, place, 'AddAnnot', hidden, { layerId: 'personal' })
  await post(ann, place, 'DeleteAnnot', line)
  await expect
    .poll(() =>
      bens.heard.filter(({ target }) => target === 'ReceivePageData').map(({ pageAnnotation }) => pageAnnotation),
    )
    .toMatchObject([
      { commandType: 'AddAnnot', annotId: line.annotationId, currentRevision: 1 },
      { commandType: 'UpdateAnnot', currentRevision: 1 },
      { commandType: 'DeleteAnnot' },
    ])
})

it('tells people on two processes of each other', async () => {
  const port = await freePort()
  const second = await startServer({ ...server.settings, port }, server.databaseUrl)
  const place = await upload(ann)
  await ben('GET', `/api/v1/documents/links/${await share(ann, place.id, 'Collaborator')}`)
  const connectToSecond = async (person: Caller) => {
    const { accessToken: token } = (await person('POST', `${HUB}/negotiate`)).body
    return connect({ token }, `http://localhost:${port}${HUB}/connection`)
  }
  const [anns, bens, beside] = [await connect(ann), await connectToSecond(ben), await connectToSecond(ann)]
  const hears = (person: typeof anns, message: object) =>
    expect.poll(() => person.heard).toContainEqual(expect.objectContaining(message))
  await anns.connection.invoke('DocumentListenStart', place.id, 'anybody')
  await bens.connection.invoke('DocumentListenStart', place.id, 'anybody')
  await beside.connection.invoke('DocumentListenStart', place.id, 'anybody')
  const [annsId, bensId] = [anns.connection.connectionId, bens.connection.connectionId]
  await hears(anns, { target: 'ReceiveConnect', connected: true, connectionId: bensId })
  await hears(bens, { target: 'ReceiveConnect', connected: true, connectionId: annsId })
  await bens.connection.invoke('SendPresent', place.id, true)
  await hears(anns, { target: 'ReceivePresent', isPresenting: true, connectionId: bensId })
  await anns.connection.invoke('SendFollow', bensId, true)
  await hears(bens, { target: 'ReceiveFollow', isFollowing: true, connectionId: annsId })
  await second.stop()
  await hears(anns, { target: 'ReceiveConnect', connected: false, connectionId: bensId })
  // Who loses the connection together is back together, and goes on following.
  expect([...bens.heard, ...beside.heard]).not.toContainEqual(expect.objectContaining({ connected: false }))
})

it('shows nobody who has closed a document while it was still being opened for them', async () => {
  const place = await upload(ann)
  const [first, second] = [await connect(ann), await connect(ann)]
  await Promise.all(
    ['DocumentListenStart', 'DocumentListenStop'].map((call) => first.connection.invoke(call, place.id, 'anybody')),
  )
  await second.connection.invoke('DocumentListenStart', place.id, 'anybody')
  expect(second.heard).not.toContainEqual(expect.objectContaining({ connected: true }))
})

it('keeps strangers out, and puts out who loses access', async () => {
  const place = await upload(ann)
  const bens = await connect(ben)
  await expect(bens.connection.invoke('DocumentListenStart', place.id, 'x')).rejects.toThrow('Forbidden')
  await ben('GET', `/api/v1/documents/links/${await share(ann, place.id, 'Reader')}`)
  await bens.connection.invoke('DocumentListenStart', place.id, 'x')
  const { users } = (await ann('GET', `/api/v1/documents/${place.id}`)).body.document
  const { id } = users.find((person: { role: string }) => person.role === 'Reader')
  await ann('DELETE', `/api/v1/documents/${place.id}/users/${id}`)
  await expect.poll(() => bens.heard).toContainEqual(expect.objectContaining({ actionPerformed: 'ShareRemoved' }))
  await expect
    .poll(() => bens.connection.invoke('SendPresent', place.id, true).catch((failure: Error) => failure.message))
    .toContain('Forbidden')
})

it('tells of long markups, also of more than are read at once', async () => {
  const place = await upload(ann)
  const { connection, heard } = await connect(ann)
  await connection.invoke('DocumentListenStart', place.id, 'anybody')
  // Together, they are less than what may wait for a slow listener.
  const ids = Array.from({ length: 12 }, newId)
  const commands = ids.map((annotationId) => ({
    ...{ id: newId(), commandType: 'AddAnnot', page: 1, annotId: annotationId, userId: '' },
    annotation: { annotationId, text: 'x'.repeat(10 ** 6) },
  }))
  await ann('POST', `/api/v1/documents/${place.id}/data/${place.page}/annotations?apv=2`, { commands })
  await expect
    .poll(() => heard.flatMap(({ pageAnnotation }) => (pageAnnotation as { annotId: string })?.annotId ?? []))
    .toEqual(ids)
})

it('tells all windows of an account of its changes', async () => {
  const [first, second] = [await connect(ann), await connect(ann)]
  await ann('POST', '/identity/api/v2/profile', { company: 'Acme' })
  for (const { heard } of [first, second])
    await expect.poll(() => heard).toContainEqual(expect.objectContaining({ target: 'ReceiveSelf', company: 'Acme' }))

  const { id: documentId } = await upload(ann)
  await ann('POST', `/api/v1/documents/${documentId}/tags`, { AddTags: ['Roof'], RemoveTags: [] })
  for (const { heard } of [first, second])
    await expect
      .poll(() => heard)
      .toContainEqual(expect.objectContaining({ documentId, actionPerformed: 'Changed', tags: ['Roof'] }))
})

it('lets one tab bring a document into its drive each time that all are asked', async () => {
  const { id } = await upload(ann)
  const tabs = [await connect(ann), await connect(ann)]
  await tabs[0]?.connection.invoke('DocumentListenStart', id, 'anybody')
  const askedAt = (requested: string) =>
    server.db
      .updateTable('documents')
      .set({ source: JSON.stringify({ name: 'Dropbox', requested }) })
      .where('id', '=', id)
      .execute()
  const confirm = async (tab: number) => tabs[tab]?.connection.invoke('ConfirmExternalSync', id, `tab ${tab}`)
  const winners = () =>
    tabs[0]?.heard.flatMap(({ actionPerformed, uniqueId }) =>
      actionPerformed === 'ExternalSyncConfirmed' ? uniqueId : [],
    )
  await askedAt('first')
  await confirm(0)
  // The clock's next minute is no new question.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 })
  await confirm(1).finally(() => vi.useRealTimers())
  await askedAt('second')
  await confirm(1)
  await expect.poll(winners).toEqual(['tab 0', 'tab 1'])
})

it('lets in so many windows of one person, however many tickets they have gathered', async () => {
  const cleo = await server.register('cleo')
  const tickets = await Promise.all(Array.from({ length: 60 }, () => cleo('POST', `${HUB}/negotiate`)))
  const answers = tickets.map(({ body }) => {
    const socket = new WebSocket(`${body.url.replace('http', 'ws')}?access_token=${body.accessToken}`)
    onTestFinished(() => socket.close())
    return once(socket, 'open').then(
      () => 'open',
      () => 'refused',
    )
  })
  expect((await Promise.all(answers)).filter((answer) => answer === 'open')).toHaveLength(50)
  expect(await cleo('POST', `${HUB}/negotiate`)).toMatchObject({ status: 429 })
})

it('opens no more streams than documents need', async () => {
  const place = await upload(ann)
  const { connection } = await connect(ann)
  const failures: string[] = []
  for (let count = 0; count < 201; count++)
    connection
      .stream('ReceiveLiveCursor', place.id)
      .subscribe({ next: () => undefined, complete: () => undefined, error: ({ message }) => failures.push(message) })
  await expect.poll(() => failures).toEqual(['TooMany'])
})

it('tells news of an account once, in their order, however many come together', async () => {
  const cleo = await server.register('cleo')
  const { heard } = await connect(cleo)
  const keys = Array.from({ length: 60 }, (_, index) => `choice${index}`)
  await Promise.all(keys.map((key) => cleo('POST', '/api/v1/users/me/settings', { settings: { [key]: true } })))
  await cleo('POST', '/api/v1/users/me/settings', { settings: { last: true } })
  const told = () => heard.flatMap(({ settings }) => Object.keys(settings as object))
  await expect.poll(told).toContain('last')
  const { rows } = await sql<{ key: string }>`select jsonb_object_keys(payload->'settings') as key from events
    where channel = (select channel from events where payload->'settings' ? 'last') order by number`.execute(server.db)
  expect(told()).toEqual(rows.map(({ key }) => key))
})
