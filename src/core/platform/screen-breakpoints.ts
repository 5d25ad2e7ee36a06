import { useMemo, useSyncExternalStore } from 'react'

/** Style values that code needs as well, under the names that they have in the style sheets. */
const CSS_VARIABLES = {
  '--grey-2': '#DEDEE1',
  '--grey-4': '#878E97',
  '--grey-5': '#626975',
  '--danger': '#E6563D',
  '--bp-smaller': '(max-width: 551px)',
  '--bp-small': '(min-width: 552px) and (max-width: 1023px)',
  '--bp-medium': '(min-width: 1024px) and (max-width: 1439px)',
  '--bp-large': '(min-width: 1440px) and (max-width: 1535px)',
  '--bp-xlarge': '(min-width: 1536px)',
} as const

/** Smallest width of the window in CSS pixels at which each of these is active. */
export const BREAKPOINTS = { xs: 480, sm: 640, md: 768, lg: 1024, xl: 1280, '2xl': 1536 } as const
export type BreakpointName = keyof typeof BREAKPOINTS

interface WindowSize {
  width: number
  height: number
}

/** The names that styled components use for their variants; the last three belong to screens that we never have. */
export const DEVICE_BREAKPOINTS: readonly (readonly [name: string, test: (size: WindowSize) => boolean])[] = [
  ['mobile', () => true],
  ['phone', ({ width }) => width < 500],
  ['tablet', ({ width }) => width >= 500],
  ['laptop', () => false],
  ['desktop', () => false],
  ['monitor', () => false],
]

type MediaQuery = Pick<MediaQueryList, 'matches' | 'addEventListener' | 'removeEventListener'>

/** Where the platform knows no media queries, one that always answers with the fallback. */
function mediaQuery(query: string | null | undefined, fallback?: unknown): MediaQuery {
  if (query && globalThis.matchMedia) return globalThis.matchMedia(query)
  return { matches: Boolean(fallback), addEventListener: () => undefined, removeEventListener: () => undefined }
}

let queries: readonly { mq: MediaQuery; value: number }[] | undefined

/** The five layouts, from smaller to xlarge. Always the same list, so that listeners stay attached. */
export function BREAKPOINT_QUERIES() {
  queries ??= [
    { mq: mediaQuery(CSS_VARIABLES['--bp-smaller']), value: 0 },
    { mq: mediaQuery(CSS_VARIABLES['--bp-small']), value: 1 },
    { mq: mediaQuery(CSS_VARIABLES['--bp-medium'], true), value: 2 },
    { mq: mediaQuery(CSS_VARIABLES['--bp-large']), value: 3 },
    { mq: mediaQuery(CSS_VARIABLES['--bp-xlarge']), value: 4 },
  ]
  return queries
}

export function getBreakpointIndex(): number | undefined {
  return BREAKPOINT_QUERIES().find(({ mq }) => mq.matches)?.value
}

const widthQueries = new Map<BreakpointName, MediaQuery>()

function widthQuery(name: BreakpointName): MediaQuery {
  const query = widthQueries.get(name) ?? mediaQuery(`(min-width: ${BREAKPOINTS[name]}px)`)
  widthQueries.set(name, query)
  return query
}

const NAMES = Object.keys(BREAKPOINTS) as BreakpointName[]

function subscribeToWidth(onChange: () => void) {
  for (const name of NAMES) widthQuery(name).addEventListener('change', onChange)
  return () => {
    for (const name of NAMES) widthQuery(name).removeEventListener('change', onChange)
  }
}

export function useBreakpoint(name: BreakpointName): boolean {
  return useSyncExternalStore(subscribeToWidth, () => widthQuery(name).matches)
}

export function useActiveBreakpoints(): ReadonlySet<BreakpointName> {
  // Each breakpoint includes the smaller ones, so their count says which are active.
  const count = useSyncExternalStore(subscribeToWidth, () => NAMES.filter((name) => widthQuery(name).matches).length)
  return useMemo(() => new Set(NAMES.slice(0, count)), [count])
}

function subscribeToSize(onChange: () => void) {
  window.addEventListener('resize', onChange)
  return () => window.removeEventListener('resize', onChange)
}

export const useWindowWidth = (): number => useSyncExternalStore(subscribeToSize, () => window.innerWidth)
export const useWindowHeight = (): number => useSyncExternalStore(subscribeToSize, () => window.innerHeight)
