import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Caller, startTestServer } from '../../../server/testing/test-server'
import { SimulatedBrowser, SimulatedTab, simulateTabs } from '../simulated-tabs'
import type { LibraryMarkup } from './saved-markups'

let server: Awaited<ReturnType<typeof startTestServer>>
const requests: string[] = []

beforeAll(async () => {
  server = await startTestServer()
  Object.assign(globalThis, { customEnv: { apiUrl: `${server.url}/api/v1` } })
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (String(url).includes('/markupLibrary/')) requests.push(`${init?.method} ${String(url).split('/').at(-1)}`)
    return fetch(url, init)
  })
  // Around that: what a tab without a connection tries isn't a request.
  simulateTabs()
})
afterAll(() => server.stop())

let people = 0
const register = () => server.register(`person${++people}`)

/** A device of somebody, which may have been used before */
async function openDevice(person: Caller, before?: object) {
  const tab = new SimulatedTab(new SimulatedBrowser())
  vi.resetModules()
  const app = await tab.run(async () => {
    const { setAuthHooks } = await import('@/services/http-client')
    setAuthHooks({ getAuthToken: async () => person.token })
    const { getState } = await import('@/core/store/access')
    const { setWholeState } = await import('@/core/store/store')
    const { setCurrentUser } = await import('@/core/user/current-user')
    const { normalizeAnnotation } = await import('@/annotations/records')
    const library = {
      ...(await import('./saved-markups')),
      ...(await import('./library-changes')),
      ...(await import('./library-sync')),
    }
    if (before) setWholeState({ ...getState(), markups: before } as never)
    setCurrentUser({ id: person.token ?? '', email: 'somebody@test.example' })
    const list = () => Object.values(library.getMarkups(getState()))
    return {
      ...library,
      list,
      names: () =>
        list()
          .map(({ name }) => name)
          .toSorted(),
      find: (name: string) => list().find((markup) => markup.name === name) as LibraryMarkup,
      messages: () => Object.values(getState().messages.collection).map(({ children }) => children),
      hasUnsent: () => library.hasUnsentMarkups(getState()),
      slice: () => getState().markups,
      save: (name: string) =>
        library.createMarkupFromAnnotations({ name, annotations: [normalizeAnnotation({ type: 'rectangle' })] }),
      build: (name: string, tags: string[] = []) =>
        library.newLibraryMarkup({ name, tags, eTag: name, annotations: [normalizeAnnotation({ type: 'line' })] }),
    }
  })
  return { tab, app, do: <T>(work: (own: typeof app) => T) => tab.run(() => work(app)) }
}
type Device = Awaited<ReturnType<typeof openDevice>>

const sent = (device: Device) => expect.poll(() => device.do(({ hasUnsent }) => hasUnsent())).toBe(false)
const refresh = (device: Device) => device.do(({ refreshPersonalLibrary }) => refreshPersonalLibrary(true))

test('two devices end up with the same library, and nothing is asked for twice', async () => {
  const person = await register()
  const [desk, tablet] = [await openDevice(person), await openDevice(person)]
  await desk.do(({ save }) => save('Door'))
  await desk.do(({ save }) => save('Window'))
  await sent(desk)
  await refresh(tablet)
  expect(tablet.app.names()).toEqual(['Door', 'Window'])
  expect(tablet.app.find('Door').annotations).toMatchObject([{ type: 'rectangle' }])

  // Both change something before they hear of each other.
  tablet.do(({ updateMarkups, find }) => updateMarkups([{ id: find('Door').id, name: 'Gate', tags: ['Site'] }]))
  desk.do(({ deleteMarkups, find }) => deleteMarkups([find('Window').id]))
  await sent(tablet)
  await refresh(desk)
  await refresh(tablet)
  for (const { app } of [desk, tablet]) expect(app.list()).toMatchObject([{ name: 'Gate', tags: ['Site'] }])

  requests.length = 0
  await refresh(tablet)
  expect(requests).toEqual(['GET ids'])

  // While a form is open on the tablet
  const before = tablet.app.find('Gate')
  desk.do(({ editMarkupInfo }) => editMarkupInfo(before.id, before, { name: 'Main gate', tags: ['Wood'] }))
  await sent(desk)
  await refresh(tablet)
  tablet.do(({ editMarkupInfo }) => editMarkupInfo(before.id, before, { name: 'Gate', tags: ['Big', 'Site'] }))
  await sent(tablet)
  await refresh(desk)
  for (const { app } of [desk, tablet]) expect(app.list()).toMatchObject([{ name: 'Main gate', tags: ['Big', 'Wood'] }])
})

test('what was saved without a connection stays, also over the end of the page, and goes out later', async () => {
  const person = await register()
  const before = await openDevice(person)
  await before.do(({ save }) => save('Old'))
  await sent(before)
  before.tab.isOnline = false
  await before.do(({ save }) => save('Saved in a tunnel'))
  before.do(({ deleteMarkups, find }) => deleteMarkups([find('Old').id]))
  await refresh(before).catch(() => undefined)
  expect(before.app.names()).toEqual(['Saved in a tunnel'])
  await before.tab.kill()

  const after = await openDevice(person, before.app.slice())
  await refresh(after)
  expect([after.app.names(), after.app.hasUnsent()]).toEqual([['Saved in a tunnel'], false])
  const elsewhere = await openDevice(person)
  await refresh(elsewhere)
  expect(elsewhere.app.names()).toEqual(['Saved in a tunnel'])
})

test('one that the server refuses is named and kept; the others go, a hundred at a time', async () => {
  const device = await openDevice(await register())
  requests.length = 0
  const names = Array.from({ length: 250 }, (_, index) => `Tree ${index}`)
  device.do(({ saveMarkups, build }) => saveMarkups(names.map((name) => build(name))))
  await sent(device)
  expect(requests).toEqual(['POST elements', 'POST elements', 'POST elements'])

  vi.spyOn(console, 'error').mockReturnValue()
  device.do(({ saveMarkups, build }) => saveMarkups([build('Good'), build('Bad', ['x'.repeat(200)]), build('Fine')]))
  await expect.poll(() => device.app.messages()).toContainEqual(expect.stringContaining('"Bad" could not be saved'))
  await refresh(device)
  expect(device.app.names()).toEqual(expect.arrayContaining(['Bad', 'Fine', 'Good']))
  expect(device.app.list()).toHaveLength(253)
})
