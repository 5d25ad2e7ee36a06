import { type IDBPDatabase, type IDBPObjectStore, openDB } from 'idb'
import { UnexpectedError } from '../errors'
import { visitToken } from '../messaging/visit'
import { isFullDisk } from './disk-space'
import { areDatabasesRefused, keepInMemory, noteOpenDatabase } from './memory-databases'
import { tellSuccess, tellUser } from './tell-user'

export type ObjectStore<Mode extends IDBTransactionMode> = IDBPObjectStore<unknown, ArrayLike<string>, string, Mode>
export type UpgradeStep = (objectStore: ObjectStore<'versionchange'>, database: IDBPDatabase) => unknown

const FULL_DISK =
  'This device has no space left, so what it keeps for this page can’t be read or saved. Free some space and keep this page open.'

let renewPage: (() => unknown) | undefined

/** For browsers in which a page may lose its databases for good, though all is still in them */
export const setPageRenewal = (renew: () => unknown): void => {
  renewPage = renew
}

/** Saving the state then tells what to do: that is enough, however many databases there are. */
let areAllLost = false

/**
 * The way to a database of the browser with one object store of the same name. It is opened when it is first used, and
 * again after the connection was lost.
 */
export function createConnection(name: string, version: number, upgrade?: UpgradeStep) {
  let opening: Promise<IDBPDatabase> | undefined
  let current: IDBPDatabase | undefined
  let migrationError: Error | undefined
  /** What the user was told about when opening failed */
  let told: string | undefined
  const dropListeners = new Set<() => void>()

  const forget = () => {
    opening = undefined
    current = undefined
  }

  async function openOnce(): Promise<IDBPDatabase> {
    const database = await openDB(name, version, {
      upgrade(database, _from, _to, transaction) {
        try {
          const objectStore = database.objectStoreNames.contains(name)
            ? transaction.objectStore(name)
            : database.createObjectStore(name, { keyPath: 'key' })
          upgrade?.(objectStore, database)
        } catch (failure) {
          migrationError = new UnexpectedError('IndexedDB migration failed!').withCause(failure)
          // Ends the upgrade, and with it the request to open. A throw would also reach the page as an unhandled error.
          transaction.done.catch(() => {})
          transaction.abort()
        }
      },
      // A newer version of the application waits in another tab: it may have the database, this tab is outdated.
      blocking(_current, _next, event) {
        const outdated = event.target as IDBDatabase
        outdated.close()
        forget()
      },
      // The browser may drop a connection, for example when the user clears its data.
      async terminated() {
        forget()
        if (renewPage && (await isOutOfReach())) {
          areAllLost = true
          return renewPage()
        }
        for (const listener of dropListeners) listener()
      },
    })
    noteOpenDatabase()
    return database
  }

  const isOutOfReach = () =>
    openOnce().then(
      (database) => database.close(),
      ({ name }: Error) => name === 'UnknownError',
    )

  /** Once, until it has worked. */
  function tellFailure(failure: unknown): void {
    if (told || areAllLost) return
    told = isFullDisk(failure) ? 'full disk' : `database ${name}`
    const advice = 'Try refreshing the page, or if problem persists, contact support.'
    tellUser(isFullDisk(failure) ? FULL_DISK : `Unable to set up ${name} database. ${advice}`, told)
    new UnexpectedError(`IndexedDB failed to open${migrationError ? ' due to migration error' : ''}.`)
      .withCause(migrationError ?? failure)
      .withData({ dataBaseName: name, version })
      .captureInSentry()
  }

  async function open(): Promise<IDBPDatabase> {
    try {
      if (visitToken) await keepInMemory()
      current = await openOnce().catch(async (failure) => {
        if (!areDatabasesRefused(failure)) throw failure
        await keepInMemory()
        return openOnce()
      })
      if (told) tellSuccess(told)
      told = undefined
      return current
    } catch (failure) {
      // The next call tries again: a full disk is full only until the user has freed some space.
      opening = undefined
      tellFailure(failure)
      throw failure
    }
  }

  return {
    open: () => (opening ??= open()),
    /** The open database, for those who can't wait until it is */
    getCurrent: () => current,
    /** Calls back when the browser has dropped the database: what was in it may be gone. */
    onDropped: (listener: () => void) => void dropListeners.add(listener),
  }
}
