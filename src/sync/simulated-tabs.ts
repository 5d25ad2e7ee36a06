import { AsyncLocalStorage } from 'node:async_hooks'
import * as databases from 'fake-indexeddb'
import { vi } from 'vitest'

// Several tabs of several browsers in one process. Each tab has modules of its own, and whatever they call belongs to it,
// also after a timer or an answer: databases, locks and messages reach the tabs of the same browser alone.

interface LockRequest {
  readonly tab: SimulatedTab
  readonly grant: () => void
}

export class SimulatedBrowser {
  readonly databases = new databases.IDBFactory()
  readonly channels = new Map<string, Set<SimulatedChannel>>()
  readonly locks = new Map<string, LockRequest[]>()
}

export class SimulatedTab {
  isAlive = true
  isOnline = true
  readonly openDatabases: IDBDatabase[] = []
  constructor(readonly browser: SimulatedBrowser) {}

  /** Imports modules, or uses them, as this tab. */
  readonly run = <T>(work: () => T): T => current.run(this, work)

  /** As a crash does, once the databases have what they were given: nothing is sent or stored any more. */
  async kill(): Promise<void> {
    for (const database of this.openDatabases) {
      const last = database.transaction([...database.objectStoreNames], 'readwrite')
      await new Promise((resolve) => last.addEventListener('complete', resolve))
    }
    this.isAlive = false
    for (const database of this.openDatabases) database.close()
    for (const [name, requests] of this.browser.locks) {
      const wasHeld = requests[0]?.tab === this
      const left = requests.filter(({ tab }) => tab !== this)
      this.browser.locks.set(name, left)
      if (wasHeld) left[0]?.grant()
    }
  }
}

const current = new AsyncLocalStorage<SimulatedTab>()

function here(): SimulatedTab {
  const tab = current.getStore()
  if (!tab) throw new Error('This is done by no tab')
  return tab
}

const never = new Promise<never>(() => {})

class SimulatedChannel extends EventTarget {
  readonly tab = here()
  readonly others: Set<SimulatedChannel>
  constructor(name: string) {
    super()
    const { channels } = this.tab.browser
    this.others = channels.get(name) ?? new Set()
    channels.set(name, this.others.add(this))
  }
  postMessage(data: unknown): void {
    if (!this.tab.isAlive) return
    for (const other of this.others) {
      if (other === this || !other.tab.isAlive) continue
      const event = new MessageEvent('message', { data: structuredClone(data) })
      other.tab.run(() => setTimeout(() => other.dispatchEvent(event)))
    }
  }
}

type Work = () => Promise<unknown>

const locks = {
  async request(name: string, ...[first, last]: [{ signal?: AbortSignal }, Work] | [Work]): Promise<unknown> {
    const [{ signal }, work] = typeof first === 'function' ? [{ signal: undefined }, first] : [first, last as Work]
    const tab = here()
    const all = tab.browser.locks
    const requests = all.get(name) ?? []
    all.set(name, requests)
    await new Promise<void>((grant) => {
      requests.push({ tab, grant })
      if (requests.length === 1) grant()
    })
    signal?.throwIfAborted()
    try {
      return await work()
    } finally {
      const [, ...left] = all.get(name) ?? []
      all.set(name, left)
      left[0]?.grant()
    }
  },
}

/** Puts them in the place of what a browser has, until the end of the test file. */
export function simulateTabs(): void {
  for (const [name, value] of Object.entries(databases)) if (name.startsWith('IDB')) vi.stubGlobal(name, value)
  vi.stubGlobal('indexedDB', {
    open(name: string, version: number) {
      const { browser, openDatabases } = here()
      const request = browser.databases.open(name, version)
      request.addEventListener('success', () => openDatabases.push(request.result))
      return request
    },
  })
  vi.stubGlobal('BroadcastChannel', SimulatedChannel)
  vi.stubGlobal('navigator', { locks })
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...args: Parameters<typeof fetch>) => {
    const tab = current.getStore()
    const check = () => {
      if (tab && !tab.isAlive) return never
      if (tab && !tab.isOnline) throw new TypeError('Failed to fetch')
      return undefined
    }
    await check()
    const response = await fetch(...args)
    // The server may have done what it was asked, though its answer is lost.
    await check()
    return response
  })
}
