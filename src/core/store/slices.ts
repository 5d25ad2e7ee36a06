import { type AppStore, useStoreSelector } from './access'
import {
  type ActionCreator,
  type ActionDispatcher,
  type ActionOptions,
  defineRootAction,
  type RootReducer,
} from './reducers'
import type { RootState } from './root-state'
import { loadLate } from './saved-forms'
import { getRules, type PersistTransforms, resolvePersist, type StateRules, setRules } from './state-rules'

type SliceKey = keyof RootState & string
type SliceReducer<S, A extends unknown[]> = (state: S, ...args: A) => S
type Equality<T> = (a: T, b: T) => boolean

/** The slice's actions reach as far as its value, unless one says otherwise by its option `noBroadcast`. */
interface SliceDefinition<K extends SliceKey, S> extends StateRules<S> {
  key: K
  initialState: S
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
  handleExternalAction: <A extends unknown[]>(
    action: ActionDispatcher<A> | ActionCreator<A>,
    reducer: RootReducer<A>,
  ) => void
  readonly persist: PersistTransforms<S> | undefined
}

/** Saving and loading ask here how each root key is to be treated. */
export const sliceRegistry = new Map<string, Pick<StoreSlice<SliceKey, unknown>, 'key' | 'getState' | 'persist'>>()

/** Defines a slice: one root key with a start value of its own, changed by its own actions and its answers to others. */
export function defineStore<K extends SliceKey, S = Exclude<RootState[K], undefined>>(
  store: AppStore,
  { key, initialState, persist: persistOption, reach }: SliceDefinition<K, NoInfer<S>>,
): StoreSlice<K, S> {
  const persist = resolvePersist<S>(persistOption, initialState)
  const sliceNoBroadcast = reach === 'window'
  let waiting: unknown
  let loadWaiting: (() => S | undefined) | undefined
  const getState = (state: RootState = store.getState()): S => {
    const stored = Object.hasOwn(state, key) ? state[key] : undefined
    const value = stored !== undefined && stored === waiting ? loadWaiting?.() : (stored as S | undefined)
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

  const isNew = getRules(key) === undefined
  // A slice without a value begins anew the next time.
  const save = (state: S) => (state === null ? undefined : persist?.save(state))
  setRules(key, persist && { ...persist, save }, reach)
  sliceRegistry.set(key, slice as unknown as StoreSlice<SliceKey, unknown>)

  // Screens load late: what was saved for them has waited in the state.
  const root = store.getState()
  if (isNew && root._persist?.rehydrated) {
    waiting = root[key]
    loadWaiting = loadLate<S>(key, waiting, () => {
      if (store.getState()[key] === waiting) slice.setState(getState())
    })
  }
  return slice
}
