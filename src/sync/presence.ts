import { trackEvent } from '@/account/usage-events'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart } from '@/core/store/stored-values'
import { sendFollow, sendPresent } from './live-hub'

/** One window of somebody who has the document open */
export interface Viewer {
  readonly userId: string
  readonly connectionId: string
}

export interface PresenceState {
  readonly canvasMyConnectionId: string | null
  /** The windows of others */
  readonly canvasActiveUsers: readonly Viewer[]
  readonly canvasFollowers: readonly Viewer[]
  /** One at a time; this window, too, if it presents */
  readonly canvasPresentingUsers: readonly Viewer[]
  readonly canvasFollowingUser: Viewer | null
}

/** How the user wants to see the others */
export interface PresenceSettings {
  readonly canvasCursorsVisible: boolean
  readonly canvasCursorNameType: 'none' | 'initials' | 'fullName'
  /** Of pointers besides the followed one */
  readonly canvasCursorFocusVisibility: 'hidden' | 'fade' | 'show'
  readonly canvasPresenterAlertVisibility: 'everywhere' | 'none'
}

declare module '@/core/store/root-state' {
  interface RootState {
    presence?: PresenceState
    presenceSettings?: PresenceSettings
  }
}

const NOBODY: PresenceState = {
  canvasMyConnectionId: null,
  canvasActiveUsers: [],
  canvasFollowers: [],
  canvasPresentingUsers: [],
  canvasFollowingUser: null,
}

const presence = defineStore(store, { key: 'presence', initialState: NOBODY, persist: false, reach: 'window' })

const INITIAL_SETTINGS: PresenceSettings = {
  canvasCursorsVisible: true,
  canvasCursorNameType: 'initials',
  canvasCursorFocusVisibility: 'fade',
  canvasPresenterAlertVisibility: 'everywhere',
}

const settings = defineStore(store, {
  key: 'presenceSettings',
  initialState: INITIAL_SETTINGS,
  persist: { load: (stored) => likeStart(INITIAL_SETTINGS, stored) },
  reach: 'windows',
})

export const getPresence = (state: RootState): PresenceState => presence.getState(state)
export const usePresence = <T>(select: (state: PresenceState) => T): T =>
  useStoreSelector((state) => select(getPresence(state)))
export const usePresenceSettings = (): PresenceSettings => useStoreSelector((state) => settings.getState(state))
export const setPresenceSettings = settings.defineSliceAction('set', (state, fields: Partial<PresenceSettings>) => ({
  ...state,
  ...fields,
}))

const without = (viewers: readonly Viewer[], connectionId: string): readonly Viewer[] =>
  viewers.some((viewer) => viewer.connectionId === connectionId)
    ? viewers.filter((viewer) => viewer.connectionId !== connectionId)
    : viewers
const withViewer = (viewers: readonly Viewer[], viewer: Viewer): readonly Viewer[] =>
  viewers.some(({ connectionId }) => connectionId === viewer.connectionId) ? viewers : [...viewers, viewer]

export const resetPresence = presence.defineSliceAction('reset', ({ canvasMyConnectionId }) => ({
  ...NOBODY,
  canvasMyConnectionId,
}))

/** A new connection has a new id: who presents goes on presenting under it. */
export const connectionStarted = presence.defineSliceAction('connectionStarted', (state, connectionId: string) => {
  const mine = state.canvasPresentingUsers.find((viewer) => viewer.connectionId === state.canvasMyConnectionId)
  return {
    ...state,
    canvasMyConnectionId: connectionId,
    canvasActiveUsers: [],
    canvasFollowers: [],
    canvasPresentingUsers: mine && state.canvasMyConnectionId ? [{ ...mine, connectionId }] : [],
  }
})

export const viewerCame = presence.defineSliceAction('viewerCame', (state, viewer: Viewer) =>
  viewer.connectionId === state.canvasMyConnectionId
    ? state
    : { ...state, canvasActiveUsers: withViewer(state.canvasActiveUsers, viewer) },
)
export const viewerLeft = presence.defineSliceAction('viewerLeft', (state, connectionId: string) => ({
  ...state,
  canvasActiveUsers: without(state.canvasActiveUsers, connectionId),
  canvasFollowers: without(state.canvasFollowers, connectionId),
  canvasPresentingUsers: without(state.canvasPresentingUsers, connectionId),
}))

/** A new presenter takes the place of the last one. */
export const presentingChanged = presence.defineSliceAction(
  'presentingChanged',
  (state, viewer: Viewer, isPresenting: boolean) => ({
    ...state,
    canvasPresentingUsers: isPresenting ? [viewer] : without(state.canvasPresentingUsers, viewer.connectionId),
  }),
)
export const followerChanged = presence.defineSliceAction(
  'followerChanged',
  (state, viewer: Viewer, isFollowing: boolean) => ({
    ...state,
    canvasFollowers: isFollowing
      ? withViewer(state.canvasFollowers, viewer)
      : without(state.canvasFollowers, viewer.connectionId),
  }),
)
const setFollowing = presence.defineSliceAction('setFollowing', (state, canvasFollowingUser: Viewer | null) => ({
  ...state,
  canvasFollowingUser,
}))

/** This window's own entry, while it presents */
export const findMyPresentingUser = ({
  canvasPresentingUsers,
  canvasMyConnectionId,
}: PresenceState): Viewer | undefined =>
  canvasPresentingUsers.find(({ connectionId }) => connectionId === canvasMyConnectionId)

// ---- what the user does ----

/** Where in the application it was done, for the usage counts */
type From = 'Canvas overlay' | 'User icons in toolbar' | 'Member list' | 'Presenter alert'

const track = (event: string, from: From) => trackEvent(`UX.Canvas.LiveCursors.${event}`, { from })

export function startPresenting(documentId: string, userId: string, from: From): void {
  const { canvasMyConnectionId } = getPresence(getState())
  if (!canvasMyConnectionId) return
  track('StartPresenting', from)
  presentingChanged({ userId, connectionId: canvasMyConnectionId }, true)
  sendPresent(documentId, true)
}

export function stopPresenting(documentId: string, from: From): void {
  const mine = findMyPresentingUser(getPresence(getState()))
  if (!mine) return
  track('StopPresenting', from)
  presentingChanged(mine, false)
  sendPresent(documentId, false)
}

export function startFollowing(viewer: Viewer, from: From): void {
  const { canvasFollowingUser: before, canvasMyConnectionId } = getPresence(getState())
  if (viewer.connectionId === canvasMyConnectionId || viewer.connectionId === before?.connectionId) return
  track('StartFollowing', from)
  if (before) sendFollow(before.connectionId, false)
  setFollowing(viewer)
  sendFollow(viewer.connectionId, true)
}

/** Without a place, the user hasn't asked for it: the view was moved, or the other one is gone. */
export function stopFollowing(from?: From): void {
  const { canvasFollowingUser } = getPresence(getState())
  if (!canvasFollowingUser) return
  if (from) track('StopFollowing', from)
  setFollowing(null)
  sendFollow(canvasFollowingUser.connectionId, false)
}

/** Whoever is followed and doesn't come back has left. */
export function stopFollowingAbsent(connectionId: string): void {
  if (getPresence(getState()).canvasFollowingUser?.connectionId === connectionId) setFollowing(null)
}

/** After a lost connection: whoever is followed may have lost theirs, too, and be back under another id. */
export function followAgain(): void {
  const { canvasFollowingUser: followed, canvasActiveUsers: others } = getPresence(getState())
  const there =
    others.find(({ connectionId }) => connectionId === followed?.connectionId) ??
    others.find(({ userId }) => userId === followed?.userId)
  if (!there) return
  setFollowing(there)
  sendFollow(there.connectionId, true)
}
