import { once } from '../async/calls'
import { visitToken } from '../messaging/visit'
import { tellUser } from './tell-user'
import { setUnsaved } from './unsaved-work'

/** These come from a database that is there: another version of it, a failed upgrade, a full disk. */
const OTHER_FAILURES = ['VersionError', 'AbortError', 'QuotaExceededError']

let isAnyOpen = false
export const noteOpenDatabase = (): void => {
  isAnyOpen = true
}

/** Whether the browser refuses databases altogether, as some do in private windows or by a setting. */
export const areDatabasesRefused = (failure: unknown): boolean =>
  !isAnyOpen && 'document' in globalThis && !OTHER_FAILURES.includes((failure as Partial<Error> | null)?.name ?? '')

/** From now on all databases are in memory: the application works as ever until its page is closed. */
export const keepInMemory = once(async () => {
  await import('fake-indexeddb/auto')
  if (visitToken) return
  setUnsaved('databases', true)
  tellUser('Your browser keeps nothing for this page: save a copy of your work before you close it.')
})
