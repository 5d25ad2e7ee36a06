import { type ComponentType, createElement, lazy, useEffect, useState } from 'react'
import { isUntouched, isWriting } from '../messaging/touches'
import { delayResolve, retry, singleFlight } from './calls'

const ATTEMPTS = 4

/** For parts that are fetched while the page is open: a moment without a network must not cost the whole page. */
export function loadPart<Part>(load: () => Promise<Part>, attempts = ATTEMPTS): Promise<Part> {
  // Who tries without end would wait for ever for what a new release has replaced.
  const loadOrRenew = () =>
    load().catch(async (failure) => {
      await renewOldRelease()
      throw failure
    })
  return retry(attempts === Infinity ? loadOrRenew : load, {
    attempts,
    timeout: 250,
    backoffMultiplier: 2,
    maxTimeout: 10_000,
  })
}

/** React keeps a failure for good. Each of these makes it ask anew. */
const failed = new Set<() => void>()

export interface LazyPart<Props extends object> {
  (props: Props): React.ReactNode
  /** Fetches the code before it is shown. */
  readonly load: () => Promise<unknown>
}

interface ChosenPartProps<Props> {
  readonly choose: () => ComponentType<Props>
  readonly props: Props
}

/** Whatever is on the screen stays the same component. */
function ChosenPart<Props extends object>({ choose, props }: ChosenPartProps<Props>) {
  const [Part] = useState(choose)
  return createElement(Part, props)
}

/** A component whose code is fetched when it is first shown. What nobody asked for may be tried without end. */
export function lazyPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  attempts?: number,
): LazyPart<Props> {
  let request: Promise<{ default: ComponentType<Props> }> | undefined
  let Part: ComponentType<Props> = lazy(load)
  /** What is there already is shown at once: React leaves a placeholder on the screen for 300 ms. */
  let ready: ComponentType<Props> | undefined

  function load() {
    request ??= loadPart(fetchPart, attempts).then((part) => {
      ready = part
      return { default: part }
    })
    request.catch(() => {
      request = undefined
      failed.add(() => {
        Part = lazy(load)
      })
    })
    return request
  }
  const choose = () => ready ?? Part
  return Object.assign((props: Props) => createElement(ChosenPart<Props>, { choose, props }), { load })
}

/** By then, the first screen has what it needs. */
const LATER_MS = 3000

/** Fetches what somebody may open when the connection has ended meanwhile. */
export function useFetchedLater(fetchParts: () => readonly Promise<unknown>[]): void {
  useEffect(() => {
    const timer = setTimeout(() => {
      for (const part of fetchParts()) part.catch(() => undefined)
    }, LATER_MS)
    return () => clearTimeout(timer)
  }, [fetchParts])
}

/** A connection can fall silent without ending. */
const PATIENCE_MS = 10_000

/** Nothing while the server can't be reached: what answers then, such as the sign-in page of a hotel, has no program. */
async function fetchPage(): Promise<string | undefined> {
  try {
    const response = await fetch('/', { cache: 'no-store', signal: AbortSignal.timeout(PATIENCE_MS) })
    const page = response.ok ? await response.text() : ''
    return page.includes('<script type="module"') ? page : undefined
  } catch {
    return undefined
  }
}

const ASK_EVERY_MS = 2000

export const canFetchParts = async (): Promise<boolean> => Boolean(await fetchPage())

/** Browsers don't notice every lost connection, nor that one is back. */
export function untilPartsCanBeFetched(signal: AbortSignal): Promise<void> {
  const ask = async () => {
    if (!(await canFetchParts())) throw new Error('The server can’t be reached')
  }
  return retry(ask, { attempts: Infinity, timeout: ASK_EVERY_MS, signal })
}

/** A new release has other files: those of the page that is open are gone from the server. */
export async function isReleaseReplaced(): Promise<boolean> {
  const script = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const page = await fetchPage()
  return Boolean(script && page) && !page?.includes(script ?? '')
}

/** So soon after it was loaded, a page would only be loaded again and again. */
const YOUNG_MS = 10_000

/** For a screen that can't be shown without what is gone from the server */
export async function reloadOldRelease(): Promise<void> {
  if (performance.now() > YOUNG_MS && (await isReleaseReplaced())) window.location.reload()
}

const LOOK_AGAIN_MS = 1000

const isAllKept = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
const mayRenew = () => performance.now() > YOUNG_MS && isUntouched() && isAllKept()

/**
 * For what nobody has asked for. A document that was just opened comes from the new release at once; where somebody is at
 * work, the page stays until they rest. Ends only where there is no new release.
 */
export const renewOldRelease = singleFlight(async () => {
  // Asked again after each wait: without a connection, the browser would have nothing to show.
  while (await isReleaseReplaced()) {
    if (mayRenew()) {
      window.location.reload()
      await new Promise(() => {})
    }
    while (!mayRenew()) await delayResolve(undefined, LOOK_AGAIN_MS)
  }
})

/**
 * For what somebody has just pressed: they wait for it, and the new release has it. Ends only where the page stays, and tells
 * whether it is an old one.
 */
export async function renewForAsker(): Promise<boolean> {
  const isReplaced = await isReleaseReplaced()
  if (isReplaced && performance.now() > YOUNG_MS && !isWriting() && isAllKept()) {
    window.location.reload()
    await new Promise(() => {})
  }
  return isReplaced
}

/** Whoever shows again what could not be fetched calls this first. */
export function requestFailedParts(): void {
  for (const renew of failed) renew()
  failed.clear()
}
