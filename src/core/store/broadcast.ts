import { sharedName } from '../messaging/visit'
import { newId } from '../values/ids'
import type { AppStore, StoreAction } from './access'
import type { RootState } from './root-state'
import { getAtPath } from './state-paths'

/** Names this tab to the others. */
const storeTabId = newId()

// Only a page has other tabs to talk to; elsewhere an open channel would keep the process alive.
const storeActionsChannel =
  typeof document === 'object' && typeof BroadcastChannel === 'function'
    ? new BroadcastChannel(sharedName('storeActions'))
    : undefined

interface TabAction {
  readonly id: string
  readonly action: StoreAction
}

/** Mirrors an action to the other tabs when it is meant for them. */
export function broadcastAction(action: StoreAction): void {
  if (action.isCentral || action.noBroadcast !== false) return
  const message: TabAction = { id: storeTabId, action }
  try {
    // As it is: a field that was emptied must be so elsewhere, and a text would leave it out.
    storeActionsChannel?.postMessage(message)
  } catch {
    // Keys of pages have functions, which can't be sent.
    storeActionsChannel?.postMessage(JSON.parse(JSON.stringify(message)))
  }
}

export const SET_VALUE = 'internal/setValue'

const sharedPaths: (readonly string[])[] = []

/** For a value that central actions change: they stay in their window, so the other windows get the value itself. */
export const shareValue = (path: readonly string[]): void => void sharedPaths.push(path)

export function broadcastValues({ noBroadcast }: StoreAction, before: RootState, after: RootState): void {
  if (noBroadcast || before === after) return
  for (const path of sharedPaths) {
    const value = getAtPath(after, path)
    if (value === getAtPath(before, path)) continue
    broadcastAction({ type: SET_VALUE, payload: [path, value], noBroadcast: false })
  }
}

/** Until this window knows what is saved, there is nothing that the others could have changed: what they tell waits. */
export function receiveBroadcastActions(store: Pick<AppStore, 'dispatch'>, whenLoaded: Promise<void>): void {
  storeActionsChannel?.addEventListener('message', async ({ data: { id, action } }: MessageEvent<TabAction>) => {
    if (id === storeTabId || action.isCentral) return
    await whenLoaded
    store.dispatch({ ...action, isFromBroadcast: true })
  })
}
