import { getState } from '@/core/store/access'
import { hasActiveUploads } from '@/services/uploads'

function log(...values: readonly unknown[]): void {
  console.groupCollapsed(...values)
  console.trace()
  console.groupEnd()
}

/** For the middle of an expression that somebody looks into: each prints what it is given, and gives it on. */
const TAPS = {
  tapLog(...values: readonly unknown[]) {
    log(...values)
    return values.at(-1)
  },
  tapLog2(...values: readonly unknown[]) {
    log(...values.slice(0, -1))
    return values.at(-1)
  },
  tapLogF:
    (label: unknown, map: (value: unknown) => unknown = (value) => value) =>
    (value: unknown) => {
      log(label, map(value))
      return value
    },
  tapIntoLog: (label: unknown, run: (value: unknown) => unknown) => (value: unknown) => {
    log('before', label, value)
    const result = run(value)
    log('after', label, result)
    return result
  },
  tapLogIf(condition: unknown, ...values: readonly unknown[]) {
    if (condition) log(...values)
    return values.at(-1)
  },
}

/** Called once, at the start. */
export function installConsoleTaps(): void {
  Object.assign(console, TAPS)
  // Whether files are on their way to the server
  Object.assign(window, { checkStuff: () => hasActiveUploads(getState()) })
}
