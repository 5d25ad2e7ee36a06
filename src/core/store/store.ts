import { applyMiddleware, compose, legacy_createStore, type Middleware, type StoreEnhancer } from 'redux'
import { withExtraArgument } from 'redux-thunk'
import { visitToken } from '../messaging/visit'
import { isWebViewHost } from '../platform/desktop-host'
import {
  type AppStore,
  type CentralName,
  type Dispatch,
  type StoreAction,
  type StoreDispatch,
  setStoreAccessor,
} from './access'
import { receiveBroadcastActions } from './broadcast'
import { createLegacyRootState, intents, onLateStartValue, setCentralDispatch } from './intents'
import { createPersistor } from './persistence'
import { defineRootAction, rootReducer } from './reducers'
import type { RootState } from './root-state'
import { loadLate } from './saved-forms'

type BreadcrumbRecorder = (message: string) => void

let recordBreadcrumb: BreadcrumbRecorder | undefined

/** Crash reports list the last actions; they start listening here, for they need the store themselves. */
export function setBreadcrumbRecorder(recorder: BreadcrumbRecorder): void {
  recordBreadcrumb = recorder
}

const leaveBreadcrumb: Middleware = () => (next) => (action) => {
  if (recordBreadcrumb) {
    const { type } = action as Partial<StoreAction>
    // Highlights change with every move of the pointer and would push everything else out of the report.
    if (type && type !== 'canvasAnnotationsHighlightsSet') recordBreadcrumb(`reducer: ${type}`)
  }
  return next(action)
}

let isFrozen = false
const stopWhenFrozen: Middleware = () => (next) => (action) => (isFrozen ? Promise.resolve(null) : next(action))

type DebuggingComposer = (options: { trace: boolean; traceLimit: number }) => typeof compose
const debuggingTools = (globalThis as { __REDUX_DEVTOOLS_EXTENSION_COMPOSE__?: DebuggingComposer })
  .__REDUX_DEVTOOLS_EXTENSION_COMPOSE__
const composeAll = debuggingTools?.({ trace: true, traceLimit: 25 }) ?? compose

const thunkArgument = {} as { store: AppStore }
const core = legacy_createStore(
  rootReducer,
  undefined,
  composeAll(applyMiddleware(leaveBreadcrumb, stopWhenFrozen, withExtraArgument(thunkArgument))) as StoreEnhancer,
)

export const store: AppStore = {
  getState: core.getState,
  dispatch: core.dispatch as Dispatch,
  subscribe: core.subscribe,
  freeze() {
    isFrozen = true
  },
}
thunkArgument.store = store

/** The store's own dispatch, which knows no names. */
export const dispatchAction: Dispatch = store.dispatch
export const storeGetState = store.getState

export const storeDispatch = ((first: StoreAction | CentralName, ...payload: unknown[]) =>
  store.dispatch(typeof first === 'string' ? { isCentral: true, type: first, payload } : first)) as StoreDispatch

setCentralDispatch(storeDispatch as (name: string, ...args: unknown[]) => unknown)
const persistor = isWebViewHost() || visitToken ? null : createPersistor(store)
setStoreAccessor({ dispatch: storeDispatch, getState: storeGetState, subscribe: store.subscribe, persistor })

/** Replaces everything that the store holds. */
export const setWholeState = defineRootAction(store, 'internal/setState', (_, state: RootState) => state, {
  noBroadcast: true,
})

const addStartValue = defineRootAction(
  store,
  'internal/addStartValue',
  (state, key: keyof RootState, value: unknown) => (state[key] === value ? state : { ...state, [key]: value }),
  { noBroadcast: true },
)
onLateStartValue((key, isNew) => {
  const { _persist, [key]: waiting } = store.getState()
  const start = createLegacyRootState()[key]
  if (waiting === undefined) addStartValue(key, start)
  // What was saved of the key has waited for it.
  if (isNew && _persist?.rehydrated) loadLate(key, waiting, (value) => addStartValue(key, value ?? start))
})

receiveBroadcastActions(store, persistor?.whenLoaded ?? Promise.resolve())

/** The action of signing out; slices that belong to the user answer it. Calling this only builds the action. */
export const appResetAction = defineRootAction(store, 'app/reset', (state) => state, {
  noBroadcast: true,
}).toBeDispatched

/** An account leaves this device; slices that have something of it answer. */
export const clearUserData = defineRootAction(store, 'clearUserData', (state) => state)

if (typeof window === 'object') Object.assign(window, { store, _stateSet: setWholeState, $$$: intents })
