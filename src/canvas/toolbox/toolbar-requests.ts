import { getIsCurrentUserAnonymous } from '@/account/profile'
import { createConcurrentTaskQueue } from '@/core/async/task-queue'
import { UnexpectedError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { toolbarsService } from '@/services/toolbars'
import {
  favoriteToolbarsStore,
  getFavoriteToolbar,
  saveAnswered,
  saveFailed,
  saveStarted,
  toolsOf,
  updateToolbar,
} from './favorite-toolbars'
import { type FavoriteToolbarRecord, toApiToolbarTool } from './toolbar-records'

// Every change is seen at once and sent afterwards. What the server refuses is taken back, and the failure passed on.

export const findToolbar = (id: string) => getFavoriteToolbar(getState(), id)

export function requireToolbar(id: string): FavoriteToolbarRecord {
  const toolbar = findToolbar(id)
  if (!toolbar) throw new UnexpectedError(`Toolbar ${id} not found`)
  return toolbar
}

export const toolsOfToolbar = (toolbar: FavoriteToolbarRecord) => toolsOf(favoriteToolbarsStore.getState(), toolbar)

/** One after the other: the server keeps whichever list of tools arrives last. */
const requests = createConcurrentTaskQueue({ maxConcurrent: 1 })

/** Sends a change that has been made here; `takeBack` undoes it when that fails. */
async function send(toolbarId: string, request: () => Promise<unknown>, takeBack: () => void): Promise<void> {
  const saveId = newId()
  saveStarted(toolbarId, saveId, Date.now())
  await requests.addTask(async () => {
    try {
      await request()
      saveAnswered(toolbarId, saveId, Date.now())
    } catch (failure) {
      saveFailed(toolbarId, saveId)
      // Before the next request, which would send it again.
      takeBack()
      throw failure
    }
  }).result
}

/** A guest's toolbar stays on the device, and goes along when the guest signs in. */
export async function sendUnlessGuest(toolbarId: string, request: () => Promise<unknown>, takeBack: () => void) {
  if (!getIsCurrentUserAnonymous(getState())) return send(toolbarId, request, takeBack)
  markGuestToolbarModified(toolbarId)
}

function markGuestToolbarModified(toolbarId: string): void {
  const toolbar = findToolbar(toolbarId)
  if (!toolbar || toolbar.isModifiedByAnonymous || !getIsCurrentUserAnonymous(getState())) return
  updateToolbar(toolbarId, { isModifiedByAnonymous: true })
}

export async function postToolbar(toolbarId: string): Promise<void> {
  const toolbar = requireToolbar(toolbarId)
  const { id, name, icon } = toolbar
  await toolbarsService.create({ id, name, icon, tools: toolsOfToolbar(toolbar).map(toApiToolbarTool) })
}

export async function putTools(toolbarId: string): Promise<void> {
  await toolbarsService.updateTools({ toolbarId }, toolsOfToolbar(requireToolbar(toolbarId)).map(toApiToolbarTool))
}
