import { type IDBPDatabase, type IDBPIndex, type IDBPObjectStore, openDB } from 'idb'
import { IndexedDbError, UnexpectedError } from '../errors'
import { visitToken } from '../messaging/visit'
import { isFullDisk } from './disk-space'
import { areDatabasesRefused, keepInMemory, noteOpenDatabase } from './memory-databases'
import { tellSuccess, tellUser } from './tell-user'

type ObjectStore<Mode extends IDBTransactionMode> = IDBPObjectStore<unknown, ArrayLike<string>, string, Mode>
type UpgradeStep = (objectStore: ObjectStore<'versionchange'>, database: IDBPDatabase) => unknown
type Key = IDBValidKey

const FULL_DISK =
  'This device has no space left, so what it keeps for this page can’t be read or saved. Free some space and keep this page open.'

export interface KeyValueRecord<V> {
  key: string
  val: V
  /** Milliseconds since 1970. */
  createdAt: number
}

export interface KeyValueStoreOptions {
  /** Runs once for every new version, within the upgrade. */
  upgrade?: UpgradeStep
  version?: number
  /** Failures are reported and answered with an empty value instead of rejecting. */
  wrapErrors?: boolean
}

export type KeyValueStore<V> = ReturnType<typeof createKeyValueStore<V>>

/** A database of the browser with one object store, opened when it is first used. */
export function createKeyValueStore<V = unknown>(
  storeName: string,
  { upgrade, version = 1, wrapErrors = false }: KeyValueStoreOptions = {},
) {
  let opening: Promise<IDBPDatabase> | undefined
  let connection: IDBPDatabase | undefined
  const dropListeners = new Set<() => void>()

  let migrationError: Error | undefined
  /** What the user was told about when opening failed */
  let told: string | undefined

  async function openOnce(): Promise<IDBPDatabase> {
    const database = await openDB(storeName, version, {
      upgrade(database, _from, _to, transaction) {
        try {
          const objectStore = database.objectStoreNames.contains(storeName)
            ? transaction.objectStore(storeName)
            : database.createObjectStore(storeName, { keyPath: 'key' })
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
        opening = undefined
        connection = undefined
      },
      // The browser may drop a connection, for example when the user clears its data. The next call opens a new one.
      terminated() {
        opening = undefined
        connection = undefined
        for (const listener of dropListeners) listener()
      },
    })
    noteOpenDatabase()
    return database
  }

  /** Once, until it has worked. */
  function tellFailure(failure: unknown): void {
    if (told) return
    told = isFullDisk(failure) ? 'full disk' : `database ${storeName}`
    const advice = 'Try refreshing the page, or if problem persists, contact support.'
    tellUser(isFullDisk(failure) ? FULL_DISK : `Unable to set up ${storeName} database. ${advice}`, told)
    new UnexpectedError(`IndexedDB failed to open${migrationError ? ' due to migration error' : ''}.`)
      .withCause(migrationError ?? failure)
      .withData({ dataBaseName: storeName, version })
      .captureInSentry()
  }

  async function open(): Promise<IDBPDatabase> {
    try {
      if (visitToken) await keepInMemory()
      const database = await openOnce().catch(async (failure) => {
        if (!areDatabasesRefused(failure)) throw failure
        await keepInMemory()
        return openOnce()
      })
      if (told) tellSuccess(told)
      told = undefined
      return database
    } catch (failure) {
      // The next call tries again: a full disk is full only until the user has freed some space.
      opening = undefined
      tellFailure(failure)
      throw failure
    }
  }

  /**
   * Reading, it resolves with what the function gives. Writing, it resolves when the data is safe, and rejects when the
   * browser can't keep them: a full disk shows only at the end of a transaction.
   */
  async function transaction<T, Mode extends 'readonly' | 'readwrite' = 'readonly'>(
    use: (objectStore: ObjectStore<Mode>) => T | Promise<T>,
    mode: Mode = 'readonly' as Mode,
  ): Promise<T> {
    opening ??= open()
    connection = await opening
    const current = connection.transaction(storeName, mode)
    const done = current.done
    // The failure of a request ends the transaction, too; whoever waits for the request has it already.
    done.catch(() => {})
    try {
      const result = await use(current.objectStore(storeName))
      if (mode === 'readwrite') await done
      return result
    } catch (failure) {
      // When the browser has ended it, the request only says that it was ended.
      const cause = current.error ?? failure
      abort(current)
      throw cause
    }
  }

  /**
   * For a page that may be gone after this call: the records are on their way when it returns, and nothing is waited for
   * before the browser may keep them. Only a database that was used before can do that.
   */
  async function writeAtOnce(records: readonly unknown[]): Promise<void> {
    if (!connection) throw new UnexpectedError(`${storeName} is not open`)
    const current = connection.transaction(storeName, 'readwrite')
    for (const record of records) current.store.put(record).catch(() => {})
    current.commit()
    await current.done
  }

  function guarded<Args extends unknown[], R>(code: string, fallback: R, operation: (...args: Args) => Promise<R>) {
    if (!wrapErrors) return operation
    return async (...args: Args): Promise<R> => {
      try {
        return await operation(...args)
      } catch (failure) {
        new IndexedDbError(`INDEXED_DB_${code}`, failure instanceof Error ? failure.message : 'Unknown error')
          .withData({ storeName, version, ...args })
          .withCause(failure)
          .captureInSentry()
        return fallback
      }
    }
  }

  const get = guarded('GET', null as KeyValueRecord<V> | null | undefined, (key: Key) =>
    transaction((objectStore): Promise<KeyValueRecord<V> | undefined> => objectStore.get(key)),
  )
  const del = guarded('DEL', null as unknown, (key: Key) =>
    transaction((objectStore) => objectStore.delete(key), 'readwrite'),
  )

  return {
    name: storeName,
    set: guarded('SET', null as unknown, (key: string, val: V) =>
      transaction((objectStore) => objectStore.put({ key, val, createdAt: Date.now() }), 'readwrite'),
    ),
    get,
    getAll: guarded('GET_ALL', [], async (keys: readonly Key[]) => {
      const records: Awaited<ReturnType<typeof get>>[] = []
      for (const key of keys) records.push(await get(key))
      return records
    }),
    has: guarded('HAS', false, (key: Key) => transaction(async (objectStore) => (await objectStore.count(key)) > 0)),
    getAllKeys: guarded('GET_ALL_KEYS', [] as Key[], (query?: Key | IDBKeyRange | null, count?: number) =>
      transaction((objectStore): Promise<Key[]> => objectStore.getAllKeys(query, count)),
    ),
    del,
    delAll: guarded('DEL_ALL', [] as unknown, (keys: readonly Key[]) =>
      transaction((objectStore) => Promise.all(keys.map((key) => objectStore.delete(key))), 'readwrite'),
    ),
    clear: guarded('CLEAR', null as unknown, () => transaction((objectStore) => objectStore.clear(), 'readwrite')),
    transaction,
    writeAtOnce,
    /** Calls back when the browser has dropped the database: what was in it may be gone. */
    onDropped(listener: () => void) {
      dropListeners.add(listener)
    },
  }
}

/** An upgrade step that makes an index over a field of the values, unless it is there. */
createKeyValueStore.valKeyIndex =
  (field: string) =>
  (objectStore: ObjectStore<'versionchange'>): IDBPIndex<unknown, ArrayLike<string>, string, string, 'versionchange'> =>
    objectStore.indexNames.contains(field) ? objectStore.index(field) : objectStore.createIndex(field, `val.${field}`)

function abort(transaction: { abort: () => void }): void {
  try {
    transaction.abort()
  } catch {
    // It has ended by itself.
  }
}
