/*
 * Turns the browser's location into props and state. `useLocationPart` subscribes a component to
 * the history and renders it again when the selected part differs; the query, pathname and
 * entry-state enhancers here read through it. Location states live in the `state` object of the
 * history entry, are written with `navigate` and are left by going back.
 */
import { useState, useSyncExternalStore } from 'react'
import { callIfFunction } from '@/core/hooks/callbacks'
import { type BooleanSetter, booleanSetter, type Setter } from '@/core/hooks/state'
import { type BrowserHistory, getHistory, useSearchParamState } from '@/core/navigation/browser-history'
import { type Enhancer, type FromProps, type With, withFields } from '../style/enhancer'
import { effect } from './effects'
import { navigate, navigateReplace, parseSearch, type Query, updateLocationQuery } from './navigation'

type Location = BrowserHistory['location']

/**
 * Kept outside the hook because `useSyncExternalStore` subscribes anew whenever it gets another
 * function.
 */
const subscribe = (onChange: () => void) => getHistory().listen(onChange)

/** A part of the current location; renders again whenever that part changes. */
function useLocationPart<T>(select: (location: Location) => T): T {
  // React compares the selected values by identity, so `select` must return the same value while
  // the location stays the same. A fresh object at each call would make it render without end.
  return useSyncExternalStore(subscribe, () => select(getHistory().location))
}

const searchOf = ({ search }: Location) => search

export function routerLocationQuery<P, Name extends string, T = Query>(
  name: Name,
  map: (query: Query) => T = (query) => query as T,
): Enhancer<P, With<P, Record<Name, T>>> {
  // The text is what gets compared, and it is parsed afterwards. `map` runs at each render, so an
  // object that it builds is a new one each time.
  return (props) => withFields(props, { [name]: map(parseSearch(useLocationPart(searchOf))) })
}

export function routerLocationPathname<P, Name extends string>(name: Name): Enhancer<P, With<P, Record<Name, string>>> {
  return (props) => withFields(props, { [name]: useLocationPart(({ pathname }) => pathname) })
}

type QueryUpdate = Extract<Parameters<typeof updateLocationQuery>[0], (...args: never[]) => unknown>

/** Runs at mount and whenever the query changes; a function that it returns rewrites the query. */
export function routerLocationQueryEffect<P>(
  fn: (props: P) => (query: Query) => QueryUpdate | undefined,
): Enhancer<P, P> {
  const run = effect<P>(
    (props: P) => {
      // Reads the history when the effect runs, so the query is the current one and not that of
      // the render.
      const update = fn(props)(parseSearch(getHistory().location.search))
      // A rewrite that changes the query triggers this effect again. The function must therefore
      // settle: return nothing, or an update that leaves the query as it is.
      if (typeof update === 'function') navigateReplace(updateLocationQuery(update))
    },
    [() => getHistory().location.search],
  )
  return (props) => {
    // The value isn't used. The subscription causes the render in which the effect's dependency is
    // looked at again.
    useLocationPart(searchOf)
    return run(props)
  }
}

type QuerySetter = ReturnType<typeof useSearchParamState>[1]

export function routerLocationQueryState<P, Name extends string, SetterName extends string>(
  name: Name,
  setterName: SetterName,
  { queryKey = name, routerMethod = 'replace' }: { queryKey?: string; routerMethod?: 'replace' | 'push' } = {},
): Enhancer<P, With<P, Record<Name, string | null> & Record<SetterName, QuerySetter>>> {
  const go = routerMethod === 'replace' ? navigateReplace : navigate
  return (props) => {
    const [value, setValue] = useSearchParamState(queryKey, go)
    return withFields(props, { [name]: value, [setterName]: setValue })
  }
}

interface LocationStateOptions {
  stateName?: string
  /** Further changes replace the entry, so that one step back leaves the state. */
  transient?: boolean
}

function readState<T>(stateName: string, fallback: T): T {
  const state: unknown = getHistory().location.state
  // `hasOwn` tells a stored null from a missing entry: `{ menu: null }` gives null and not the
  // fallback.
  const has = typeof state === 'object' && state !== null && Object.hasOwn(state, stateName)
  return has ? ((state as Record<string, T>)[stateName] as T) : fallback
}

/** A state that the back button leaves: it lives in the history's entry. */
function useLocationState<T>(stateName: string, fallback: T, transient: boolean): [T, Setter<T>] {
  // The setter below is made once and compares with this first fallback for the component's life.
  const [initial] = useState(() => fallback)
  const value = useLocationPart(() => readState(stateName, fallback))
  const [setValue] = useState(
    (): Setter<T> => (change) => {
      // Taken from the history at call time, so the setter needs no renewal when the value
      // changes.
      const current = readState(stateName, initial)
      const next = callIfFunction(change, current)
      if (next === current) return
      // Returning to the start value means leaving the entry. For a start of false, setting true
      // navigates to an entry that holds true, and setting false then goes one step back.
      if (next === initial) getHistory().goBack()
      else
        navigate({ pathname: getHistory().location.pathname, search: '', hash: '' }, { [stateName]: next, transient })
    },
  )
  return [value, setValue]
}

export function routerLocationState<P, Name extends string, SetterName extends string, T>(
  name: Name,
  setterName: SetterName,
  fallback: FromProps<P, T | null> = null,
  { stateName = name, transient = true }: LocationStateOptions = {},
): Enhancer<P, With<P, Record<Name, T | null> & Record<SetterName, Setter<T | null>>>> {
  return (props) => {
    // A fallback that is a function is called with the props at each render.
    const [value, setValue] = useLocationState<T | null>(stateName, callIfFunction(fallback, props), transient)
    return withFields(props, { [name]: value, [setterName]: setValue })
  }
}

export function routerLocationBoolState<P, Name extends string, SetterName extends string>(
  name: Name,
  setterName: SetterName,
  fallback: FromProps<P, boolean> = false,
  { stateName = name, transient = true }: LocationStateOptions = {},
): Enhancer<P, With<P, Record<Name, boolean> & Record<SetterName, BooleanSetter>>> {
  return (props) => {
    const [value, setValue] = useLocationState(stateName, callIfFunction(fallback, props), transient)
    // `setValue` never changes, so the wrapped setter can be made once and keeps its identity too.
    const [setter] = useState(() => booleanSetter(setValue))
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}
