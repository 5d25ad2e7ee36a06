import {
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useReducer,
  useSyncExternalStore,
} from 'react'
import {
  UNSAFE_createBrowserHistory as createBrowserHistory,
  type Location,
  type Path,
  parsePath,
  Router,
} from 'react-router'
import { once } from '../async/calls'
import { addBreadcrumb } from '../diagnostics/crash-reporting'
import { safeAddress } from '../diagnostics/safe-address'
import { useStableCallback } from '../hooks/callbacks'
import { createEventEmitter } from '../messaging/event-emitter'

export type PageLocation = Partial<Path> & { state?: unknown }
export type HistoryAction = 'POP' | 'PUSH' | 'REPLACE'
type HistoryListener = (location: Location, action: HistoryAction) => void
/** Answers whether the navigation may go on. */
type NavigationGuard = (next: PageLocation, action: HistoryAction) => boolean
type LocationFunction = (location: Location) => PageLocation

/** An address, a location, or what makes one from the current location. */
export type LocationTarget = string | PageLocation | LocationFunction | readonly LocationFunction[]

const MAX_BREADCRUMB = 100

function leaveBreadcrumb({ pathname, search, hash }: Location, action: HistoryAction) {
  if (action === 'REPLACE') return
  const fullPath = safeAddress((pathname || '/') + search + hash)
  const message = `${action} "${fullPath.slice(0, MAX_BREADCRUMB)}..."`
  addBreadcrumb({ level: 'debug', category: 'router', message, data: { action, fullPath } })
}

function createHistory() {
  // The router's own history, the one behind its browser router. It takes a single listener; we have many.
  const browser = createBrowserHistory({ v5Compat: true })
  const navigations = createEventEmitter<{ navigate: Parameters<HistoryListener> }>()
  const guards = new Set<NavigationGuard>()
  const isAllowed: NavigationGuard = (next, action) => [...guards].every((guard) => guard(next, action))
  let isReturning = false
  browser.listen(({ location, action, delta }) => {
    // The browser has gone back before anybody could be asked: a refusal is a way back to where the user was.
    if (isReturning) isReturning = false
    else if (action === 'POP' && delta && !isAllowed(location, action)) {
      isReturning = true
      browser.go(-delta)
    } else navigations.emit('navigate', [location, action])
  })

  const history = {
    get location() {
      return browser.location
    },
    get action(): HistoryAction {
      return browser.action
    },
    createHref: browser.createHref,
    push(to: string | PageLocation, state?: unknown) {
      if (isAllowed(typeof to === 'string' ? parsePath(to) : to, 'PUSH')) browser.push(to, state)
    },
    replace(to: string | PageLocation, state?: unknown) {
      if (isAllowed(typeof to === 'string' ? parsePath(to) : to, 'REPLACE')) browser.replace(to, state)
    },
    go: browser.go,
    goBack: () => browser.go(-1),
    /** Asks before every navigation; returns the function that lifts the guard. */
    guard(guard: NavigationGuard) {
      guards.add(guard)
      return () => {
        guards.delete(guard)
      }
    },
    /** Asks them, too, for what closes without a navigation. */
    mayLeave: () => isAllowed(browser.location, 'REPLACE'),
    /** Calls back after every navigation; returns the function that stops it. */
    listen: (listener: HistoryListener) => navigations.on('navigate', (args) => listener(...args)),
  }
  history.listen(leaveBreadcrumb)
  return history
}

export type BrowserHistory = ReturnType<typeof createHistory>

/** The page's one history, made on the first call. */
export const getHistory = once(createHistory) as () => BrowserHistory

/** The router over the page's history, so that screens hear of every navigation, whoever asked for it. */
export function HistoryRouter({ children }: { children?: ReactNode }) {
  const history = getHistory()
  const [, rerender] = useReducer((count: number) => count + 1, 0)
  // Before the first effects of the screens below, which may navigate.
  useLayoutEffect(() => history.listen(rerender), [history])
  return (
    <Router location={history.location} navigationType={history.action as never} navigator={history}>
      {children}
    </Router>
  )
}

/** Calls back when the user has gone back or forward to another screen. */
export function useWayBack(onLeave: () => void): void {
  const leave = useEffectEvent(onLeave)
  useEffect(() => {
    const history = getHistory()
    let { pathname } = history.location
    return history.listen((location, action) => {
      if (action === 'POP' && location.pathname !== pathname) leave()
      pathname = location.pathname
    })
  }, [])
}

export function resolveLocation(target: LocationTarget): PageLocation {
  const { location } = getHistory()
  if (typeof target === 'string') return { pathname: '', search: '', hash: '', ...parsePath(target) }
  if (typeof target === 'function') return target(location)
  if (!Array.isArray(target)) return target as PageLocation
  let built = location
  for (const step of target as readonly LocationFunction[]) built = { ...built, ...step(built) }
  return built
}

export function pushLocation(target: LocationTarget): void {
  const location = resolveLocation(target)
  getHistory().push(location, location.state)
}

export function replaceLocation(target: LocationTarget): void {
  const location = resolveLocation(target)
  getHistory().replace(location, location.state)
}

/** Changes the parameters of a location's address. */
function withSearch(transform: (params: URLSearchParams) => URLSearchParams) {
  return <L extends PageLocation>(location: L): L => {
    const search = transform(new URLSearchParams(location.search)).toString()
    return { ...location, search: search && `?${search}` }
  }
}

type ParameterValues = Readonly<Record<string, string | number | boolean | null | undefined>>

/** Sets the named parameters and removes those without a value; the others stay. */
export function withSearchParams(values: ParameterValues | (() => ParameterValues)) {
  return withSearch((params) => {
    for (const [name, value] of Object.entries(typeof values === 'function' ? values() : values)) {
      if (value === null || value === undefined) params.delete(name)
      else params.set(name, String(value))
    }
    return params
  })
}

/** The values of a parameter that is meant for once: a reload doesn't find them again. */
export function takeSearchParam(name: string): string[] {
  const values = new URLSearchParams(getHistory().location.search).getAll(name)
  if (values.length > 0) replaceLocation(withSearchParams({ [name]: null }))
  return values
}

/** Tells the readers of each parameter when its value has changed. */
const queryParamStore = once(() => {
  const history = getHistory()
  const emitter = createEventEmitter<Record<string, string | null>>()
  const store = { latest: new URLSearchParams(history.location.search), emitter }
  history.listen(({ search }) => {
    const before = store.latest
    store.latest = new URLSearchParams(search)
    for (const name of new Set([...before.keys(), ...store.latest.keys()])) {
      const value = store.latest.get(name)
      if (value !== before.get(name)) emitter.emit(name, value)
    }
  })
  return store
}) as () => { latest: URLSearchParams; emitter: ReturnType<typeof createEventEmitter<Record<string, string | null>>> }

/** The parameter's value in the page's address, or null. */
export function useSearchParam(name: string): string | null {
  const store = queryParamStore()
  const subscribe = useCallback((onChange: () => void) => store.emitter.on(name, onChange), [store, name])
  return useSyncExternalStore(subscribe, () => store.latest.get(name))
}

type NewValue = string | number | null | undefined

/** A state that lives in the page's address, so that links and the back button restore it. */
export function useSearchParamState(
  name: string,
  navigate: (address: string) => void,
): [value: string | null, setValue: (value: NewValue | ((current: string | null) => NewValue)) => void] {
  const value = useSearchParam(name)
  const setValue = useStableCallback((next: NewValue | ((current: string | null) => NewValue)) => {
    const { pathname, search, hash } = getHistory().location
    const params = new URLSearchParams(search)
    const text = typeof next === 'function' ? next(params.get(name)) : next
    if (text) params.set(name, String(text))
    else params.delete(name)
    navigate(`${pathname}?${params}${hash}`)
  })
  return [value, setValue]
}
