type Listener = () => void

const keepers = new Set<Listener>()
const savers = new Set<Listener>()

/**
 * Whoever has to do with the page may not come back to it: it is hidden, frozen or closed, another document opens, or another
 * window signs out. Phones end hidden pages without a word. Nothing ends by this, for most come back and go on.
 * @public
 */
export function tellLeaving(): void {
  for (const tell of [...keepers, ...savers]) tell()
}

const add = (listeners: Set<Listener>, listener: Listener) => {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Keeps what is half done: a text, a label, a shape that is set point by point. */
export const onLeaving = (keep: Listener): (() => void) => add(keepers, keep)

/** Saves what the page has, together with what was just kept. */
export const onSavingAtLeaving = (save: Listener): (() => void) => add(savers, save)

globalThis.document?.addEventListener('visibilitychange', () => document.hidden && tellLeaving(), { capture: true })
globalThis.document?.addEventListener('freeze', tellLeaving, { capture: true })
globalThis.addEventListener?.('pagehide', tellLeaving, { capture: true })
