import { newId } from '../values/ids'
import type { AppStore, StoreAction } from './access'

/** Actions that tell who is present in a document just now, and to this tab alone. */
const PRESENCE_ACTION_TYPES = [
  'canvasActiveUsersAdd',
  'canvasActiveUsersRemove',
  'canvasActiveUsersRemoveAll',
  'canvasFollowersAdd',
  'canvasFollowersRemove',
  'canvasFollowersRemoveAll',
  'canvasFollowingUserSet',
  'canvasMyConnectionIdSet',
  'canvasPresentingUsersAdd',
  'canvasPresentingUsersRemove',
  'canvasPresentingUsersRemoveAll',
]

export const NON_BROADCAST_ACTION_TYPES: ReadonlySet<string> = new Set([
  '@@INIT',
  'persist/REHYDRATE',
  'persist/PERSIST',
  'persist/PURGE',
  'persist/FLUSH',
  'breakpointSet',
  'messagesPush',
  'messagesRemove',
  'messagesUpdate',
  ...PRESENCE_ACTION_TYPES,
])

/** Names this tab to the others. */
export const storeTabId = newId()

// Only a page has other tabs to talk to; elsewhere an open channel would keep the process alive.
const storeActionsChannel =
  typeof document === 'object' && typeof BroadcastChannel === 'function'
    ? new BroadcastChannel('storeActions')
    : undefined

/** Mirrors an action to the other tabs, unless it concerns this one alone. */
export function broadcastAction(action: StoreAction): void {
  // The other tabs ignore central actions, and markups change with every one: the text for them is not even made.
  if (!storeActionsChannel || action.isCentral || action.noBroadcast === true) return
  if (NON_BROADCAST_ACTION_TYPES.has(action.type) || action.type.startsWith('@@redux/')) return
  storeActionsChannel.postMessage(JSON.stringify({ id: storeTabId, action }))
}

export function receiveBroadcastActions(store: Pick<AppStore, 'dispatch'>): void {
  storeActionsChannel?.addEventListener('message', ({ data }: MessageEvent<string>) => {
    const { id, action } = JSON.parse(data) as { id: string; action: StoreAction }
    if (id === storeTabId || action.isCentral) return
    store.dispatch({ ...action, isFromBroadcast: true })
  })
}
