import type { AppStore, StoreAction } from './access'
import { broadcastAction, broadcastValues, SET_VALUE } from './broadcast'
import { centralReducer, createLegacyRootState } from './intents'
import type { RootState } from './root-state'
import { setAtPath } from './state-paths'

export type RootReducer<A extends unknown[]> = (state: RootState, ...args: A) => RootState

/** Builds the action; calling it dispatches nothing. */
export interface ActionCreator<A extends unknown[]> {
  (...args: A): StoreAction
  readonly actionType: string
}

/** Dispatches the action with the arguments that it is called with. */
export interface ActionDispatcher<A extends unknown[]> {
  (...args: A): void
  readonly toBeDispatched: ActionCreator<A>
  readonly actionType: string
}

export interface ActionOptions {
  /** Only actions with `false` reach the other windows. */
  noBroadcast?: boolean | undefined
}

/** The reducers of each action type, in the order of their definition. */
export const reducerRegistry = new Map<string, RootReducer<unknown[]>[]>()

/** Adds a reducer for an action type; those that were defined earlier for the type stay and run before it. */
export function defineRootAction<A extends unknown[]>(
  store: Pick<AppStore, 'dispatch'>,
  type: string,
  reducer: RootReducer<A>,
  { noBroadcast }: ActionOptions = {},
): ActionDispatcher<A> {
  const reducers = reducerRegistry.get(type)
  if (reducers) reducers.push(reducer as RootReducer<unknown[]>)
  else reducerRegistry.set(type, [reducer as RootReducer<unknown[]>])

  const create = (...payload: A): StoreAction =>
    noBroadcast === undefined ? { type, payload } : { type, payload, noBroadcast }
  const toBeDispatched = Object.assign(create, { actionType: type })
  const dispatchIt = (...args: A): void => {
    store.dispatch(toBeDispatched(...args))
  }
  return Object.assign(dispatchIt, { toBeDispatched, actionType: type })
}

function argumentsOf({ payload }: StoreAction): unknown[] {
  if (Array.isArray(payload)) return payload
  return payload === undefined ? [] : [payload]
}

function reduceRegisteredActions(state: RootState, action: StoreAction): RootState {
  const reducers = reducerRegistry.get(action.type)
  if (!reducers) return state
  const args = argumentsOf(action)
  let next = state
  for (const reduce of reducers) next = reduce(next, ...args)
  return next
}

export function rootReducer(state: RootState | undefined, action: StoreAction): RootState {
  const current = state ?? createLegacyRootState()
  const next = action.isCentral ? centralReducer(current, action) : reduceRegisteredActions(current, action)
  // Mirrored here and not after the dispatch: what a subscriber dispatches in answer must reach the other tabs later.
  if (action.isCentral) broadcastValues(action, current, next)
  else if (!action.isFromBroadcast) broadcastAction(action)
  return next
}

reducerRegistry.set(SET_VALUE, [(state, path, value) => setAtPath(state, path as string[], value)])
