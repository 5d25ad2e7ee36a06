import { memoizeLast } from '@/core/async/calls'
import { getHistory, type LocationTarget, type PageLocation, resolveLocation } from '@/core/navigation/browser-history'
import { compose } from './calls'

type QueryValue = string | readonly string[]
export type Query = Readonly<Record<string, QueryValue>>
type LooseQuery = Readonly<Record<string, QueryValue | number | boolean | null | undefined>>

function readQuery(search: string): Query {
  const params = new URLSearchParams(search)
  return Object.fromEntries(
    [...new Set(params.keys())].map((name) => {
      const values = params.getAll(name)
      return [name, values.length > 1 ? values : String(values[0])]
    }),
  )
}

/** The parameters of an address; a repeated one is a list. The same text gives the same object. */
export const parseSearch = memoizeLast(readQuery)

function writeQuery(query: LooseQuery): string {
  const params = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) {
    if (value === null || value === undefined) continue
    for (const item of Array.isArray(value) ? value : [value]) params.append(name, String(item))
  }
  return params.toString()
}

type HashQuery = Omit<PageLocation, 'hash'> & { hash?: string | LooseQuery }

function withTextHash(location: HashQuery): PageLocation {
  const { hash } = location
  if (typeof hash !== 'object') return location as PageLocation
  const text = writeQuery(hash)
  return { ...location, hash: text && `#${text}` }
}

/** Where a target leads. Of a list of functions the last one is applied first. */
export function toLocation(target: LocationTarget): PageLocation {
  if (typeof target === 'string') return resolveLocation(target)
  if (typeof target === 'function') return withTextHash(target(getHistory().location))
  if (!Array.isArray(target)) return target as PageLocation
  const steps = target as readonly ((location: PageLocation) => PageLocation)[]
  return withTextHash(compose(...steps)(getHistory().location))
}

function isTransient(state: unknown): boolean {
  return typeof state === 'object' && state !== null && 'transient' in state && Boolean(state.transient)
}

/** An entry marked as transient, such as an open menu, is replaced instead of kept. */
export function navigate(target: LocationTarget, state?: unknown): void {
  const { push, replace, location: current } = getHistory()
  const location = toLocation(target)
  const go = isTransient(current.state) ? replace : push
  go(location, state ?? location.state)
}

export function navigateReplace(target: LocationTarget, state?: unknown): void {
  const location = toLocation(target)
  getHistory().replace(location, state ?? location.state)
}

/** A step for `navigate` that changes the query and keeps the rest. */
export function updateLocationQuery(query: LooseQuery | ((current: Query, location: PageLocation) => LooseQuery)) {
  return <L extends PageLocation>(location: L): L => {
    const next = typeof query === 'function' ? query(parseSearch(location.search ?? ''), location) : query
    const search = writeQuery(next)
    return { ...location, search: search && `?${search}` }
  }
}
