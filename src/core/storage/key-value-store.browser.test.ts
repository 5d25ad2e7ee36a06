import { afterEach, expect, it, vi } from 'vitest'
import { createKeyValueStore, type KeyValueRecord } from './key-value-store'

const { valKeyIndex } = createKeyValueStore
const names: string[] = []
function newName() {
  const name = `test-${Math.random()}`
  names.push(name)
  return name
}

afterEach(() => {
  vi.restoreAllMocks()
  for (const name of names.splice(0)) indexedDB.deleteDatabase(name)
})

it('keeps values by key', async () => {
  const store = createKeyValueStore<number>(newName())
  await Promise.all([store.set('a', 1), store.set('c', 3)])
  const records = await store.getAll(['a', 'b', 'c'])
  expect(records.map((record) => record?.val)).toEqual([1, undefined, 3])
  expect([await store.get('b'), await store.has('a'), await store.has('b')]).toEqual([undefined, true, false])
  expect(await store.getAllKeys()).toEqual(['a', 'c'])
  await store.delAll(['a', 'b'])
  expect(await store.getAllKeys()).toEqual(['c'])
  await store.clear()
  expect(await store.getAllKeys()).toEqual([])
})

it('adds an index in a later version, and keeps it in the one after', async () => {
  const name = newName()
  await createKeyValueStore(name).set('a', { documentId: 'x' })
  for (const version of [2, 3]) {
    const store = createKeyValueStore<{ documentId: string }>(name, { version, upgrade: valKeyIndex('documentId') })
    const found: KeyValueRecord<{ documentId: string }>[] = await store.transaction((records) =>
      records.index('documentId').getAll('x'),
    )
    expect(found.map(({ key }) => key)).toEqual(['a'])
  }
})

it('reports a write as done only when the browser has it safe', async () => {
  const store = createKeyValueStore(newName())
  await store.set('a', 'old')
  const put = IDBObjectStore.prototype.put
  // A disk that turns out to be full when everything has been handed over.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, record) {
    const request = put.call(this, record)
    request.addEventListener('success', () => this.transaction.abort())
    return request
  })
  await expect(store.set('a', 'new')).rejects.toThrow()
  expect((await store.get('a'))?.val).toBe('old')
})

it('tells the user once that a database can not be set up', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const store = createKeyValueStore(newName(), {
    upgrade() {
      throw new Error('broken')
    },
  })
  const failures = await Promise.allSettled([store.get('a'), store.set('a', 1)])
  expect(failures.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  await expect(store.has('a')).rejects.toThrow()
  expect(log.mock.calls).toEqual([[expect.stringContaining('Unable to set up test-')]])
})

it('opens as soon as there is room on the disk again', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const store = createKeyValueStore<number>(newName())
  const open = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await expect(store.set('a', 1)).rejects.toThrow()
  await expect(store.get('a')).rejects.toThrow()
  expect(log.mock.calls).toEqual([[expect.stringContaining('keep this page open')]])
  open.mockRestore()
  await store.set('a', 2)
  expect((await store.get('a'))?.val).toBe(2)
})

it('answers with an empty value when errors are wrapped', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const store = createKeyValueStore(newName(), { wrapErrors: true })
  await store.set('a', 1)
  vi.spyOn(IDBObjectStore.prototype, 'count').mockImplementation(() => {
    throw new Error('broken')
  })
  expect(await store.has('a')).toBe(false)
})
