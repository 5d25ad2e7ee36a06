type Listener = () => void

const keepers = new Set<Listener>()
const savers = new Set<Listener>()

const tell = (listeners: Set<Listener>) => () => {
  for (const listener of [...listeners]) listener()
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

/** Keeps what is half done: a text, a label, a shape that is set point by point. */
export const onLeaving = (keep: Listener): (() => void) => add(keepers, keep)

/** Saves what the page has, together with what was just kept. */
export const onSavingAtLeaving = (save: Listener): (() => void) => add(savers, save)

// One listener after the other: between them, the browser does what waits for a promise, such as the markup of a stroke.
for (const tellThem of [keepAll, saveAll]) {
  globalThis.document?.addEventListener('visibilitychange', () => document.hidden && tellThem(), { capture: true })
  globalThis.document?.addEventListener('freeze', tellThem, { capture: true })
  globalThis.addEventListener?.('pagehide', tellThem, { capture: true })
}
