/*
 * Connects components to the store: enhancers add selected state, readers or dispatchers to the
 * props, or run a callback when state changes. Selectors come from factories that take the props
 * first and the state second. For selected state, a store change runs the selector, a comparison
 * decides about a new render, and the render maps or combines the result into a prop. Failures in
 * guarded calls are reported and become undefined. Dispatchers and lazy readers work at the moment
 * of the call and subscribe to nothing.
 */
import { useEffect, useRef, useState } from 'react'
import { memoizeLast } from '@/core/async/calls'
import { UnexpectedError } from '@/core/errors'
import { type Deps, resolveDeps } from '@/core/hooks/effects'
import { useLatestRef } from '@/core/hooks/values'
import { dispatch, type StoreAction, storeAccessor, type Thunk, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { deepEqual } from '@/core/values/deep-equal'
import { shallowEqualArrays } from '@/core/values/lists'
import { type Enhancer, type With, withFields } from '../style/enhancer'
import { type Handler, useHandler } from './handlers'

type Selector<T> = (state: RootState) => T
type SelectorFactory<P, T> = (props: P) => Selector<T>

/** The value now, again whenever its identity changes. */
export const useStoreValue = <T>(selector: Selector<T>): T => useStoreSelector(selector)

/** One broken selector leaves its prop unset and is reported; the screen goes on. */
export function guardStoreCall<Args extends unknown[], R>(kind: string, name: string, fn: (...args: Args) => R) {
  // Catches what is thrown during the call itself; a promise that fn returns and that rejects
  // later passes through untouched.
  return (...args: Args): R | undefined => {
    try {
      return fn(...args)
    } catch (failure) {
      new UnexpectedError(`hooks: Error in ${kind}('${name}')`).withCause(failure).captureInSentry()
      return undefined
    }
  }
}

export function store<P, Name extends string>(
  name: Name,
): Enhancer<P, With<P, Record<Name, Pick<typeof storeAccessor, 'getState' | 'dispatch' | 'subscribe'>>>> {
  // Hands out the shared accessor itself, so this prop causes no render when the state changes.
  return (props) => withFields(props, { [name]: storeAccessor })
}

type ActionCreator = (...args: never[]) => StoreAction | Thunk<unknown>
/**
 * A thunk gives the type of its own result; for a plain action nothing is known about it.
 */
type DispatchResult<Create extends ActionCreator> = ReturnType<Create> extends Thunk<infer R> ? R : unknown
type Dispatcher<Create extends ActionCreator> = (...args: Parameters<Create>) => DispatchResult<Create> | undefined

function createDispatcher<Create extends ActionCreator>(name: string, create: Create): Dispatcher<Create> {
  // Both the creator and the dispatch run inside the guard, so a failure in either gives the
  // caller undefined.
  return guardStoreCall('dispatcher', name, (...args: Parameters<Create>) =>
    dispatch(create(...args) as Thunk<DispatchResult<Create>>),
  )
}

export function dispatcher<P, Name extends string, Create extends ActionCreator>(
  name: Name,
  create: Create,
): Enhancer<P, With<P, Record<Name, Dispatcher<Create>>>> {
  // Made once per enhancer and shared by its components, so the prop keeps its identity between
  // renders.
  const call = createDispatcher(name, create)
  return (props) => withFields(props, { [name]: call })
}

export function dispatchHandler<
  P,
  Name extends string,
  Create extends ActionCreator,
  Fn extends (...args: never[]) => unknown,
>(
  name: Name,
  create: Create,
  factory: (dispatchAction: Dispatcher<Create>) => (props: P, handler: Handler<P, Fn>) => Fn,
): Enhancer<P, With<P, Record<Name, Handler<P, Fn>>>> {
  // The factory runs once, when the enhancer is built; props reach the handler later, through
  // useHandler.
  const makeHandler = factory(createDispatcher(name, create))
  return (props) => withFields(props, { [name]: useHandler(props, makeHandler) })
}

export function storeState<P, Name extends string, T, R = T>(
  name: Name,
  selectorFactory: SelectorFactory<P, T>,
  map: (selected: T, props: P) => R = (selected) => selected as unknown as R,
): Enhancer<P, With<P, Record<Name, R | undefined>>> {
  // The factory runs again at each selection, so a selector that remembers its last result must be
  // created outside it, or the memory is lost.
  const select = guardStoreCall('storeState', name, (props: P, state: RootState) => selectorFactory(props)(state))
  const mapped = guardStoreCall('storeState', name, map)
  // The hook runs as an argument, before and outside the guard around map. If the selection
  // failed, map is called with undefined.
  return (props) => withFields(props, { [name]: mapped(useStoreValue((state) => select(props, state)) as T, props) })
}

/** A function that reads the state of the moment of the call. */
export function lazyStoreState<P, Name extends string, Args extends unknown[], T, R = T>(
  name: Name,
  selectorFactory: (...args: Args) => Selector<T>,
  map: (selected: T) => R = (selected) => selected as unknown as R,
): Enhancer<P, With<P, Record<Name, (...args: Args) => R>>> {
  // This read is not guarded: an error in the selector or in map reaches the caller.
  const read = (...args: Args) => map(selectorFactory(...args)(storeAccessor.getState()))
  return (props) => withFields(props, { [name]: read })
}

interface MemoKind {
  kind: string
  /** The selector gives a list, whose items are compared one by one. */
  multi?: boolean
  /** A new result that says the same as the last one gives way to it. */
  keepEqual?: boolean
}

/**
 * Works in two stages: the selector's result decides whether the store causes a render, and the
 * combiner runs again only when that result or a dependency is another one. A combiner that reads
 * a prop not named in deps therefore keeps its older result when just that prop changes.
 */
function memoStore({ kind, multi, keepEqual }: MemoKind) {
  return <P, Name extends string, T, R>(
    name: Name,
    selectorFactory: SelectorFactory<P, T>,
    combiner: (props: P) => (...values: never[]) => R,
    deps: Deps<NoInfer<P>> = [],
  ): Enhancer<P, With<P, Record<Name, R | undefined>>> => {
    const select = guardStoreCall(kind, name, (props: P, state: RootState) => selectorFactory(props)(state))
    const combine = guardStoreCall(kind, name, (props: P, values: unknown[]) => combiner(props)(...(values as never[])))
    // With multi, a selector may build a new list each time, such as [user, page], without causing
    // a render while both items stay the same.
    const same = multi ? (a: unknown, b: unknown) => Object.is(a, b) || sameItems(a, b) : Object.is
    return (props) => {
      const selected = useStoreSelector((state) => select(props, state), same)
      const latest = useLatestRef(props)
      const result = useRef<R>(undefined)
      // The memory is made at the first render, so the combiner has to get later props through the
      // ref.
      const [memoized] = useState(() => memoizeLast((...values: unknown[]) => combine(latest.current, values)))
      // The items become separate arguments, followed by the dependencies: a selected [a, b] and
      // one dependency x call the combiner with (a, b, x). Without multi the list is a single
      // argument.
      const values = multi && Array.isArray(selected) ? selected : [selected]
      const next = memoized(...values, ...resolveDeps(deps, props))
      // With keepEqual, a new ['Mara!'] gives way to the earlier ['Mara!'], so children that
      // compare props by identity aren't disturbed.
      if (!keepEqual || !deepEqual(next, result.current)) result.current = next
      return withFields(props, { [name]: result.current })
    }
  }
}

const sameItems = (a: unknown, b: unknown) => Array.isArray(a) && Array.isArray(b) && shallowEqualArrays(a, b)

export const memoStoreState = memoStore({ kind: 'memoStoreState' })
export const memoStoreStateMulti = memoStore({ kind: 'memoStoreStateMulti', multi: true })
export const memoStoreStateEquals = memoStore({ kind: 'memoStoreStateEquals', keepEqual: true })
export const memoStoreStateMultiEquals = memoStore({ kind: 'memoStoreMultiStateEquals', multi: true, keepEqual: true })

/** Calls back when the selected value or a dependency is another one than at the last call; renders nothing anew. */
export function onStoreChange<P, T>(
  selectorFactory: SelectorFactory<P, T>,
  callback: (props: P, propsHolder: { current: P }) => (selected: T, valueHolder: { current: T | undefined }) => void,
  deps: Deps<NoInfer<P>> = [],
  { multi = false } = {},
): Enhancer<P, P> {
  return (props) => {
    const latest = useLatestRef(props)
    const holder = useRef<T>(undefined)
    const seen = useRef<readonly unknown[]>(undefined)
    const values = resolveDeps(deps, props)
    const latestValues = useLatestRef(values)
    const [check] = useState(() => () => {
      const selected = selectorFactory(latest.current)(storeAccessor.getState())
      const now = [...(multi && Array.isArray(selected) ? selected : [selected]), ...latestValues.current]
      // Nothing has been seen at the first check, so the callback also runs once after mounting.
      if (seen.current && shallowEqualArrays(seen.current, now)) return
      // Recorded before the callback runs: if it dispatches, the check that follows finds the new
      // values here and doesn't call back again for them.
      seen.current = now
      holder.current = selected
      // The callback gets the selected value and also the holder, in which a callback that goes on
      // later can find a newer one.
      callback(latest.current, latest)(selected, holder)
    })
    // Subscribing comes before the first check, because effects run in the order they are
    // declared.
    useEffect(() => storeAccessor.subscribe(check), [check])
    // Covers mounting and changed dependencies, which the store doesn't announce. React expects a
    // dependency list of constant length, so deps must resolve to the same number of values at
    // each render.
    useEffect(check, [check, ...values])
    return props
  }
}
