import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { createKeyValueStore } from '../storage/key-value-store'
import type { AppStore, Persistor, StoreAction } from './access'
import { createLegacyRootState, registerStartValue } from './intents'
import { joinChanges } from './join-changes'
import { createPersistor } from './persistence'
import { rootReducer } from './reducers'
import type { RootState } from './root-state'
import { STATE_VERSION } from './saved-versions'
import { type Reach, resolvePersist, setRules } from './state-rules'
import './ui-state'

type Tree = Record<string, unknown>
type Pages = Record<string, Record<string, Record<string, unknown>>>

/** One tab of the browser: a store of its own over the database that all tabs share. */
interface Tab {
  get: (key: string) => unknown
  set: (key: string, value: unknown) => void
  setMarkup: (page: string, id: string, value: unknown) => void
  persistor: Persistor
}

let databaseName = ''
let openTabs: Persistor[] = []
const tellUser = vi.fn()

const modules = { createKeyValueStore, createLegacyRootState, createPersistor, resolvePersist, rootReducer, setRules }
type Modules = typeof modules

async function openTab(state: Tree = {}, code: Modules = modules): Promise<Tab> {
  let current = { ...code.createLegacyRootState(), ...state } as RootState
  // Messages stand in the state, like everything on the screen.
  tellUser.mockImplementation((message) => {
    current = { ...current, messages: [message] } as unknown as RootState
  })
  const listeners = new Set<() => void>()
  const dispatch = (action: StoreAction) => {
    current = code.rootReducer(current, action)
    for (const listener of listeners) listener()
  }
  const store = {
    getState: () => current,
    dispatch,
    subscribe: (listener: () => void) => listeners.add(listener),
  } as unknown as AppStore
  const persistor = code.createPersistor(store, code.createKeyValueStore(databaseName))
  openTabs.push(persistor)
  await persistor.start()
  const get = (key: string) => (current as unknown as Tree)[key]
  const set = (key: string, value: unknown) => {
    current = { ...current, [key]: value }
  }
  return {
    get,
    set,
    setMarkup(page, id, value) {
      const pages = (get('canvasAnnotationsCollection') ?? {}) as Pages
      const document = pages.doc ?? {}
      set('canvasAnnotationsCollection', {
        ...pages,
        doc: { ...document, [page]: { ...document[page], [id]: value } },
      })
    },
    persistor,
  }
}

function declareKeys(code: Modules, reach: Reach, ...keys: string[]): void {
  for (const key of keys) code.setRules(key, code.resolvePersist<unknown>(true, undefined), reach)
}

/** A tab that can be closed: a frame loads all modules anew. */
async function openFrame(): Promise<{ tab: Tab; code: Modules; close: () => void }> {
  const frame = document.body.appendChild(document.createElement('iframe'))
  const load = (path: string) =>
    (frame.contentWindow as unknown as typeof globalThis).eval(`import('/src/core/${path}.ts')`) as Promise<Modules>
  const paths = ['storage/key-value-store', 'store/persistence', 'store/reducers', 'store/intents', 'store/state-rules']
  const code: Modules = Object.assign({}, ...(await Promise.all(paths.map(load))))
  declareKeys(code, 'window', ...KEYS)
  const tab = await openTab({}, code)
  return { tab, code, close: () => frame.remove() }
}

const readRecords = () =>
  createKeyValueStore(databaseName).transaction((records) => records.getAll()) as Promise<
    { key: string[]; text: string }[]
  >
const kindsOfRecords = async () => [...new Set((await readRecords()).map(({ key }) => key[0]))]
const told = () => tellUser.mock.calls.map(([message]) => message)
const textsLeftOutside = () => Object.keys(localStorage).filter((key) => key.startsWith(databaseName))
const join = () => joinChanges(createKeyValueStore(databaseName))
const writeRecord = (record: unknown) =>
  createKeyValueStore(databaseName).transaction((records) => records.put(record), 'readwrite')

// As in the application: the markups of all documents must replace it when they are loaded.
registerStartValue('canvasAnnotationsCollection', null, { persist: true, reach: 'window' })
const KEYS = ['canvasAnnotationsCollection', 'canvasCurrentTool', 'canvasTabs', 'canvasTools', 'currentUser']
KEYS.push('a', 'b', 'gone', 'list')
declareKeys(modules, 'window', ...KEYS)
setRules('authToken', undefined, 'window')
setRules('messages', undefined, 'window')

beforeEach(() => {
  databaseName = `test-${Math.random()}`
  tellUser.mockClear()
  setErrorDisplay(tellUser)
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  for (const persistor of openTabs) persistor.stop()
  openTabs = []
  vi.restoreAllMocks()
  indexedDB.deleteDatabase(databaseName)
})

describe('the saved state', () => {
  it('comes back, without what concerns one visit only', async () => {
    const tab = await openTab()
    tab.set('canvasCurrentTool', 'ink')
    tab.set('authToken', 'secret')
    tab.set('messages', { list: ['a'] })
    tab.set('ui', { showUtilityBar: false, navOpen: true })
    await tab.persistor.flush()

    const next = await openTab()
    expect([next.get('canvasCurrentTool'), next.get('ui')]).toMatchObject([
      'ink',
      { showUtilityBar: false, navOpen: false, canvas: true },
    ])
    expect(JSON.stringify(await readRecords())).not.toMatch(/secret|navOpen|messages/)
    expect(next.get('_persist')).toEqual({ version: STATE_VERSION, rehydrated: true })
  })

  it('is written only where it changed', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', 1)
    tab.setMarkup('page2', 'b', 1)
    await tab.persistor.flush()
    const put = vi.spyOn(IDBObjectStore.prototype, 'put')
    tab.setMarkup('page2', 'b', 2)
    await tab.persistor.flush()
    expect(put.mock.calls).toEqual([
      [
        expect.objectContaining({
          key: ['left', expect.any(String), 'canvasAnnotationsCollection', 'doc', 'page2'],
          text: '{"within":{"b":{"value":2}}}',
        }),
      ],
    ])
    put.mockClear()
    await tab.persistor.flush()
    expect(put).not.toHaveBeenCalled()
  })

  it('loses records that go from the state', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', 1)
    await tab.persistor.flush()
    tab.set('canvasAnnotationsCollection', {})
    await tab.persistor.flush()
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({})
  })

  it('yields to what changed while it was loaded', async () => {
    const tab = await openTab()
    const { ui } = createLegacyRootState()
    tab.set('ui', { ...ui, narrowNav: true })
    tab.set('currentUser', { id: 'before', lastName: 'Old' })
    await tab.persistor.flush()
    const next = await openTab({ ui: { ...ui, noNav: true }, currentUser: { id: 'now' } })
    expect(next.get('ui')).toEqual({ ...ui, narrowNav: true, noNav: true })
    expect(next.get('currentUser')).toEqual({ id: 'now' })
  })

  it.each(['database', 'local storage'])(
    'is split once from the one text of earlier versions in the %s',
    async (place) => {
      const text = JSON.stringify({
        canvasCurrentTool: '"ink"',
        canvasAnnotationsCollection: '{"doc":{"page1":{"a":1}}}',
        _persist: '{"version":0,"rehydrated":true}',
      })
      if (place === 'database') await writeRecord({ key: 'persist:root', value: text })
      else localStorage.setItem('persist:root', text)
      const tab = await openTab()
      expect(tab.get('canvasCurrentTool')).toBe('ink')
      await tab.persistor.flush()
      expect(localStorage.getItem('persist:root')).toBeNull()
      await join()
      expect((await readRecords()).map(({ key }) => key)).toEqual([
        ['state', '_persist'],
        ['state', 'canvasAnnotationsCollection', 'doc', 'page1'],
        ['state', 'canvasCurrentTool'],
      ])
    },
  )

  it('is the same after changes were joined into their records, which happens when there are many', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', { id: 'a', x: 1 })
    tab.setMarkup('page1', 'b', { id: 'b' })
    tab.set('gone', { a: 1 })
    tab.set('list', [1])
    await tab.persistor.flush()
    await join()
    tab.setMarkup('page1', 'a', { id: 'a', x: 2 })
    tab.setMarkup('page1', 'b', undefined)
    tab.set('gone', undefined)
    tab.set('list', [2])
    const many = Object.fromEntries(Array.from({ length: 250 }, (_, index) => [`id${index}`, 'x'.repeat(20_000)]))
    const { doc } = tab.get('canvasAnnotationsCollection') as Pages
    tab.set('canvasAnnotationsCollection', { doc: { ...doc, page2: many } })
    await tab.persistor.flush()
    await vi.waitFor(async () => expect(await kindsOfRecords()).toEqual(['backup', 'state']))
    const next = await openTab()
    expect(next.get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { a: { id: 'a', x: 2 } }, page2: many } })
    expect([next.get('gone'), next.get('list')]).toEqual([undefined, [2]])
  })

  it('goes when it is purged; later changes are saved again', async () => {
    const tab = await openTab()
    tab.set('a', 1)
    await tab.persistor.flush()
    await tab.persistor.purge()
    expect((await readRecords()).filter(({ key }) => key.at(-1) !== '_persist')).toEqual([])
    tab.set('b', 2)
    await tab.persistor.flush()
    await join()
    expect((await readRecords()).map(({ text }) => text)).toEqual([JSON.stringify({ version: STATE_VERSION }), '2'])
  })
})

describe('what is to be forgotten', () => {
  const withoutSecrets = (state: RootState) => {
    const { doc, secret: _gone, ...others } = state.canvasAnnotationsCollection as unknown as Pages
    return { ...state, currentUser: null, canvasAnnotationsCollection: { ...others, ...(doc && { doc }) } } as never
  }
  const setSecret = (tab: Tab, page: string) =>
    tab.set('canvasAnnotationsCollection', {
      ...(tab.get('canvasAnnotationsCollection') as Pages),
      secret: { [page]: { a: 'hidden' } },
    })

  it('goes with all earlier values, copies and what other tabs had of it; all else stays, also what only they have', async () => {
    const [tab, other] = [await openTab(), await openTab()]
    tab.set('currentUser', { id: 'hidden' })
    setSecret(tab, 'page1')
    await tab.persistor.flush()
    await join()
    tab.set('currentUser', { id: 'hidden', email: 'hidden' })
    await tab.persistor.flush()
    await join()
    await writeRecord({ key: ['aside', 'x', 'currentUser'], text: 'hidden' })
    other.setMarkup('page1', 'b', 'drawn in the other tab')
    setSecret(other, 'page2')
    await other.persistor.flush()
    localStorage.setItem(
      `${databaseName}:left:x:1`,
      JSON.stringify([{ key: ['left', 'x:1', 'a'], text: '{"value":"of a closed page"}', leftAt: 1 }]),
    )
    tab.setMarkup('page1', 'a', 'not saved yet')

    await tab.persistor.forget(withoutSecrets)
    for (const later of [false, true]) {
      if (later) tab.setMarkup('page2', 'c', 'later')
      await tab.persistor.flush()
      expect(JSON.stringify([await readRecords(), { ...localStorage }])).not.toMatch(/hidden|secret/)
    }
    expect(textsLeftOutside()).toEqual([])
    const next = await openTab()
    expect([next.get('a'), next.get('canvasAnnotationsCollection')]).toEqual([
      'of a closed page',
      { doc: { page1: { a: 'not saved yet', b: 'drawn in the other tab' }, page2: { c: 'later' } } },
    ])
  })

  it('is all there still, with everything else, when the browser ends in the middle', async () => {
    const tab = await openTab()
    tab.set('currentUser', { id: 'hidden' })
    tab.setMarkup('page1', 'a', 1)
    await tab.persistor.flush()
    const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('Ended', 'AbortError')
    })
    await expect(tab.persistor.forget(withoutSecrets)).rejects.toThrow('Ended')
    put.mockRestore()
    expect(tab.get('currentUser')).toBeNull()
    const next = await openTab()
    expect([next.get('currentUser'), next.get('canvasAnnotationsCollection')]).toEqual([
      { id: 'hidden' },
      { doc: { page1: { a: 1 } } },
    ])
  })
})

describe('two tabs', () => {
  it('keep what each of them drew on one page, save after save', async () => {
    const [first, second] = [await openTab(), await openTab()]
    first.setMarkup('page1', 'a', 'first')
    await first.persistor.flush()
    second.setMarkup('page1', 'b', 'second')
    await second.persistor.flush()
    await join()
    second.setMarkup('page1', 'c', 'second')
    await second.persistor.flush()
    first.setMarkup('page1', 'a', 'changed')
    await first.persistor.flush()
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({
      doc: { page1: { a: 'changed', b: 'second', c: 'second' } },
    })
  })

  it('write only what has changed of thousands, and leave deleted what the other one deleted', async () => {
    const start = await openTab()
    const shape = 'x'.repeat(1000)
    const ids = Array.from({ length: 250 }, (_, index) => `id${index}`)
    const markups = (x: number) => Object.fromEntries(ids.map((id) => [id, { id, x, shape }]))
    start.set('canvasAnnotationsCollection', { doc: { page1: markups(0) } })
    await start.persistor.flush()
    await join()
    const [first, second] = [await openTab(), await openTab()]
    second.setMarkup('page1', 'id7', undefined)
    await second.persistor.flush()
    first.set('canvasAnnotationsCollection', { doc: { page1: markups(1) } })
    first.set('a', { step: { changes: markups(2) } })
    await first.persistor.flush()
    const written = (await readRecords()).filter(({ key }) => key[0] === 'left')
    const sizeOf = (name: string) =>
      written.filter(({ key }) => key[2] === name).reduce((sum, { text }) => sum + text.length, 0)
    expect(sizeOf('canvasAnnotationsCollection')).toBeLessThan(20_000)
    expect(Math.max(...written.map(({ text }) => text.length))).toBeLessThan(120_000)
    const next = await openTab()
    const { id7: _deleted, ...rest } = markups(1)
    expect(next.get('canvasAnnotationsCollection')).toEqual({ doc: { page1: rest } })
    expect(next.get('a')).toEqual({ step: { changes: markups(2) } })
  })

  it('do not delete what the other one wrote', async () => {
    const start = await openTab()
    start.setMarkup('page1', 'a', 1)
    await start.persistor.flush()
    const [first, second] = [await openTab(), await openTab()]
    second.setMarkup('page1', 'b', 2)
    await second.persistor.flush()
    first.set('canvasAnnotationsCollection', {})
    await first.persistor.flush()
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { b: 2 } } })
  })

  it('do not delete it either after they have written to the same page', async () => {
    const [first, second] = [await openTab(), await openTab()]
    second.setMarkup('page1', 'b', 'second')
    await second.persistor.flush()
    first.setMarkup('page1', 'a', 'first')
    await first.persistor.flush()
    first.set('canvasAnnotationsCollection', {})
    await first.persistor.flush()
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { b: 'second' } } })
  })
})

describe('a screen whose code comes late', () => {
  it('finds what was saved, and what another window has changed since', async () => {
    // Named anew each time: a root key can't be forgotten.
    const [late, own] = [`late${Math.random()}`, `own${Math.random()}`]
    const { tab: other, code, close } = await openFrame()
    declareKeys(code, 'windows', late)
    declareKeys(code, 'window', own)
    for (const key of [late, own]) other.set(key, { a: 1 })
    await other.persistor.flush()
    const here = await openTab()
    other.set(late, { a: 2, b: { c: 1 } })
    other.set(own, { a: 2 })
    await other.persistor.flush()
    await vi.waitFor(() => expect(here.get(late)).toEqual({ a: 2, b: { c: 1 } }))
    expect(here.get(own)).toEqual({ a: 1 })
    // Nobody here has anything to save of it.
    const put = vi.spyOn(IDBObjectStore.prototype, 'put')
    await here.persistor.flush()
    expect(put.mock.calls.filter(([record]) => JSON.stringify(record).includes(late))).toEqual([])
    close()
  })
})

describe('trouble', () => {
  it('finds changes and values of the wrong shape: all else opens, they are set aside, and the user hears of it', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', 1)
    tab.set('canvasTools', { ink: 1 })
    tab.set('ui', { ...createLegacyRootState().ui, narrowNav: true })
    await tab.persistor.flush()
    await join()
    const wrong = ['5', 'null', '{"within":5}', '{"within":{"a":null}}', '{"gone":7}', '[]', '{}']
    for (const [index, text] of wrong.entries()) {
      await writeRecord({ key: ['left', `x${index}`, 'canvasTools'], text, leftAt: index })
    }
    await writeRecord({ key: ['left', 'x'], text: '{"value":1}', leftAt: 1 })
    await writeRecord({ key: ['state', 'ui'], text: '{"narrowNav":true,"noNav":"x"}' })
    localStorage.setItem(`${databaseName}:left:x`, '[5,null,{"key":7},{"key":["left","y","canvasTools"],"text":"{}"}]')

    const next = await openTab()
    expect([next.get('canvasAnnotationsCollection'), next.get('canvasTools'), next.get('ui')]).toMatchObject([
      { doc: { page1: { a: 1 } } },
      { ink: 1 },
      { narrowNav: true, noNav: false },
    ])
    expect(told()).toEqual([expect.stringMatching(/tools.*left out of: settings/)])
    await next.persistor.flush()
    expect((await readRecords()).filter(({ key }) => key[0] === 'aside')).toHaveLength(wrong.length + 2)
    tellUser.mockClear()
    await openTab()
    expect(tellUser).not.toHaveBeenCalled()
  })

  /** Another tab writes something large. */
  async function occupyDatabase(): Promise<() => void> {
    let isOver = false
    await new Promise<void>((resolve) => {
      void createKeyValueStore(databaseName).transaction(async (records) => {
        while (!isOver) await records.get('nothing').then(() => resolve())
      }, 'readwrite')
    })
    return () => {
      isOver = true
    }
  }

  it('closes a tab with a stroke on its way while the database is busy: the next one finds it', async () => {
    const { tab, close } = await openFrame()
    tab.setMarkup('page1', 'a', 1)
    tab.set('gone', true)
    await tab.persistor.flush()
    const release = await occupyDatabase()
    tab.setMarkup('page1', 'b', 2)
    void tab.persistor.flush()
    tab.setMarkup('page1', 'c', 3)
    tab.set('gone', undefined)
    close()
    release()

    const next = await openTab()
    expect(next.get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { a: 1, b: 2, c: 3 } } })
    expect(next.get('gone')).toBeUndefined()
    await next.persistor.flush()
    expect(textsLeftOutside()).toEqual([])
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { a: 1, b: 2, c: 3 } } })
  })

  async function closeUnsaved(...tabs: Tab[]): Promise<void> {
    const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('The page is gone', 'InvalidStateError')
    })
    dispatchEvent(new Event('pagehide'))
    for (const { persistor } of tabs) persistor.stop()
    await Promise.allSettled(tabs.map(({ persistor }) => persistor.flush()))
    put.mockRestore()
  }

  it('closes a tab that knows an older state of a page: only what it changed itself is taken over', async () => {
    const first = await openTab()
    first.setMarkup('page1', 'moved', { id: 'moved', x: 1, color: 'red' })
    first.setMarkup('page1', 'erased', { id: 'erased' })
    first.setMarkup('page1', 'erased, then changed', { id: 'erased, then changed', x: 1 })
    await first.persistor.flush()
    const second = await openTab()
    const { moved } = (first.get('canvasAnnotationsCollection') as Pages).doc?.page1 ?? {}
    first.set('canvasAnnotationsCollection', { doc: { page1: { moved: { ...(moved as object), x: 2 } } } })
    await first.persistor.flush()

    second.setMarkup('page1', 'new', { id: 'new' })
    second.setMarkup('page1', 'moved', { id: 'moved', x: 1, color: 'blue' })
    second.setMarkup('page1', 'erased, then changed', { id: 'erased, then changed', x: 2 })
    await closeUnsaved(second)
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({
      doc: {
        page1: {
          moved: { id: 'moved', x: 2, color: 'blue' },
          new: { id: 'new' },
          'erased, then changed': { id: 'erased, then changed', x: 2 },
        },
      },
    })
  })

  it('closes two tabs at once: what each of them changed last is found', async () => {
    const [first, second] = [await openTab(), await openTab()]
    first.setMarkup('page1', 'a', { color: 'red', points: [1] })
    first.setMarkup('page1', 'b', 1)
    await first.persistor.flush()
    second.setMarkup('page1', 'c', 1)
    await second.persistor.flush()
    first.setMarkup('page1', 'a', { color: 'red', points: [1, 2] })
    second.setMarkup('page1', 'c', 2)
    await closeUnsaved(first, second)
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({
      doc: { page1: { a: { color: 'red', points: [1, 2] }, b: 1, c: 2 } },
    })
  })

  it('damages a record: the last good one comes back, and the user hears of it', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', 1)
    tab.setMarkup('page2', 'b', 1)
    tab.set('canvasTabs', { entries: [1] })
    tab.set('canvasTools', { ink: 1 })
    await tab.persistor.flush()
    await join()
    tab.setMarkup('page1', 'a', 2)
    await tab.persistor.flush()
    await join()
    await writeRecord({ key: ['state', 'canvasAnnotationsCollection', 'doc', 'page1'], version: 'x', text: '{"a":' })
    await writeRecord({ key: ['state', 'canvasTabs'], version: 'x', text: '' })
    await writeRecord({ key: ['left', 'x', 'canvasTools'], text: '{"val', leftAt: 1 })

    const third = await openTab()
    expect(third.get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { a: 1 }, page2: { b: 1 } } })
    expect([third.get('canvasTabs'), third.get('canvasTools')]).toEqual([undefined, { ink: 1 }])
    expect(told()).toEqual([expect.stringMatching(/before your last changes: markups, tools.*Lost: open tabs/)])
    expect(third.get('messages')).toEqual(told())
    await third.persistor.flush()
    tellUser.mockClear()
    await openTab()
    expect(tellUser).not.toHaveBeenCalled()
  })

  it('damages a record that the page writes anew at once: the new value stays', async () => {
    const tab = await openTab()
    tab.set('canvasTabs', { entries: [1] })
    await tab.persistor.flush()
    await join()
    await writeRecord({ key: ['state', 'canvasTabs'], version: 'x', text: '{' })
    const next = await openTab({ canvasTabs: { entries: [2] } })
    await next.persistor.flush()
    expect((await openTab()).get('canvasTabs')).toEqual({ entries: [2] })
  })

  it('hides a tab in mid-write: what it leaves behind goes once all is saved', async () => {
    const tab = await openTab()
    tab.setMarkup('page1', 'a', 1)
    const saving = tab.persistor.flush()
    dispatchEvent(new Event('pagehide'))
    expect(textsLeftOutside()).toHaveLength(1)
    await saving
    await tab.persistor.flush()
    expect(textsLeftOutside()).toEqual([])
  })

  it("clears the browser's data while a document is open: its markups are saved anew", async () => {
    const opened = vi.spyOn(IDBFactory.prototype, 'open')
    const tab = await openTab()
    const [{ value: request } = {}] = opened.mock.results
    tab.setMarkup('page1', 'a', 1)
    await tab.persistor.flush()
    const connection: IDBDatabase = request.result
    connection.close()
    indexedDB.deleteDatabase(databaseName)
    connection.dispatchEvent(new Event('close'))
    tab.setMarkup('page1', 'b', 1)
    await tab.persistor.flush()
    expect((await openTab()).get('canvasAnnotationsCollection')).toEqual({ doc: { page1: { a: 1, b: 1 } } })
  })

  it('fills the disk: the last good state stays, the user is told once, and the changes are saved later', async () => {
    const asksBeforeLeaving = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
    const tab = await openTab()
    tab.set('a', 1)
    await tab.persistor.flush()
    const fail = () => {
      throw new DOMException('Full', 'QuotaExceededError')
    }
    const full = [
      vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(fail),
      vi.spyOn(Storage.prototype, 'setItem').mockImplementation(fail),
    ]
    tab.set('a', 2)
    dispatchEvent(new Event('pagehide'))
    await expect(tab.persistor.flush()).rejects.toThrow('Full')
    expect(told()).toEqual([expect.stringContaining('no space left')])
    expect((await openTab()).get('a')).toBe(1)
    expect(asksBeforeLeaving()).toBe(true)
    for (const mock of full) mock.mockRestore()
    await tab.persistor.flush()
    expect((await openTab()).get('a')).toBe(2)
    expect(asksBeforeLeaving()).toBe(false)
  })
})
