/** What would be lost if the page were closed now. */
const unsaved = new Set<string>()

export const isUnsaved = (what: string): boolean => unsaved.has(what)

const askBeforeLeaving = (event: Event) => event.preventDefault()

/** While anything can't be saved, the browser asks before it closes the page. */
export function setUnsaved(what: string, isUnsaved: boolean): void {
  if (isUnsaved) unsaved.add(what)
  else unsaved.delete(what)
  // Only as long as there is a need: some browsers load a page that asks anew on the way back to it.
  if (unsaved.size > 0) globalThis.addEventListener?.('beforeunload', askBeforeLeaving)
  else globalThis.removeEventListener?.('beforeunload', askBeforeLeaving)
}
