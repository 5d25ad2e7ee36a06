import { onSavingAtLeaving } from '../messaging/leaving'
import { visitToken } from '../messaging/visit'

/**
 * Keeps a value of this window for the time when it is loaded again. What is saved for all windows may come from another
 * one meanwhile.
 */
export function keepForReload(key: string, read: () => unknown): void {
  if (visitToken) return
  onSavingAtLeaving(() => {
    try {
      sessionStorage.setItem(key, JSON.stringify(read()))
    } catch (failure) {
      // Then the window gets what was saved last.
      console.warn('Nothing can be kept for a reload', failure)
    }
  })
}

export function getKeptForReload(key: string): unknown {
  try {
    return JSON.parse(globalThis.sessionStorage?.getItem(key) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}
