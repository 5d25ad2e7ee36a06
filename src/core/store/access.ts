import { createContext } from 'react'
import { createSelectorHook, type ReactReduxContextValue } from 'react-redux'
import { UnexpectedError } from '../errors'
import type { CentralActions, Intents, RootState } from './root-state'

export type StoreAction = {
  type: string
  /** The arguments of the action; a value that is no list counts as the only argument. */
  payload?: unknown
  /** Only `false` sends it to the other windows. */
  noBroadcast?: boolean | undefined
  /** Reduced by the handler that is registered under its type. */
  isCentral?: boolean
  /** Came from another tab: reduced, but not mirrored again. */
  isFromBroadcast?: boolean
}

export type CentralName = keyof Intents | keyof CentralActions
export type CentralArgs<K> = K extends keyof CentralActions
  ? CentralActions[K] extends infer A extends unknown[]
    ? A
    : never
  : K extends keyof Intents
    ? Intents[K] extends (...args: infer A) => unknown
      ? A
      : never
    : never

export type Thunk<R = void> = (dispatch: Dispatch, getState: () => RootState, extra: { store: AppStore }) => R

export interface Dispatch {
  <R>(thunk: Thunk<R>): R
  (action: StoreAction): unknown
}

/** Takes thunks and actions, and central actions by their name. */
export interface StoreDispatch extends Dispatch {
  <K extends CentralName>(name: K, ...args: CentralArgs<K>): unknown
}

export interface AppStore {
  getState: () => RootState
  dispatch: Dispatch
  subscribe: (listener: () => void) => () => void
  /** From now on nothing changes the state until the page is loaded again. */
  freeze: () => void
}

/** What all tabs have saved, as it was when it was read. */
interface SavedState {
  readonly state: RootState
  /**
   * Runs a change that takes over a document as it was read. What this tab had loaded of it may be gone from the saved
   * state since, so its next save compares with what was read.
   */
  takeOver: (documentId: string, change: () => void) => Promise<void>
}

/** The controller of the saved state. */
export interface Persistor {
  /** Loads the saved state once, then saves every change. The application's start calls it; tests and tools needn't. */
  start: () => Promise<void>
  /** The state is what was saved. */
  whenLoaded: Promise<void>
  /** Writes what has changed since the last save; rejects when it can't be kept. */
  flush: () => Promise<void>
  /** What all tabs have saved, this one's changes included. */
  read: () => Promise<SavedState>
  /** The same without this tab's last changes, which may be those of somebody who has left. */
  readSaved: () => Promise<RootState>
  /** Deletes the saved state; what changes afterwards is saved again. */
  purge: () => Promise<void>
  /** Takes something out of the state, and for good out of what all tabs have saved: no earlier value of it stays. */
  forget: (change: (state: RootState) => RootState) => Promise<void>
  /** Saves nothing more until the page is loaded again. */
  stop: () => void
}

interface StoreAccess {
  dispatch: StoreDispatch
  getState: () => RootState
  subscribe: AppStore['subscribe']
  /** Null inside the desktop host, which keeps the state itself. */
  persistor: Persistor | null
}

function notInitialized(): never {
  throw new UnexpectedError('Store not initialized')
}

/** The way to the store for modules that must not import it. The store fills it when it is made. */
export const storeAccessor: StoreAccess = {
  dispatch: notInitialized,
  getState: notInitialized,
  subscribe: notInitialized,
  persistor: {
    start: notInitialized,
    whenLoaded: Promise.resolve(),
    flush: notInitialized,
    read: notInitialized,
    readSaved: notInitialized,
    purge: notInitialized,
    forget: notInitialized,
    stop: notInitialized,
  },
}

export function setStoreAccessor(access: StoreAccess): void {
  Object.assign(storeAccessor, access)
}

export const hasStore = (): boolean => storeAccessor.getState !== notInitialized

export const dispatch = ((...args: Parameters<StoreDispatch>) => storeAccessor.dispatch(...args)) as StoreDispatch
export const getState = (): RootState => storeAccessor.getState()
export const getPersistor = (): Persistor | null => storeAccessor.persistor

// There is one store, so components need no provider above them: the context's default leads to it.
const subscribe = (listener: () => void) => storeAccessor.subscribe(listener)
const nothing = () => {}
const StoreContext = createContext<ReactReduxContextValue<RootState> | null>({
  store: { getState, dispatch, subscribe } as unknown as ReactReduxContextValue<RootState>['store'],
  subscription: {
    addNestedSub: subscribe,
    notifyNestedSubs: nothing,
    handleChangeWrapper: nothing,
    isSubscribed: () => true,
    trySubscribe: nothing,
    tryUnsubscribe: nothing,
    getListeners: () => ({ clear: nothing, notify: nothing, get: () => [], subscribe }),
  },
})

/** Subscribes a component to what the selector finds in the state; it renders again when the equality says "different". */
export const useStoreSelector = createSelectorHook(StoreContext).withTypes<RootState>()
