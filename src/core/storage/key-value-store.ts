import type { IDBPIndex } from 'idb'
import { IndexedDbError, UnexpectedError } from '../errors'
import { createConnection, type ObjectStore, type UpgradeStep } from './database-connection'

type Key = IDBValidKey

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
  const connection = createConnection(storeName, version, upgrade)

  /**
   * Reading, it resolves with what the function gives. Writing, it resolves when the data is safe, and rejects when the
   * browser can't keep them: a full disk shows only at the end of a transaction.
   */
  async function transaction<T, Mode extends 'readonly' | 'readwrite' = 'readonly'>(
    use: (objectStore: ObjectStore<Mode>) => T | Promise<T>,
    mode: Mode = 'readonly' as Mode,
  ): Promise<T> {
    const database = await connection.open()
    const current = database.transaction(storeName, mode)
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
  async function writeAtOnce(records: readonly unknown[], goneKeys: readonly Key[] = []): Promise<void> {
    const database = connection.getCurrent()
    if (!database) throw new UnexpectedError(`${storeName} is not open`)
    const current = database.transaction(storeName, 'readwrite')
    for (const record of records) current.store.put(record).catch(() => {})
    for (const key of goneKeys) current.store.delete(key).catch(() => {})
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
    onDropped: connection.onDropped,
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
