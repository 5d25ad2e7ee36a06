import { UnexpectedError } from '../errors'
import { ownValue } from '../values/records'
import { useStoreSelector } from './access'
import type { RootState } from './root-state'
import type { StoreSlice } from './slices'

type StateUpdater = (state: RootState) => RootState
type Items<T> = Record<string, T>
type SliceKey = keyof RootState & string
type CollectionField<S> = { [F in keyof S]-?: NonNullable<S[F]> extends Items<unknown> ? F : never }[keyof S] & string
type ItemOf<S, F extends keyof S> = NonNullable<S[F]> extends Items<infer T> ? NonNullable<T> : never

interface CollectionOptions<T> {
  /** Stands for a missing record. */
  defaultItem?: T | null
  /** Reports missing records that somebody tries to store. */
  assertPresent?: boolean
}

/** Operations on a field of a slice that holds records by id. Those that change something make state updaters. */
export function defineCollection<
  K extends SliceKey,
  S,
  F extends CollectionField<S>,
  T extends ItemOf<S, F> = ItemOf<S, F>,
>(slice: StoreSlice<K, S>, stateKey: F, { defaultItem = null, assertPresent = true }: CollectionOptions<T> = {}) {
  const getAll = (state: RootState): Items<T> => slice.getState(state)[stateKey] as Items<T>
  const itemOf = (items: Items<T>, id: string): T | null => ownValue(items, id) ?? defaultItem
  const getItem =
    (id: string) =>
    (state: RootState): T | null =>
      itemOf(getAll(state), id)

  const update = (change: (items: Items<T>) => Items<T>): StateUpdater =>
    slice.mapState((state) => ({ ...state, [stateKey]: change(state[stateKey] as Items<T>) }))
  const setAll = (items: Items<T>): StateUpdater => update(() => items)

  return {
    getAll,
    getItem,
    getIds: (state: RootState): string[] => Object.keys(getAll(state)),
    useItem: (id: string): T | null => useStoreSelector(getItem(id)),
    useAll: (): Items<T> => useStoreSelector(getAll),
    update,
    setItem: (id: string, item: T): StateUpdater => update((items) => ({ ...items, [id]: item })),
    updateItem: (id: string, change: (item: T | null) => T): StateUpdater =>
      update((items) => ({ ...items, [id]: change(itemOf(items, id)) })),
    updateItems: (changes: Record<string, (item: T | null) => T>): StateUpdater =>
      update((items) => {
        const next = { ...items }
        for (const [id, change] of Object.entries(changes)) next[id] = change(itemOf(items, id))
        return next
      }),
    removeItem: (id: string): StateUpdater =>
      update((items) => {
        const { [id]: _removed, ...rest } = items
        return rest
      }),
    setAll,
    clear: setAll({}),
    assertItem(item: T | null | undefined): item is T {
      if (item !== null && item !== undefined) return true
      if (assertPresent) UnexpectedError.assertSentry(false, 'Collection item is nullish', { stateKey })
      return false
    },
  }
}

/** A collection whose records carry their own id. */
export function defineIdCollection<
  K extends SliceKey,
  S,
  F extends CollectionField<S>,
  T extends ItemOf<S, F> = ItemOf<S, F>,
>(
  slice: StoreSlice<K, S>,
  stateKey: F,
  {
    getId = (item) => (item as unknown as { id: string }).id,
    ...options
  }: CollectionOptions<T> & { getId?: (item: T) => string } = {},
) {
  const { assertItem, setItem, updateItem, ...rest } = defineCollection<K, S, F, T>(slice, stateKey, options)
  return {
    ...rest,
    setAt: setItem,
    updateAt: updateItem,
    setItem: (item: T | null | undefined): StateUpdater =>
      assertItem(item) ? setItem(getId(item), item) : (state) => state,
    setItems: (list: readonly (T | null | undefined)[]): StateUpdater =>
      rest.update((items) => {
        const next = { ...items }
        for (const item of list) if (assertItem(item)) next[getId(item)] = item
        return next
      }),
  }
}

/**
 * The records of a list of ids, for selectors: the same list as long as neither the ids nor the table have changed. Each
 * list of ids keeps its last answer.
 */
export function recordsInOrder<T>(): (ids: readonly string[], table: Readonly<Record<string, T>>) => readonly T[] {
  const known = new WeakMap<readonly string[], { readonly table: object; readonly records: readonly T[] }>()
  return (ids, table) => {
    const last = known.get(ids)
    if (last?.table === table) return last.records
    const records = ids.flatMap((id) => table[id] ?? [])
    known.set(ids, { table, records })
    return records
  }
}
