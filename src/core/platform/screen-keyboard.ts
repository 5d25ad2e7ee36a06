import { isWebKit } from './platform'

/**
 * By how many pixels a keyboard on the screen covers what ends there. Other browsers make the window smaller for it; WebKit
 * lays it over the page. An enlarged window shows less of the page, too: there, the user moves it.
 */
export function coveredByKeyboard({ bottom }: DOMRect): number {
  if (!isWebKit() || !visualViewport || visualViewport.scale > 1.01) return 0
  return Math.max(0, bottom - visualViewport.offsetTop - visualViewport.height)
}

/** Calls when a keyboard may have come or gone. Returns what ends it. */
export function onKeyboard(listener: () => void): () => void {
  const end = new AbortController()
  if (isWebKit())
    for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, listener, { signal: end.signal })
  return () => end.abort()
}
