import 'fake-indexeddb/auto'
import { forceCloseDatabase } from 'fake-indexeddb'
import { unwrap } from 'idb'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const reload = vi.fn()
let page: EventTarget

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  vi.resetModules()
  page = Object.assign(new EventTarget(), { location: { reload } })
  vi.stubGlobal('window', page)
})
afterEach(() => {
  reload.mockClear()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** As after a minute in the background */
async function loseDatabase({ vendor = 'Apple Computer, Inc.', isLostForGood = true, isPrivate = false } = {}) {
  vi.stubGlobal('navigator', { vendor })
  const [{ createConnection }, { areDatabasesLasting, renewWhenLost }] = await Promise.all([
    import('../storage/database-connection'),
    import('./page-renewal'),
  ])
  if (isPrivate) {
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('No blobs here', 'DataCloneError')
    })
  }
  renewWhenLost()
  if (vendor.includes('Apple') && !isPrivate) await vi.waitFor(() => expect(areDatabasesLasting()).toBe(true))
  const connection = createConnection('notes', 1)
  const database = await connection.open()
  const dropped = vi.fn()
  connection.onDropped(dropped)
  vi.setSystemTime(Date.now() + 60_000)
  const lose = () => {
    if (isLostForGood) {
      vi.spyOn(indexedDB, 'open').mockImplementation(() => {
        throw new DOMException('Connection lost', 'UnknownError')
      })
    }
    forceCloseDatabase(unwrap(database) as never)
  }
  return { lose, dropped }
}

it('loads the page again once all is sent', async () => {
  const { lose } = await loseDatabase()
  let isSending = true
  page.addEventListener('beforeunload', (event) => isSending && event.preventDefault())
  lose()
  await vi.advanceTimersByTimeAsync(5000)
  expect(reload).not.toHaveBeenCalled()
  isSending = false
  await vi.advanceTimersByTimeAsync(5000)
  expect(reload).toHaveBeenCalledTimes(1)
})

it('stays where somebody is at work', async () => {
  const { lose } = await loseDatabase()
  page.dispatchEvent(new Event('pointerdown'))
  lose()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(reload).not.toHaveBeenCalled()
})

it('keeps a private window, whose databases are empty by then', async () => {
  const { lose } = await loseDatabase({ isPrivate: true })
  lose()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(reload).not.toHaveBeenCalled()
})

it.each([
  ['in other browsers', { vendor: 'Google Inc.' }],
  ['where only its data was cleared', { isLostForGood: false }],
])('stays %s, and saves all anew', async (_where, how) => {
  const { lose, dropped } = await loseDatabase(how)
  lose()
  await vi.waitFor(() => expect(dropped).toHaveBeenCalled())
  await vi.advanceTimersByTimeAsync(5000)
  expect(reload).not.toHaveBeenCalled()
})
