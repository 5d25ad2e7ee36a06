/** Of a page that is closed, nothing goes on. */
type Listener = (isClosing: boolean) => void

const keepers = new Set<Listener>()
const savers = new Set<Listener>()

const tell =
  (listeners: Set<Listener>) =>
  (isClosing = false) => {
    for (const listener of [...listeners]) listener(isClosing)
  }
const keepAll = tell(keepers)
const saveAll = tell(savers)

/**
 * Whoever has to do with the page may not come back to it: it is hidden, frozen or closed, another document opens, or another
 * window signs out. Phones end hidden pages without a word. Nothing ends by this, for most come back and go on.
 */
export function tellLeaving(): void {
  keepAll()
  saveAll()
}

const add = (listeners: Set<Listener>, listener: Listener) => {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Puts what is half done on the pages, if it can stand there by itself. */
export const onLeaving = (keep: Listener): (() => void) => add(keepers, keep)

/** Saves what the page has, together with what was just kept. */
export const onSavingAtLeaving = (save: Listener): (() => void) => add(savers, save)

let isClosed = false
/** Whether the user has left the page. What is asked for now must outlive it. */
export const isPageClosed = (): boolean => isClosed
// It may come back just as it was.
globalThis.addEventListener?.('pageshow', () => (isClosed = false))
globalThis.addEventListener?.('pagehide', () => (isClosed = true), { capture: true })

// One listener after the other: between them, the browser does what waits for a promise, such as the markup of a stroke.
for (const tellThem of [keepAll, saveAll]) {
  globalThis.document?.addEventListener('visibilitychange', () => document.hidden && tellThem(), { capture: true })
  globalThis.document?.addEventListener('freeze', () => tellThem(), { capture: true })
  globalThis.addEventListener?.('pagehide', () => tellThem(true), { capture: true })
}
