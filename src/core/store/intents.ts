import { UnexpectedError } from '../errors'
import type { CentralArgs, CentralName, Thunk } from './access'
import type { Intents, RootState } from './root-state'
import { getRules, resolvePersist, type StateRules, setRules } from './state-rules'

type Handler<A extends unknown[]> = (state: RootState, ...args: A) => RootState
type Operation = (...args: unknown[]) => unknown
type IntentEntry<K extends keyof Intents> = readonly [
  name: K,
  operation?: Intents[K] | undefined,
  reducer?: Handler<CentralArgs<K>> | undefined,
]
type CentralDispatch = (name: string, ...args: unknown[]) => unknown

/** Every named operation, for the registry and the browser's console. Code imports the function that an owner exports. */
export const intents = {} as Intents
const operations = intents as unknown as Record<string, Operation | undefined>

const handlers = new Map<string, Handler<unknown[]>>()

let centralDispatch: CentralDispatch | undefined

export function setCentralDispatch(dispatch: CentralDispatch): void {
  centralDispatch = dispatch
}

function dispatchByName(name: string, args: unknown[]): unknown {
  if (!centralDispatch) throw new Error(`"${name}" was called before the store was made`)
  return centralDispatch(name, ...args)
}

function map<K extends keyof Intents>(name: K): Intents[K] {
  // Looked up at the call, so that a caller may be made before the operation is registered.
  const caller = (...args: unknown[]) => {
    const operation = operations[name]
    if (!operation) throw new UnexpectedError(`"${name}" has no owner: whoever registers it isn't loaded`)
    return operation(...args)
  }
  return caller as Intents[K]
}

// NoInfer: without it the compiler tries the operation against all intents at once, which are too many.
function intent<K extends keyof Intents>(name: K, operation?: NoInfer<Intents[K]>): Intents[K] {
  if (Object.hasOwn(operations, name)) console.warn(`[ERROR]: intent already exists on ${name}`)
  else operations[name] = (operation as Operation | undefined) ?? ((...args) => dispatchByName(name, args))
  return map(name)
}

function action<K extends CentralName>(name: K) {
  return (
    ...args: K extends keyof Intents ? Parameters<Extract<Intents[K], (...args: never[]) => unknown>> : CentralArgs<K>
  ) =>
    (() => {
      const operation = operations[name]
      return operation ? operation(...args) : dispatchByName(name, args)
    }) as Thunk<K extends keyof Intents ? ReturnType<Extract<Intents[K], (...args: never[]) => unknown>> : unknown>
}

function handler<K extends CentralName>(name: K, reducer: Handler<CentralArgs<K>>) {
  handlers.set(name, reducer as Handler<unknown[]>)
  return action(name)
}

function pair<K extends keyof Intents>(
  name: K,
  operation?: NoInfer<Intents[K]>,
  reducer?: NoInfer<Handler<CentralArgs<K>>>,
): Intents[K] {
  if (reducer) handler(name, reducer)
  return intent(name, operation)
}

export const intentRegistry = {
  /** Registers the operation of a name; without one, calling the intent dispatches the central action of that name. */
  intent,
  /** A caller of the intent, whether it is registered yet or not. */
  map,
  /** Registers the reducer of a central action. */
  handler,
  /** Registers the reducer, when there is one, and the intent. */
  pair,
  pairs<Names extends (keyof Intents)[]>(entries: readonly [...{ [I in keyof Names]: IntentEntry<Names[I]> }]): void {
    // As one call for all names, its arguments would be every combination of theirs.
    for (const entry of entries) (pair as Operation)(...entry)
  },
  /** A creator of thunks that call the intent or, where there is none, dispatch the central action. */
  action,
}

const startValues: Partial<RootState> = {}
let whenStartValueComesLate: ((key: keyof RootState, isNew: boolean) => void) | undefined

/**
 * Gives a root key the value that it has before anything changes it, and says what becomes of it. A store that exists
 * already takes the key in, with what was saved of it.
 */
export function registerStartValue<K extends keyof RootState>(
  key: K,
  value: RootState[K],
  { persist, reach }: StateRules<RootState[K]>,
): void {
  const isNew = getRules(key) === undefined
  setRules(key, resolvePersist(persist, value), reach)
  if (value !== undefined) startValues[key] = value
  whenStartValueComesLate?.(key, isNew)
}

export function onLateStartValue(listener: (key: keyof RootState, isNew: boolean) => void): void {
  whenStartValueComesLate = listener
}

/** The whole state as it begins: each root key with its start value. */
export function createLegacyRootState(): RootState {
  return { ...startValues } as RootState
}

export function centralReducer(
  state: RootState | undefined,
  { type, payload }: { type: string; payload?: unknown },
): RootState {
  const current = state ?? createLegacyRootState()
  const reduce = handlers.get(type)
  return reduce ? reduce(current, ...((payload ?? []) as unknown[])) : current
}
