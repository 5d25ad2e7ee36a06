import { delayResolve, once } from '../async/calls'
import { isFormBegun, lastTouch, REST_MS } from '../messaging/touches'
import { createConnection, setPageRenewal } from '../storage/database-connection'
import { setUnsaved } from '../storage/unsaved-work'
import { isWebKit } from './platform'

const LOOK_AGAIN_MS = 1000

const SAMPLE = 'sample'
let isLasting = false

/** Whether the next page finds what this one has kept. Until that is known, it doesn't. */
export const areDatabasesLasting = (): boolean => isLasting

/** Databases of private windows end with the process that keeps them. They can be told by what they don't take. */
async function lookWhetherLasting(): Promise<void> {
  const database = await createConnection(SAMPLE, 1).open()
  await database.put(SAMPLE, { key: SAMPLE, val: new Blob([SAMPLE]) })
  isLasting = true
}

/**
 * iPads end the process that keeps the databases while the browser sleeps. All is still in them, but the page never gets one
 * again; a new page does. It is loaded as soon as nothing is lost by it. Where somebody is at work or goes on meanwhile, the
 * page stays: they hear of what can't be saved.
 */
export function renewWhenLost(): void {
  if (!isWebKit()) return
  lookWhetherLasting().catch(() => undefined)
  const renew = once(async () => {
    const lostAt = Date.now()
    // Nor does a page that loses its databases again and again flicker.
    while (isLasting && lostAt - lastTouch() > REST_MS && !isFormBegun()) {
      // What the state still lacks in its database goes on in the local storage.
      setUnsaved('state', false)
      if (window.dispatchEvent(new Event('beforeunload', { cancelable: true }))) return window.location.reload()
      await delayResolve(undefined, LOOK_AGAIN_MS)
    }
  })
  setPageRenewal(renew)
}
