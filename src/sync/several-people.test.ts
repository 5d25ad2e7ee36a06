import { sql } from 'kysely'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { parseSvgPath, pathBounds } from '@/core/geometry/path-commands'
import { makePageKey } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { pageOf, share, upload } from '../../server/testing/documents'
import { type Caller, startTestServer } from '../../server/testing/test-server'
import { SimulatedBrowser, SimulatedTab, simulateTabs } from './simulated-tabs'

let server: Awaited<ReturnType<typeof startTestServer>>
const people: Record<string, Caller> = {}

beforeAll(async () => {
  server = await startTestServer()
  for (const name of ['ann', 'ben', 'cem']) people[name] = await server.register(name)
  Object.assign(globalThis, { customEnv: { apiUrl: `${server.url}/api/v1` } })
  simulateTabs()
})
afterAll(() => server.stop())

const personOf = (name: string) => people[name] as Caller
const idOf = (name: string): string => JSON.parse(atob(personOf(name).token?.split('.')[1] ?? '')).sub

/** A page of a document that all three may change. */
async function shareDocument() {
  const place = await upload(personOf('ann'))
  const link = await share(personOf('ann'), place.id, 'Admin')
  for (const name of ['ben', 'cem']) await personOf(name)('GET', `/api/v1/documents/links/${link}`)
  return makePageKey({ pageId: place.page, documentKey: { documentId: place.id } })
}

type PageKey = Awaited<ReturnType<typeof shareDocument>>

async function openTab(browser: SimulatedBrowser, name: string, pageKey: PageKey) {
  const tab = new SimulatedTab(browser)
  vi.resetModules()
  const app = await tab.run(async () => {
    const { setAuthHooks } = await import('@/services/http-client')
    setAuthHooks({ getAuthToken: async () => personOf(name).token })
    const { getState } = await import('@/core/store/access')
    const { setCurrentUser } = await import('@/core/user/current-user')
    const { addDocument } = await import('@/documents/store/documents-slice')
    const { setDocumentPages } = await import('@/documents/store/pages-slice')
    const { normalizeAnnotation } = await import('@/annotations/records')
    const { getPageAnnotationMap } = await import('@/documents/annotations/collection')
    const { canvasHistoryBookUndo, getDocumentHistory } = await import('@/documents/annotations/history')
    const changes = await import('./annotation-intents/page-intents')
    const { connectMarkups } = await import('./markup-connection')
    const { canvasPageAnnotationsHashFetch, syncDocumentAnnotations } = await import('./page-sync')
    const { isAnythingUnsent } = await import('./command-queue')
    const { intents } = await import('@/core/store/intents')
    setCurrentUser({ id: idOf(name) })
    addDocument({ id: pageKey.documentId, title: 'Plan', isCloud: true, hasRemoteResources: true, role: 'admin' })
    setDocumentPages(pageKey.documentId, [{ id: pageKey.pageId, index: 0 }])
    connectMarkups(idOf(name))
    return {
      onPage: () => getPageAnnotationMap(getState(), pageKey) ?? {},
      add: async (fields: Partial<AnnotationRecord> = {}) =>
        (await changes.canvasPageAnnotationsCreate(pageKey, normalizeAnnotation({ type: 'line', ...fields })))?.changes,
      edit: async (before: AnnotationRecord, fields: Partial<AnnotationRecord>) =>
        (await changes.canvasPageAnnotationsReplace(pageKey, [{ before, after: { ...before, ...fields } }]))?.changes,
      editAll: async (fields: Partial<AnnotationRecord>) => {
        const all = Object.values(getPageAnnotationMap(getState(), pageKey) ?? {})
        await changes.canvasPageAnnotationsReplace(
          pageKey,
          all.map((before) => ({ before, after: { ...before, ...fields } })),
        )
      },
      replace: (list: readonly RecordChange[]) => changes.canvasPageAnnotationsReplace(pageKey, list),
      remove: async (record: AnnotationRecord) => (await changes.canvasPageAnnotationsDelete(pageKey, record))?.changes,
      async undo() {
        const lastUndone = () => getDocumentHistory(getState(), pageKey).redo?.at(-1)
        const before = lastUndone()?.entryId
        await canvasHistoryBookUndo(pageKey)
        // The opposite of what was done; nothing where somebody else has done it already
        const [undone] = lastUndone()?.entryId === before ? [] : (lastUndone()?.changes ?? [])
        const now = undone?.before && getPageAnnotationMap(getState(), pageKey)?.[undone.before.annotation.id]
        return {
          add: now && !undone.after ? [now] : [],
          update: now && undone.after ? [now] : [],
          del: undone?.after && !undone.before ? [undone.after.annotation] : [],
        }
      },
      /** Shows what comes from elsewhere: a file, or the saved state. */
      show: (record: Partial<AnnotationRecord>) =>
        intents.canvasPageAnnotationSet(pageKey, normalizeAnnotation({ type: 'line', id: 'shown', ...record })),
      sync: () => canvasPageAnnotationsHashFetch(pageKey),
      syncAll: () => syncDocumentAnnotations(pageKey.documentId),
      // Also what a tab left that is no more
      isAnythingUnsent,
    }
  })
  return { tab, name, app, do: <T>(work: (own: typeof app) => T) => tab.run(() => work(app)) }
}

type Tab = Awaited<ReturnType<typeof openTab>>

const allSent = (tabs: readonly Tab[]) =>
  expect
    .poll(() => Promise.all(tabs.map((tab) => tab.do((app) => app.isAnythingUnsent()))))
    .toEqual(tabs.map(() => false))

test('two people change the same markup, and both changes stand; undo takes back no more than its own', async () => {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  await ann.do(({ add }) => add({ subject: 'Door' }))
  await allSent([ann])
  await ben.do(({ sync }) => sync())
  const [door] = Object.values(ben.app.onPage())
  expect(door).toMatchObject({ subject: 'Door', revision: 1 })

  ben.tab.isOnline = false
  await ben.do(({ edit }) => edit(door as AnnotationRecord, { stroke: '#ff0000' }))
  await ann.do(({ edit, onPage }) => edit(Object.values(onPage())[0] as AnnotationRecord, { subject: 'Gate' }))
  await allSent([ann])
  ben.tab.isOnline = true
  await allSent([ben])
  await ann.do(({ sync }) => sync())
  const both = { subject: 'Gate', stroke: '#ff0000', revision: 3 }
  expect(Object.values(ann.app.onPage())).toMatchObject([both])
  // What was joined is fetched without being asked for.
  await expect.poll(() => Object.values(ben.app.onPage())).toMatchObject([both])

  await ann.do(({ undo }) => undo())
  await allSent([ann])
  await ben.do(({ sync }) => sync())
  expect(Object.values(ben.app.onPage())).toMatchObject([{ subject: 'Door', stroke: '#ff0000' }])
})

test.each([
  { when: 'one after the other', isOffline: false, isSameBrowser: false },
  { when: 'one of them without a connection', isOffline: true, isSameBrowser: false },
  { when: 'in two windows without a connection', isOffline: true, isSameBrowser: true },
])('two write in the same text, $when, and no word is lost', async ({ isOffline, isSameBrowser }) => {
  const pageKey = await shareDocument()
  const browser = new SimulatedBrowser()
  const ann = await openTab(browser, 'ann', pageKey)
  const ben = await openTab(isSameBrowser ? browser : new SimulatedBrowser(), isSameBrowser ? 'ann' : 'ben', pageKey)
  await ann.do(({ add }) => add({ type: 'text', content: 'Door 80 left', subject: 'Ground floor' }))
  await allSent([ann])
  const sync = () => Promise.all([ann, ben].map((tab) => tab.do((app) => app.sync())))
  await sync()
  const [door] = Object.values(ben.app.onPage()) as [AnnotationRecord]

  // Both had begun before the other one ended.
  ben.tab.isOnline = !isOffline
  if (isSameBrowser) ann.tab.isOnline = false
  await ann.do(({ edit }) => edit(door, { content: 'Door 80 right', subject: 'Ground floor, east' }))
  if (!isOffline) {
    await allSent([ann])
    await sync()
  }
  await ben.do(({ edit }) => edit(door, { content: 'Door 90 left', subject: 'The ground floor' }))
  ann.tab.isOnline = ben.tab.isOnline = true
  await allSent([ann, ben])
  await sync()
  const both = { content: 'Door 90 right' }
  for (const { app } of [ann, ben]) await expect.poll(() => Object.values(app.onPage())).toMatchObject([both])

  // Each takes back only what is theirs.
  await ann.do(({ undo }) => undo())
  await allSent([ann])
  await sync()
  const benAlone = { content: 'Door 90 left' }
  for (const { app } of [ann, ben]) await expect.poll(() => Object.values(app.onPage())).toMatchObject([benAlone])
})

test('who changes the same word as somebody else has the last say, and both are given what had to go', async () => {
  const pageKey = await shareDocument()
  const [ann, ben] = [
    await openTab(new SimulatedBrowser(), 'ann', pageKey),
    await openTab(new SimulatedBrowser(), 'ben', pageKey),
  ]
  await ann.do(({ add }) => add({ type: 'text', content: 'Door 80' }))
  await allSent([ann])
  await ben.do(({ sync }) => sync())
  const [door] = Object.values(ben.app.onPage()) as [AnnotationRecord]
  ben.tab.isOnline = false
  await ben.do(({ edit }) => edit(door, { content: 'Door 90' }))
  await ann.do(({ edit }) => edit(door, { content: 'Door 100' }))
  await allSent([ann])
  ben.tab.isOnline = true
  await allSent([ben])
  await ann.do(({ sync }) => sync())
  expect(Object.values(ann.app.onPage())).toMatchObject([{ content: 'Door 90' }])
  const told = async ({ do: act }: Tab) => {
    const { getMessagesList } = await act(() => import('@/ui/toasts/toasts-slice'))
    const { getState } = await act(() => import('@/core/store/access'))
    return getMessagesList(getState())
  }
  expect(await Promise.all([ben, ann].map(told))).toEqual([['words 100'], ['words 100']])
})

/** Both begin with the same markup; `then` says what each does to it, one of them without a connection. */
async function changeAtOnce(start: Partial<AnnotationRecord>, [mine, theirs]: readonly Partial<AnnotationRecord>[]) {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  const sync = () => Promise.all([ann, ben].map((tab) => tab.do((app) => app.sync())))
  // What only the file has, each reads for themselves.
  if (start.type === 'documentReference') for (const tab of [ann, ben]) await tab.do(({ show }) => show(start))
  else await ann.do(({ add }) => add(start))
  await allSent([ann])
  await sync()
  ben.tab.isOnline = false
  for (const [tab, fields] of [
    [ann, mine],
    [ben, theirs],
  ] as const) {
    const [before] = Object.values(tab.app.onPage()) as [AnnotationRecord]
    await tab.do(({ edit }) => edit(before, fields ?? {}))
  }
  await allSent([ann])
  ben.tab.isOnline = true
  await allSent([ben])
  await sync()
  const seen = (tab: Tab) =>
    Object.values(tab.app.onPage())
      .filter(({ type }) => type !== 'documentDereference')
      .map((record) => ({ ...record, box: pathBounds(record.geometry ?? []) }))
  return { ann, ben, sync, seen }
}

const area = (left: number, right: number) => ({
  geometry: parseSvgPath(`M${left} 0L${right} 0L${right} 10L${left} 10Z`),
})
const ink = { type: 'ink', stroke: null, strokeOpacity: 0, fill: '#ff0000', fillOpacity: 1 } as const
const line = { type: 'line', geometry: parseSvgPath('M0 0L50 0') } as const
const inFile = {
  type: 'documentReference',
  referenceId: '7',
  annotation: { ...line, id: 'own', matrix: [1, 0, 0, 1, 0, 0] },
}

test.each<[string, Partial<AnnotationRecord>, Partial<AnnotationRecord>[], object]>([
  [
    'move a markup',
    line,
    [{ matrix: [1, 0, 0, 1, 100, 5] }, { matrix: [1, 0, 0, 1, 0, 70] }],
    { matrix: [1, 0, 0, 1, 100, 75] },
  ],
  [
    'rub out parts of a stroke',
    { ...ink, ...area(0, 100) },
    [area(20, 100), area(0, 80)],
    { box: { left: 20, top: 0, right: 80, bottom: 10 } },
  ],
  [
    'change a markup of the file',
    inFile as Partial<AnnotationRecord>,
    [
      { ...line, stroke: '#ff0000' },
      { ...line, subject: 'Door' },
    ],
    { type: 'line', stroke: '#ff0000', subject: 'Door' },
  ],
])('two people %s at once, and there is one, with what both did', async (_, start, changes, joined) => {
  const { ann, ben, seen } = await changeAtOnce(start, changes)
  for (const tab of [ann, ben]) await expect.poll(() => seen(tab)).toMatchObject([joined])
})

test('two people take the same thing apart at once, and its parts are there once; so is the whole when both undo it', async () => {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  await ann.do(({ add }) => add({ subject: 'whole' }))
  await allSent([ann])
  await ben.do(({ sync }) => sync())
  const atOnce = async (work: (tab: Tab) => Promise<unknown>, subjects: readonly string[]) => {
    ben.tab.isOnline = false
    for (const tab of [ann, ben]) await work(tab)
    await allSent([ann])
    ben.tab.isOnline = true
    await allSent([ben])
    for (const tab of [ann, ben]) {
      await tab.do(({ syncAll }) => syncAll())
      expect(Object.values(tab.app.onPage()).map(({ subject }) => subject)).toEqual(subjects)
    }
  }
  await atOnce(
    ({ do: inTab, app }) => {
      const parts = ['a', 'b'].map((subject) => ({ after: normalizeAnnotation({ ...line, subject }), newId: subject }))
      return inTab(({ replace }) => replace([...Object.values(app.onPage()).map((before) => ({ before })), ...parts]))
    },
    ['a', 'b'],
  )
  const undo = (tab: Tab) => tab.do((app) => app.undo())
  const remove = (tab: Tab) => tab.do((app) => app.remove(Object.values(app.onPage())[0] as AnnotationRecord))
  await atOnce(undo, ['whole'])
  for (const _ of [1, 2]) {
    await atOnce(remove, [])
    await atOnce(undo, ['whole'])
  }
  // Also one after the other
  await atOnce(remove, [])
  for (const tab of [ann, ben]) {
    await undo(tab)
    await allSent([tab])
    for (const other of [ann, ben]) await other.do(({ syncAll }) => syncAll())
    expect(Object.values(tab.app.onPage())).toMatchObject([{ subject: 'whole' }])
  }
})

test('loading again brings a device to what the server has, whatever it believes to know', async () => {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  await ann.do(({ add }) => add(line))
  const [before] = Object.values(ann.app.onPage()) as [AnnotationRecord]
  await ann.do(({ edit }) => edit(before, { matrix: [1, 0, 0, 1, 40, 0] }))
  await allSent([ann])
  const [{ revision } = before] = Object.values(ann.app.onPage())
  // Another window has saved what it knew, and this one the revision.
  await ann.do(({ show }) => show({ ...before, revision }))
  await ann.do(({ syncAll }) => syncAll())
  expect(Object.values(ann.app.onPage())).toMatchObject([{ matrix: [1, 0, 0, 1, 40, 0], revision }])
})

test('what was done to hundreds of markups at once is kept, though the window is gone a moment later', async () => {
  const pageKey = await shareDocument()
  const browser = new SimulatedBrowser()
  const ann = await openTab(browser, 'ann', pageKey)
  const lines = Array.from({ length: 320 }, () => normalizeAnnotation({ ...line, stroke: '#ff0000' }))
  await ann.do(async () =>
    (await import('./annotation-intents/page-intents')).canvasPageAnnotationsCreate(pageKey, lines),
  )
  await allSent([ann])
  ann.tab.isOnline = false
  for (const x of [10, 20]) await ann.do(({ editAll }) => editAll({ matrix: [1, 0, 0, 1, x, 0] }))
  await ann.tab.kill()
  const next = await openTab(browser, 'ann', pageKey)
  await allSent([next])
  await next.do(({ syncAll }) => syncAll())
  const seen = Object.values(next.app.onPage()).map(({ matrix, stroke }) => `${stroke} ${matrix[4]}`)
  expect([...groupedBy(seen, String)].map(([look, all]) => [look, all.length])).toEqual([['#ff0000 20', 320]])
})

test('what went to the server as its page was closed can be deleted by the next one', async () => {
  const pageKey = await shareDocument()
  const browser = new SimulatedBrowser()
  const page = new EventTarget()
  Object.assign(globalThis, {
    addEventListener: page.addEventListener.bind(page),
    removeEventListener: page.removeEventListener.bind(page),
  })
  const ann = await openTab(browser, 'ann', pageKey)
  Object.assign(globalThis, { addEventListener: undefined, removeEventListener: undefined })
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  await ann.do(({ add }) => add(line))
  await allSent([ann])
  await ann.do(({ add }) => add({ subject: 'last' }))
  ann.tab.run(() => page.dispatchEvent(new Event('pagehide')))
  await Promise.resolve()
  // All that it does from now on is lost, but for what is on its way.
  for (const database of ann.tab.openDatabases.splice(0)) database.close()
  await expect.poll(() => ben.do(({ sync, onPage }) => sync().then(() => Object.keys(onPage()).length))).toBe(2)
  await ann.tab.kill()

  const next = await openTab(browser, 'ann', pageKey)
  const last = Object.values(ben.app.onPage()).find(({ subject }) => subject === 'last') as AnnotationRecord
  await next.do(({ show }) => show(last))
  await next.do(({ remove }) => remove(last))
  await allSent([next])
  await ben.do(({ sync }) => sync())
  expect(Object.keys(ben.app.onPage())).toHaveLength(1)
})

test('a change of what somebody has deleted brings nothing back, and is no step', async () => {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  await ann.do(({ add }) => add(line))
  const [before] = Object.values(ann.app.onPage()) as [AnnotationRecord]
  await ann.do(({ remove }) => remove(before))
  await ann.do(({ edit }) => edit(before, { stroke: '#ff0000' }))
  await ann.do(({ remove }) => remove(before))
  expect(ann.app.onPage()).toEqual({})
  await ann.do(({ undo }) => undo())
  expect(Object.values(ann.app.onPage())).toMatchObject([line])
})

test('what was written into a text box without a connection stays, though somebody has deleted it meanwhile', async () => {
  const pageKey = await shareDocument()
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  for (const content of ['Door', 'Wall']) await ben.do(({ add }) => add({ type: 'text', content }))
  await allSent([ben])
  await ann.do(({ sync }) => sync())

  ben.tab.isOnline = false
  const [door, wall] = Object.values(ben.app.onPage()) as [AnnotationRecord, AnnotationRecord]
  await ben.do(({ edit }) => edit(door, { content: 'Door, 90 cm wide' }))
  await ben.do(({ edit }) => edit(wall, { stroke: '#ff0000' }))
  for (const record of Object.values(ann.app.onPage())) await ann.do(({ remove }) => remove(record))
  await allSent([ann])
  ben.tab.isOnline = true
  await allSent([ben])
  await ann.do(({ sync }) => sync())
  for (const { app } of [ann, ben])
    await expect.poll(() => Object.values(app.onPage())).toMatchObject([{ content: 'Door, 90 cm wide', revision: 1 }])
})

test('whoever has drawn on a page that somebody else has deleted meanwhile is told so', async () => {
  const pageKey = await shareDocument()
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  const told = vi.fn()
  await ben.do(async () => (await import('@/core/storage/tell-user')).setErrorDisplay(told))
  ben.tab.isOnline = false
  await ben.do(({ add }) => add())
  const other = pageOf(pageKey.documentId, 1)
  const commands = [
    { CommandType: 'AddPage', PageId: other.id, Page: other },
    { CommandType: 'DeletePage', PageId: pageKey.pageId, CurrentRevision: 1 },
  ]
  await personOf('ann')('POST', `/api/v1/documents/${pageKey.documentId}/pages`, { commands })
  ben.tab.isOnline = true
  await allSent([ben])
  await vi.waitFor(() => expect(told).toHaveBeenCalled())
  expect(told.mock.calls).toEqual([[expect.stringContaining('was deleted meanwhile'), expect.anything()]])
})

const roleRoute = (documentId: string) => `/api/v1/documents/${documentId}/users/${idOf('ben')}`

test.each([
  {
    what: 'lies in the trash',
    close: (id: string) => personOf('ann')('DELETE', `/api/v1/documents/${id}`),
    open: (id: string) => personOf('ann')('POST', `/api/v1/documents/${id}/restore`),
  },
  {
    what: 'may only be read',
    close: (id: string) => personOf('ann')('POST', roleRoute(id), { role: 'Reader' }),
    open: (id: string) => personOf('ann')('POST', roleRoute(id), { role: 'Collaborator' }),
  },
  {
    what: 'lies on a full disk',
    close: async () => {
      const body = `language plpgsql as 'begin raise disk_full; end'`
      await sql.raw(`create function no_room() returns trigger ${body}`).execute(server.db)
      await sql`create trigger no_room before insert on markups execute function no_room()`.execute(server.db)
    },
    open: () => sql`drop function no_room cascade`.execute(server.db),
  },
])('work for a document that $what waits until it takes that again', async ({ close, open }) => {
  const pageKey = await shareDocument()
  const ben = await openTab(new SimulatedBrowser(), 'ben', pageKey)
  const { onDocumentRefusal, sendAgainTo } = await ben.do(() => import('./command-queue'))
  const refused = vi.fn()
  onDocumentRefusal(refused)
  await close(pageKey.documentId)
  await ben.do(({ add }) => add({ subject: 'Window' }))
  await vi.waitFor(() => expect(refused).toHaveBeenCalledOnce())
  expect(await ben.do((app) => app.isAnythingUnsent())).toBe(true)

  await open(pageKey.documentId)
  ben.do(() => sendAgainTo(pageKey.documentId))
  await allSent([ben])
  const ann = await openTab(new SimulatedBrowser(), 'ann', pageKey)
  await ann.do(({ sync }) => sync())
  expect(Object.values(ann.app.onPage())).toMatchObject([{ subject: 'Window' }])
})

/** Random, and the same every time */
function createDice(seed: number) {
  let state = seed
  return (sides: number): number => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return Math.floor((state / 2 ** 31) * sides)
  }
}

/** Each person changes a property of their own, so the end can be foretold. */
const FIELDS = { ann: 'subject', ben: 'content', cem: 'groupId' } as const

test.each([1, 2, 3])(
  'nobody loses anything, whatever happens to connections, tabs and the server (%i)',
  async (seed) => {
    const roll = createDice(seed)
    const pageKey = await shareDocument()
    const browsers = { ann: new SimulatedBrowser(), ben: new SimulatedBrowser(), cem: new SimulatedBrowser() }
    const open = (name: keyof typeof FIELDS) => openTab(browsers[name], name, pageKey)
    let tabs = [await open('ann'), await open('ann'), await open('ben'), await open('cem')]
    /** What should be there in the end; nothing for what somebody has deleted */
    const expected = new Map<string, Partial<AnnotationRecord> | undefined>()
    /** Two have taken back the same deletion, and one of them has deleted it again: the server may hear either last. */
    const contested = new Set<string>()

    async function act(tab: Tab) {
      const own = FIELDS[tab.name as keyof typeof FIELDS]
      const records = Object.values(tab.app.onPage())
      const chosen = records[roll(records.length)]
      const what = roll(10)
      const changes = await tab.do(async ({ add, edit, remove, undo, sync, syncAll }) => {
        if (!chosen || what < 3) return add({ [own]: `new ${roll(1000)}` })
        if (what < 7) return edit(chosen, { [own]: `edited ${roll(1000)}` })
        if (what < 8) return remove(chosen)
        // What is left after an undo depends on what Ann's other window has written meanwhile.
        if (what < 9 && tab.name !== 'ann') return undo()
        await (roll(2) === 0 ? sync() : syncAll()).catch(() => undefined)
        return undefined
      })
      for (const { id, ...record } of changes?.add ?? []) {
        if (expected.has(id)) contested.add(id)
        expected.set(id, record)
      }
      for (const { id, [own]: value } of changes?.update ?? []) {
        // Nobody can bring back what was deleted by changing it.
        if (expected.get(id)) expected.set(id, { ...expected.get(id), [own]: value })
      }
      for (const { id } of changes?.del ?? []) expected.set(id, undefined)
    }

    for (let step = 0; step < 120; step++) {
      const tab = tabs[roll(tabs.length)] as Tab
      const accident = roll(20)
      if (accident === 0)
        for (const { tab: other } of tabs) if (other.browser === tab.tab.browser) other.isOnline = !other.isOnline
      if (accident === 1) {
        await tab.tab.kill()
        tabs = [...tabs.filter((other) => other !== tab), await open(tab.name as keyof typeof FIELDS)]
      } else await act(tab)
      if (step === 60) await server.restart(async () => act(tabs[0] as Tab))
      // Time goes by, for some of it to be sent meanwhile.
      if (roll(4) === 0) await new Promise((resolve) => setTimeout(resolve, roll(400)))
    }
    for (const { tab } of tabs) tab.isOnline = true
    await allSent(tabs)
    // Some kinds of nothing are another one after their way to the server.
    const texts = (record: Partial<AnnotationRecord>) =>
      Object.values(FIELDS).map((field) => record[field] || undefined)
    const shown = async (tab: Tab) => {
      await tab.do(({ syncAll }) => syncAll())
      const foretold = Object.values(tab.app.onPage()).filter(({ id }) => !contested.has(id))
      return Object.fromEntries(
        foretold.map((record) => {
          // What two windows of one person wrote at the same time stands side by side.
          const wanted = texts(expected.get(record.id) ?? {})
          return [
            record.id,
            texts(record).map((text, place) => (wanted[place] && text?.includes(wanted[place]) ? wanted[place] : text)),
          ]
        }),
      )
    }
    const wanted = Object.fromEntries(
      [...expected].flatMap(([id, record]) => (record && !contested.has(id) ? [[id, texts(record)]] : [])),
    )
    for (const tab of tabs) expect(await shown(tab)).toEqual(wanted)
    expect(Object.keys(wanted).length).toBeGreaterThan(10)
  },
)
