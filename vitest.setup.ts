import type { EvaluatedModules } from 'vite/module-runner'
import { inject, vi } from 'vitest'

declare module 'vitest' {
  interface ProvidedContext {
    longestWait: number
  }
}

declare global {
  /** Set since the first test file of this process */
  var testTimers: Set<NodeJS.Timeout> | undefined
  /** Vitest's own, in Node */
  var __vitest_mocker__: { evaluatedModules: EvaluatedModules }
}

/** Somebody who sends again every ten seconds would do so for ever, and also in the clock that a later test makes up. */
function endEarlierTimers(): void {
  for (const timer of globalThis.testTimers ?? []) clearTimeout(timer)
  globalThis.testTimers?.clear()
  if (globalThis.testTimers) return
  const timers = new Set<NodeJS.Timeout>()
  globalThis.testTimers = timers
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const start = globalThis[name]
    const startNoted = (...args: [() => void, number?]) => {
      const timer = start(...args)
      timers.add(timer)
      return timer
    }
    Object.assign(globalThis, { [name]: Object.assign(startNoted, start) })
  }
}

/** Otherwise a file that mocks the same module is given what the earlier file put in its place. */
function forgetEarlierMocks(): void {
  const { evaluatedModules } = globalThis.__vitest_mocker__
  for (const module of evaluatedModules.idToModuleMap.values()) {
    if (module.meta && 'mockedModule' in module.meta) evaluatedModules.invalidateModule(module)
  }
}

/** Test files share a browser, and each begins on a new device: otherwise it finds the documents of earlier ones. */
async function beginOnNewDevice(): Promise<void> {
  localStorage.clear()
  sessionStorage.clear()
  const databases = await indexedDB.databases()
  await Promise.all(databases.map(({ name = '' }) => deleteDatabase(name)))
}

const deleteDatabase = (name: string) =>
  new Promise<void>((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => resolve()
    request.onerror = () => reject(request.error)
  })

// Test files that run in Node share a process, for starting one takes longer than most tests. They share no module, and
// nothing that one of them put in place.
vi.resetModules()
vi.useRealTimers()
vi.unstubAllGlobals()
if (globalThis.document) {
  await beginOnNewDevice()
} else {
  endEarlierTimers()
  forgetEarlierMocks()
}

const { waitFor } = vi

/** The usual second is too short where many tests share a machine; what works is found just as soon. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: inject('longestWait'), ...options })
