import { UnexpectedError } from '../errors'
import { type AppStore, useStoreSelector } from './access'
import { type ActionDispatcher, type ActionOptions, defineRootAction, type RootReducer } from './reducers'
import type { RootState } from './root-state'

export interface PersistTransforms<S> {
  save: (state: S) => unknown
  load: (stored: unknown) => S
}

type SliceKey = keyof RootState & string
type SliceReducer<S, A extends unknown[]> = (state: S, ...args: A) => S
type Equality<T> = (a: T, b: T) => boolean

interface SliceDefinition<K extends SliceKey, S> {
  key: K
  initialState: S
  /** Absent: not saved. True: saved and loaded unchanged. */
  persist?: boolean | Partial<PersistTransforms<S>>
  /** What the slice's actions take when they don't say whether they are mirrored to other tabs. */
  noBroadcast?: boolean
}

export interface StoreSlice<K extends SliceKey, S> {
  readonly key: K
  getState: (state?: RootState) => S
  setState: ActionDispatcher<[state: S]>
  resetToInitialState: ActionDispatcher<[]>
  useSelector: <T>(selector: (state: S) => T, isEqual?: Equality<T>) => T
  _getInitialState: () => S
  defineAction: <A extends unknown[]>(
    name: string,
    reducer: RootReducer<A>,
    options?: ActionOptions,
  ) => ActionDispatcher<A>
  defineSliceAction: <A extends unknown[]>(
    name: string,
    reducer: SliceReducer<S, A>,
    options?: ActionOptions,
  ) => ActionDispatcher<A>
  defineSetterAction: <F extends keyof NonNullable<S>>(
    name: string,
    field: F,
    options?: ActionOptions,
  ) => ActionDispatcher<[value: NonNullable<S>[F]]>
  mapState: <A extends unknown[]>(reducer: SliceReducer<S, A>) => RootReducer<A>
  handleExternalActionByKey: <A extends unknown[]>(type: string, reducer: RootReducer<A>) => ActionDispatcher<A>
  handleExternalAction: <A extends unknown[]>(action: ActionDispatcher<A>, reducer: RootReducer<A>) => void
  readonly persist: PersistTransforms<S> | undefined
}

/** Saving and loading ask here how each root key is to be treated. */
export const sliceRegistry = new Map<string, Pick<StoreSlice<SliceKey, unknown>, 'key' | 'getState' | 'persist'>>()

function resolvePersist<S>(persist: SliceDefinition<SliceKey, S>['persist']): PersistTransforms<S> | undefined {
  if (!persist) return undefined
  const { save = (state: S) => state, load = (stored: unknown) => stored as S } = persist === true ? {} : persist
  return { save, load }
}

/** Defines a slice: one root key with a start value of its own, changed by its own actions and its answers to others. */
export function defineStore<K extends SliceKey, S = Exclude<RootState[K], undefined>>(
  store: AppStore,
  { key, initialState, persist: persistOption, noBroadcast: sliceNoBroadcast }: SliceDefinition<K, NoInfer<S>>,
): StoreSlice<K, S> {
  const persist = resolvePersist<S>(persistOption)
  const getState = (state: RootState = store.getState()): S => {
    const value = Object.hasOwn(state, key) ? (state[key] as S | undefined) : undefined
    return value === undefined ? initialState : value
  }
  const initialCopy = (): S => structuredClone(initialState)

  const mapState: StoreSlice<K, S>['mapState'] =
    (reducer) =>
    (state, ...args) => ({ ...state, [key]: reducer(getState(state), ...args) })

  const defineAction: StoreSlice<K, S>['defineAction'] = (name, reducer, { noBroadcast = sliceNoBroadcast } = {}) =>
    defineRootAction(store, `${key}/${name}`, reducer, { noBroadcast })
  const defineSliceAction: StoreSlice<K, S>['defineSliceAction'] = (name, reducer, options) =>
    defineAction(name, mapState(reducer), options)

  const handleExternalActionByKey: StoreSlice<K, S>['handleExternalActionByKey'] = (type, reducer) =>
    defineRootAction(store, type, reducer)

  const slice: StoreSlice<K, S> = {
    key,
    getState,
    setState: defineSliceAction('SET_STATE', (_, state: S) => state, { noBroadcast: true }),
    resetToInitialState: defineSliceAction('RESET', initialCopy, { noBroadcast: true }),
    useSelector: (selector, isEqual) => useStoreSelector((state) => selector(getState(state)), isEqual),
    _getInitialState: initialCopy,
    defineAction,
    defineSliceAction,
    defineSetterAction: (name, field, options) =>
      defineSliceAction(name, (state, value) => ({ ...state, [field]: value }) as S, options),
    mapState,
    handleExternalActionByKey,
    handleExternalAction: (action, reducer) => {
      handleExternalActionByKey(action.actionType, reducer)
    },
    persist,
  }

  const root = store.getState()
  const isLate = persist !== undefined && root._persist?.rehydrated === true
  if (isLate && !sliceRegistry.has(key)) {
    UnexpectedError.assertSentry(
      false,
      `defineStore: persisted store "${key}" was defined after rehydration. Import it in apps/*/src/storeBoot.`,
      { key },
    )
  }
  sliceRegistry.set(key, slice as unknown as StoreSlice<SliceKey, unknown>)
  // The stored value came before anybody knew how to load it.
  if (isLate && root[key] !== undefined) slice.setState(persist.load(root[key]))
  return slice
}
