import { getIsCurrentUserAnonymous } from '@/account/profile'
import { serialQueue } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { hasStatus, isPassingFailure, UnexpectedError } from '@/core/errors'
import { whileNoOtherTab } from '@/core/messaging/one-tab'
import { getState } from '@/core/store/access'
import { deepEqual } from '@/core/values/deep-equal'
import { type ServerToolbar, toolbarsService } from '@/services/toolbars'
import {
  deleteToolbar,
  favoriteToolbarsStore,
  GUEST_TOOLBAR_ID,
  getFavoriteToolbar,
  selectFavoriteToolbars,
  takeServerToolbar,
  toolbarDeletionSent,
  toolbarSaved,
  toolsOf,
  updateToolbar,
} from './favorite-toolbars'
import { type FavoriteToolbarRecord, type SavedToolbar, toApiToolbarTool, toolbarFromApi } from './toolbar-records'

// Every change is seen at once and sent afterwards: what differs from what the server has. What it refuses is taken back.

export const findToolbar = (id: string) => getFavoriteToolbar(getState(), id)

export function requireToolbar(id: string): FavoriteToolbarRecord {
  const toolbar = findToolbar(id)
  if (!toolbar) throw new UnexpectedError(`Toolbar ${id} not found`)
  return toolbar
}

export const toolsOfToolbar = (toolbar: FavoriteToolbarRecord) => toolsOf(favoriteToolbarsStore.getState(), toolbar)

const inTurn = serialQueue()
/** One request after the other, in all windows: an answer from before a change would take it back. */
export const askAlone = <T>(ask: () => Promise<T>): Promise<T> =>
  inTurn(() => whileNoOtherTab('favorite toolbars', ask))() as Promise<T>

const firstOf = (answer: { readonly toolbars?: readonly ServerToolbar[] | null } | null) => answer?.toolbars?.[0]

async function fetchToolbar(toolbarId: string): Promise<SavedToolbar | undefined> {
  const toolbar = await toolbarsService.get({ toolbarId }).then(firstOf, (failure) => {
    if (!hasStatus(failure, 404)) throw failure
    return undefined
  })
  return toolbar && toolbarFromApi(toolbar)
}

/** Sends one difference, and gives what the server has then; nothing when there is none. */
async function sendNext(toolbar: FavoriteToolbarRecord): Promise<SavedToolbar | undefined> {
  const { id, name, icon, saved } = toolbar
  const tools = toolsOfToolbar(toolbar)
  const apiTools = tools.map(toApiToolbarTool)
  const params = { toolbarId: id }
  if (!saved) {
    const answer = await toolbarsService.create({ id, name, icon, tools: apiTools })
    return { name, icon, tools, eTag: firstOf(answer)?.eTag }
  }
  const naming = { ...(name !== saved.name && { name }), ...(icon !== saved.icon && { icon }) }
  if (Object.keys(naming).length > 0) {
    await toolbarsService.update(params, naming)
    return { ...saved, ...naming }
  }
  if (deepEqual(saved.tools.map(toApiToolbarTool), apiTools)) return undefined
  const answer = await toolbarsService.updateTools(params, apiTools, null, null, { ifMatch: saved.eTag })
  return { ...saved, tools, eTag: firstOf(answer)?.eTag }
}

async function sendToolbar(id: string): Promise<void> {
  if (favoriteToolbarsStore.getState().deletedIds.includes(id)) {
    await toolbarsService.delete({ toolbarId: id })
    return toolbarDeletionSent(id)
  }
  for (let toolbar = findToolbar(id); toolbar; toolbar = findToolbar(id)) {
    // Another device may have made the same, or an earlier try whose answer was lost.
    const known = toolbar.saved ? undefined : await fetchToolbar(id)
    if (known) {
      takeServerToolbar(id, known)
      continue
    }
    try {
      const saved = await sendNext(toolbar)
      if (!saved) return
      toolbarSaved(id, saved)
    } catch (failure) {
      // Another device has deleted it.
      if (hasStatus(failure, 404)) return deleteToolbar(id)
      if (!hasStatus(failure, 412)) throw failure
      // Another device was quicker: what was done here is put into that.
      const theirs = await fetchToolbar(id)
      if (theirs) takeServerToolbar(id, theirs)
      else deleteToolbar(id)
    }
  }
}

/**
 * Sends a change that has been made here; `takeBack` undoes it when the server refuses it. Without a connection it waits
 * for the next one. A guest's toolbar stays on the device, and goes along when the guest signs in.
 */
export async function sendUnlessGuest(toolbarId: string, takeBack: () => void): Promise<void> {
  if (getIsCurrentUserAnonymous(getState())) return markGuestToolbarModified(toolbarId)
  await askAlone(() =>
    sendToolbar(toolbarId).catch((failure) => {
      if (isPassingFailure(failure)) return
      // Before the next request, which would send it again.
      takeBack()
      throw failure
    }),
  )
}

/** What a guest begins with is nobody's work. */
export const isUntouchedGuestToolbar = ({ id, saved, isModifiedByAnonymous }: FavoriteToolbarRecord): boolean =>
  id === GUEST_TOOLBAR_ID && !saved && !isModifiedByAnonymous

function isChanged(toolbar: FavoriteToolbarRecord): boolean {
  // That of a guest goes along in another way.
  if (toolbar.isModifiedByAnonymous || isUntouchedGuestToolbar(toolbar)) return false
  const { name, icon, saved, isNew = false } = toolbar
  if (!saved) return isNew
  const [before, now] = [saved.tools, toolsOfToolbar(toolbar)].map((tools) => tools.map(toApiToolbarTool))
  return name !== saved.name || icon !== saved.icon || !deepEqual(before, now)
}

function listUnsent(): readonly string[] {
  const changed = Object.values(selectFavoriteToolbars(getState())).filter(isChanged)
  return [...favoriteToolbarsStore.getState().deletedIds, ...changed.map(({ id }) => id)]
}

export const hasUnsentToolbars = (): boolean => listUnsent().length > 0

/** What was changed without a connection, or just before a window was closed */
export async function sendUnsentToolbars(): Promise<void> {
  for (const id of listUnsent())
    await sendToolbar(id).catch((failure) => {
      if (isPassingFailure(failure)) throw failure
      // The others go on.
      reportError(failure)
    })
}

function markGuestToolbarModified(toolbarId: string): void {
  const toolbar = findToolbar(toolbarId)
  if (!toolbar || toolbar.isModifiedByAnonymous || !getIsCurrentUserAnonymous(getState())) return
  updateToolbar(toolbarId, { isModifiedByAnonymous: true })
}
