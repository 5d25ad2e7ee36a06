import { isWebKit } from './platform'

/** By then, the page has what it needs itself. */
const LATER_MS = 3000

/**
 * iPads end a tab in the background, and start its page anew from the browser's copy when it is shown without a connection.
 * Of a page that the browser may not freeze, there is none (`server/http/page.ts`), but of one in a frame there is. Asking
 * for it a second time has the copy know that it may not be frozen either.
 */
export function keepPageCopy(): void {
  if (!isWebKit() || window.top !== window || window.location.protocol !== 'https:') return
  setTimeout(() => {
    const frame = document.createElement('iframe')
    frame.hidden = true
    // It runs nothing.
    frame.sandbox.add('allow-same-origin')
    const address = window.location.href.replace(/#.*/, '')
    frame.addEventListener(
      'load',
      () => {
        frame.addEventListener('load', () => frame.remove(), { once: true })
        frame.src = address
      },
      { once: true },
    )
    frame.src = address
    document.body.append(frame)
  }, LATER_MS)
}
