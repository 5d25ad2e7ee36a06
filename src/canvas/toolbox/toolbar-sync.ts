import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { SELECT_TOOL, type ToolDefinition } from '@/annotations/tool-catalogue'
import { queryClient } from '@/core/async/query-client'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { type ServerToolbar, toolbarsService } from '@/services/toolbars'
import { selectCurrentTool, selectCurrentToolRecord, setCurrentTool } from './current-tool'
import {
  DEFAULT_TOOLBAR_NAME,
  favoriteToolbarsStore,
  GUEST_TOOLBAR_ID,
  getFavoriteToolbar,
  selectCurrentFavoriteToolbar,
  selectFavoriteToolbars,
  setCurrentToolbarId,
  takeServerToolbar,
  toolsOf,
} from './favorite-toolbars'
import { loadIndustryToolbar } from './industry-presets'
import { addFavoriteToolbarTool } from './tool-changes'
import { setFavoriteMenu } from './tool-menu'
import {
  addToolbarLocally,
  buildFavoriteToolbar,
  createFavoriteToolbar,
  defaultToolbarId,
  removeToolbarLocally,
  uniqueToolbarName,
} from './toolbar-changes'
import { type FavoriteToolbarRecord, type ToolbarTool, toolbarFromApi } from './toolbar-records'
import { askAlone, findToolbar, isUntouchedGuestToolbar, sendUnsentToolbars } from './toolbar-requests'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** A guest has signed in: the toolbar that the guest worked on is to be copied into the account. */
    isGuestToolbarSyncRequested?: boolean
  }
}

// Signing in may load the page anew.
registerUiValue('isGuestToolbarSyncRequested', undefined, { persist: true, reach: 'window' })

export const requestGuestToolbarSync = (isRequested: boolean): void => uiSet('isGuestToolbarSyncRequested', isRequested)

function fail(what: string, cause: unknown): void {
  reportError(new UnexpectedError(what).withCause(cause))
}

// ---- the toolbar of a guest ----

/** Something to begin with, for guests and new accounts alike */
async function loadFirstTools(): Promise<readonly ToolbarTool[]> {
  const preset = await loadIndustryToolbar('other')
  return preset ? buildFavoriteToolbar(preset).tools : []
}

/** It stands only until the guest has one. */
async function loadGuestToolbar(): Promise<void> {
  const hasToolbar = () => {
    const { currentToolbarId } = favoriteToolbarsStore.getState()
    const toolbar = getFavoriteToolbar(getState(), currentToolbarId ?? GUEST_TOOLBAR_ID)
    return toolbar && (toolbar.toolIds.length > 0 || toolbar.isModifiedByAnonymous)
  }
  if (hasToolbar()) return
  const tools = await loadFirstTools()
  if (tools.length === 0 || hasToolbar()) return
  addToolbarLocally({ id: GUEST_TOOLBAR_ID, name: DEFAULT_TOOLBAR_NAME, icon: 'star', tools })
}

/** The guest's toolbar goes only once the account has its copy. */
async function syncGuestToolbarToAccount(): Promise<void> {
  const toolbars = Object.values(selectFavoriteToolbars(getState()))
  const guest = toolbars.find(({ isModifiedByAnonymous }) => isModifiedByAnonymous)
  // A new account has an empty one, whose place the guest's takes.
  const empty = toolbars.find(({ id, toolIds }) => id === defaultToolbarId() && toolIds.length === 0)
  if (!guest && !empty) return
  const tools = guest ? toolsOf(favoriteToolbarsStore.getState(), guest) : await loadFirstTools()
  const copy = buildFavoriteToolbar({ icon: guest?.icon ?? 'star', tools })
  const name = empty?.name ?? uniqueToolbarName(DEFAULT_TOOLBAR_NAME, guest?.id)
  try {
    if (tools.length > 0) await createFavoriteToolbar({ ...copy, id: empty?.id ?? copy.id, name })
    if (guest) removeToolbarLocally(guest.id)
  } catch (failure) {
    fail('Failed to sync anonymous toolbar to API', failure)
    requestGuestToolbarSync(true)
  }
}

// ---- the toolbars of an account ----

const takeToolbar = (toolbar: ServerToolbar): void => takeServerToolbar(toolbar.id, toolbarFromApi(toolbar))

const isKnownToServer = ({ saved, isNew, isModifiedByAnonymous }: FavoriteToolbarRecord) =>
  saved !== undefined || (!isNew && !isModifiedByAnonymous)

async function loadAccountToolbars(): Promise<void> {
  const known = await askAlone(async () => {
    await sendUnsentToolbars()
    const before = Object.values(selectFavoriteToolbars(getState())).filter(isKnownToServer)
    const toolbars = (await toolbarsService.list())?.toolbars ?? []
    const ofGuest = findToolbar(GUEST_TOOLBAR_ID)
    if (ofGuest && isUntouchedGuestToolbar(ofGuest)) removeToolbarLocally(GUEST_TOOLBAR_ID)
    for (const toolbar of toolbars) takeToolbar(toolbar)
    const ids = new Set(toolbars.map(({ id }) => id))
    for (const { id } of before) if (!ids.has(id)) removeToolbarLocally(id)
    return ids
  })
  if (!selectUiValue('isGuestToolbarSyncRequested')(getState()) || known.size === 0) return
  requestGuestToolbarSync(false)
  await syncGuestToolbarToAccount()
}

/** Whoever shows toolbars reads them from the store, where they stay as they are when this fails. */
export async function loadFavoriteToolbars(): Promise<null> {
  try {
    await (getIsCurrentUserAnonymous(getState()) ? loadGuestToolbar() : loadAccountToolbars())
  } catch (failure) {
    fail('Failed to fetch PDF toolbars:', failure)
  }
  return null
}

const toolbarsQuery = (userId: string) => ({
  queryKey: ['favorite-toolbars', userId],
  queryFn: loadFavoriteToolbars,
})

export function useFavoriteToolbars(): void {
  useQuery(toolbarsQuery(useStoreSelector(getCurrentUserId)), queryClient)
  const isToolLost = useStoreSelector((state) => selectCurrentToolRecord(state) === null)
  useEffect(() => {
    // It has gone in another window or on another device.
    if (isToolLost) dispatch(setCurrentTool(SELECT_TOOL))
  }, [isToolLost])
}

interface AddedFavorite {
  readonly tool: ToolDefinition
  /** The toolbar that this window shows, without one */
  readonly toolbarId?: string | undefined
  readonly index?: number
}

/** Puts a tool with its present settings on a toolbar of the user's own, which this window shows from then on. */
export async function addToFavorites({ tool, toolbarId, index = -1 }: AddedFavorite): Promise<ToolbarTool> {
  const findCurrent = () => selectCurrentFavoriteToolbar(getState())?.id
  if (!toolbarId && !findCurrent()) await queryClient.fetchQuery(toolbarsQuery(getCurrentUserId(getState())))
  const id = toolbarId ?? findCurrent() ?? defaultToolbarId()
  setCurrentToolbarId(id)
  const added = addFavoriteToolbarTool({ toolbarId: id, tool, index })
  // It is in hand before the server has answered.
  setFavoriteMenu({ view: 'toolEditor', toolId: selectCurrentTool(getState()) })
  return added
}

// ---- what the server tells all connections of a user ----

/** Also what this device has saved itself: by then, nothing of it is new. */
export const onToolbarSaved = takeToolbar
export const onToolbarDeleted = ({ id }: Pick<ServerToolbar, 'id'>): void => removeToolbarLocally(id)

const reloadToolbars = () => queryClient.invalidateQueries({ queryKey: ['favorite-toolbars'] })

/** The server had said yes before it failed. */
export const onToolbarChangeFailed = (): void => void reloadToolbars()
/** What happened while there was no connection is not told again, and what was done here then is sent now. */
export const onToolbarsConnected = (): void => void reloadToolbars()
