import { createDeferred } from '../async/calls'
import { sharedName } from '../messaging/visit'

/** What would be lost if the page were closed now, and how to tell the other windows that it is no more. */
const unsaved = new Map<string, () => void>()

const lockName = (what: string) => sharedName(`unsaved ${what}`)

/** As long as this window is there, the others know that it has what nobody else has. */
function tellOthers(what: string): () => void {
  const { promise, resolve } = createDeferred<void>()
  globalThis.navigator?.locks?.request(lockName(what), { mode: 'shared' }, () => promise).catch(() => undefined)
  return () => resolve()
}

/** Whether any window has something that isn't kept yet */
export async function isUnsaved(what: string): Promise<boolean> {
  if (unsaved.has(what) || !globalThis.navigator?.locks) return unsaved.has(what)
  return navigator.locks.request(lockName(what), { ifAvailable: true }, async (lock) => lock === null)
}

const askBeforeLeaving = (event: Event) => event.preventDefault()

/** While anything can't be saved, the browser asks before it closes the page. */
export function setUnsaved(what: string, isUnsaved: boolean): void {
  if (isUnsaved && !unsaved.has(what)) unsaved.set(what, tellOthers(what))
  else if (!isUnsaved) {
    unsaved.get(what)?.()
    unsaved.delete(what)
  }
  // Only as long as there is a need: some browsers load a page that asks anew on the way back to it.
  if (unsaved.size > 0) globalThis.addEventListener?.('beforeunload', askBeforeLeaving)
  else globalThis.removeEventListener?.('beforeunload', askBeforeLeaving)
}
