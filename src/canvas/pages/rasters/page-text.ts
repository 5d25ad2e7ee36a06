import type { PageTextResult } from '@/pdf-worker/contract'

declare global {
  interface WindowEventMap {
    /** The text of the page with this id has come or gone. */
    pageText: CustomEvent<string>
  }
}

type PageText = PageTextResult | Promise<PageTextResult>

/** By page id; a promise while the file is read */
const pageTextCache = new Map<string, PageText>()

export const getCachedPageText = (pageId: string): PageText | undefined => pageTextCache.get(pageId)

export function setCachedPageText(pageId: string, text: PageText | null): void {
  if (text) pageTextCache.set(pageId, text)
  else if (!pageTextCache.delete(pageId)) return
  if (text instanceof Promise) {
    // Whoever needs the text next has it read again.
    text.catch(() => {
      if (pageTextCache.get(pageId) === text) setCachedPageText(pageId, null)
    })
  }
  window.dispatchEvent(new CustomEvent('pageText', { detail: pageId }))
}

/** Calls back soon and at every change, without a text where there is none. Returns what stops it. */
export function onPageText(pageId: string, callback: (text: PageTextResult | undefined) => void): () => void {
  let isStopped = false
  async function tell() {
    const entry = getCachedPageText(pageId)
    // A failed reading takes the text out of the cache, which is told, too.
    const text = await Promise.resolve(entry).catch(() => undefined)
    if (!isStopped && getCachedPageText(pageId) === entry) callback(text)
  }
  const listener = ({ detail }: WindowEventMap['pageText']) => {
    if (detail === pageId) void tell()
  }
  window.addEventListener('pageText', listener)
  void tell()
  return () => {
    isStopped = true
    window.removeEventListener('pageText', listener)
  }
}
