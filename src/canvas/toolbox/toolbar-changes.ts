import { getIsCurrentUserAnonymous } from '@/account/profile'
import { SELECT_TOOL, type ToolDefinition } from '@/annotations/tool-catalogue'
import { createConcurrentTaskQueue } from '@/core/async/task-queue'
import { UnexpectedError } from '@/core/errors'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { newId } from '@/core/values/ids'
import { escapeRegExp } from '@/core/values/text'
import { toolbarsService } from '@/services/toolbars'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { selectCurrentTool, setCurrentTool } from './current-tool'
import {
  addToolbar,
  addToolbarTool,
  addTools,
  DEFAULT_TOOLBAR_NAME,
  deleteToolbar,
  favoriteToolbarsStore,
  forgetSentTools,
  getFavoriteTool,
  getFavoriteToolbar,
  removeToolbarTool,
  reorderToolbarTools,
  replaceToolbarTool,
  saveAnswered,
  saveFailed,
  saveStarted,
  selectCurrentFavoriteToolbar,
  selectFavoriteToolbars,
  setCurrentToolbarId,
  toolsOf,
  updateToolbar,
} from './favorite-toolbars'
import { normalizeToolbarIcon, type ToolbarIconId } from './toolbar-icons'
import { type FavoriteToolbarRecord, fromApiToolbarTools, type ToolbarTool, toApiToolbarTool } from './toolbar-records'

// Every change is seen at once and sent afterwards. What the server refuses is taken back, and the failure passed on.

export const GUEST_TOOLBAR_ID = 'guest:tools'

/** The toolbar that comes to be when a tool is added and there is none yet */
export const defaultToolbarId = (): string =>
  getIsCurrentUserAnonymous(getState()) ? GUEST_TOOLBAR_ID : `${getCurrentUserId(getState())}:tools`

const findToolbar = (id: string) => getFavoriteToolbar(getState(), id)

function requireToolbar(id: string): FavoriteToolbarRecord {
  const toolbar = findToolbar(id)
  if (!toolbar) throw new UnexpectedError(`Toolbar ${id} not found`)
  return toolbar
}

function requireTool(id: string): ToolbarTool {
  const tool = getFavoriteTool(getState(), id)
  if (!tool) throw new UnexpectedError(`Tool ${id} not found`)
  return tool
}

const toolsOfToolbar = (toolbar: FavoriteToolbarRecord) => toolsOf(favoriteToolbarsStore.getState(), toolbar)

// ---- sending ----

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
async function sendUnlessGuest(toolbarId: string, request: () => Promise<unknown>, takeBack: () => void) {
  if (!getIsCurrentUserAnonymous(getState())) return send(toolbarId, request, takeBack)
  markGuestToolbarModified(toolbarId)
}

export function markGuestToolbarModified(toolbarId: string): void {
  const toolbar = findToolbar(toolbarId)
  if (!toolbar || toolbar.isModifiedByAnonymous || !getIsCurrentUserAnonymous(getState())) return
  updateToolbar(toolbarId, { isModifiedByAnonymous: true })
}

async function postToolbar(toolbarId: string): Promise<void> {
  const toolbar = requireToolbar(toolbarId)
  const { id, name, icon } = toolbar
  await toolbarsService.create({ id, name, icon, tools: toolsOfToolbar(toolbar).map(toApiToolbarTool) })
}

async function putTools(toolbarId: string): Promise<void> {
  await toolbarsService.updateTools({ toolbarId }, toolsOfToolbar(requireToolbar(toolbarId)).map(toApiToolbarTool))
}

// ---- toolbars ----

/** "Notes", or "Notes (1)" where there is one, or whichever number comes next */
export function uniqueToolbarName(name: string, exceptId?: string): string {
  const others = Object.values(selectFavoriteToolbars(getState())).filter(({ id }) => id !== exceptId)
  const names = others.map((toolbar) => toolbar.name)
  if (!names.includes(name)) return name
  const numbered = new RegExp(`^${escapeRegExp(name)} \\((\\d+)\\)$`)
  const numbers = names.map((taken) => Number(numbered.exec(taken)?.[1] ?? 0))
  return `${name} (${Math.max(...numbers) + 1})`
}

export interface NewToolbar {
  readonly id: string
  readonly name: string
  readonly icon: ToolbarIconId
  readonly tools: readonly ToolbarTool[]
}

const withFreshIds = (tools: readonly ToolbarTool[]) => tools.map((tool) => ({ ...tool, id: newId() }))

export const buildFavoriteToolbar = ({
  name = 'My Favorite Toolbar',
  icon = 'star',
  tools = [],
}: Partial<Omit<NewToolbar, 'id'>> = {}): NewToolbar => ({
  id: newId(),
  name: uniqueToolbarName(name),
  icon,
  tools: withFreshIds(tools),
})

/** Of a file or preset; it may say anything. */
export const buildFavoriteToolbarFromFile = ({ name, icon, tools }: Readonly<Record<string, unknown>>): NewToolbar =>
  buildFavoriteToolbar({
    name: typeof name === 'string' && name !== '' ? name : DEFAULT_TOOLBAR_NAME,
    icon: normalizeToolbarIcon(icon),
    tools: fromApiToolbarTools(tools),
  })

/** A tool that is no longer there can't be in hand. */
export function removeToolbarLocally(toolbarId: string): void {
  const toolIds = findToolbar(toolbarId)?.toolIds ?? []
  deleteToolbar(toolbarId)
  if (toolIds.includes(selectCurrentTool(getState()))) dispatch(setCurrentTool(SELECT_TOOL))
}

export function addToolbarLocally({ tools, ...toolbar }: NewToolbar): void {
  addTools(tools)
  addToolbar({ ...toolbar, toolIds: tools.map(({ id }) => id) })
  setCurrentToolbarId(toolbar.id)
}

/** The new toolbar becomes this window's own. */
export async function createFavoriteToolbar(toolbar: NewToolbar): Promise<void> {
  const { id } = toolbar
  const before = favoriteToolbarsStore.getState().currentToolbarId
  addToolbarLocally(toolbar)
  await sendUnlessGuest(
    id,
    () => postToolbar(id),
    () => {
      removeToolbarLocally(id)
      if (favoriteToolbarsStore.getState().currentToolbarId === id) setCurrentToolbarId(before)
    },
  )
}

interface ToolbarUpdate {
  readonly toolbarId: string
  readonly updates: Partial<Pick<FavoriteToolbarRecord, 'name' | 'icon'>>
}

export async function updateFavoriteToolbar({ toolbarId, updates }: ToolbarUpdate): Promise<void> {
  const { name, icon } = requireToolbar(toolbarId)
  updateToolbar(toolbarId, updates)
  await sendUnlessGuest(
    toolbarId,
    () => toolbarsService.update({ toolbarId }, updates),
    () => updateToolbar(toolbarId, { name, icon }),
  )
}

export async function deleteFavoriteToolbar(toolbarId: string): Promise<void> {
  const toolbar = requireToolbar(toolbarId)
  const place = favoriteToolbarsStore.getState().toolbarList.indexOf(toolbarId)
  const tools = toolsOfToolbar(toolbar)
  removeToolbarLocally(toolbarId)
  await sendUnlessGuest(
    toolbarId,
    () => toolbarsService.delete({ toolbarId }),
    () => {
      addToolbar(toolbar, place)
      addTools(tools)
    },
  )
}

// ---- the tools of a toolbar ----

/** Tells what failed, and lets whoever asked know. */
async function tellingFailure<T>(during: string, change: () => Promise<T>): Promise<T> {
  try {
    return await change()
  } catch (failure) {
    messageCritical(during, failure)
    throw failure
  }
}

const chooseTool = (toolId: string) => dispatch(setCurrentTool(toolId))

interface AddedTool {
  readonly toolbarId: string
  readonly tool: ToolDefinition
  /** At the end without one */
  readonly index?: number
}

/** The new tool is in hand at once. */
export const addFavoriteToolbarTool = ({ toolbarId, tool, index }: AddedTool): Promise<ToolbarTool> =>
  tellingFailure('adding tool', async () => {
    const toolId = newId()
    const isNew = !findToolbar(toolbarId)
    const before = selectCurrentTool(getState())
    addToolbarTool(toolbarId, tool, index, toolId)
    chooseTool(toolId)
    const added = requireTool(toolId)
    await sendUnlessGuest(
      toolbarId,
      () => (isNew ? postToolbar(toolbarId) : putTools(toolbarId)),
      () => {
        const wasInHand = selectCurrentTool(getState()) === toolId
        if (isNew) removeToolbarLocally(toolbarId)
        else removeToolbarTool(toolbarId, toolId)
        if (wasInHand) chooseTool(before)
      },
    )
    return added
  })

/** The one after it; the first one after the last; none after the first. */
export function nextFavoriteToolAfterRemoval(toolbarId: string, toolId: string): string {
  const toolIds = findToolbar(toolbarId)?.toolIds ?? []
  const index = toolIds.indexOf(toolId)
  return index <= 0 ? SELECT_TOOL : (toolIds[index + 1] ?? toolIds[0] ?? SELECT_TOOL)
}

interface ToolPlace {
  readonly toolbarId: string
  readonly toolId: string
}

/** Resolves to the tool that is in hand afterwards. */
export const removeFavoriteToolbarTool = ({ toolbarId, toolId }: ToolPlace): Promise<string> =>
  tellingFailure('removing tool', async () => {
    const tool = requireTool(toolId)
    const index = findToolbar(toolbarId)?.toolIds.indexOf(toolId)
    const inHand = selectCurrentTool(getState())
    const next = inHand === toolId ? nextFavoriteToolAfterRemoval(toolbarId, toolId) : inHand
    removeToolbarTool(toolbarId, toolId)
    if (next !== inHand) chooseTool(next)
    await sendUnlessGuest(
      toolbarId,
      () => putTools(toolbarId),
      () => {
        if (!findToolbar(toolbarId)) return
        addToolbarTool(toolbarId, tool, index, toolId)
        if (inHand === toolId && selectCurrentTool(getState()) === next) chooseTool(toolId)
      },
    )
    return next
  })

/** Puts a tool before the one at `toIndex`, both counted as they stood before. */
export const reorderFavoriteToolbarTool = ({
  toolbarId,
  toolId,
  toIndex,
}: ToolPlace & { readonly toIndex: number }): Promise<string> =>
  tellingFailure('reordering tool', async () => {
    requireTool(toolId)
    const indexNow = () => findToolbar(toolbarId)?.toolIds.indexOf(toolId) ?? -1
    const from = indexNow()
    reorderToolbarTools(toolbarId, toolId, toIndex)
    if (indexNow() === from) return toolId
    await sendUnlessGuest(
      toolbarId,
      () => putTools(toolbarId),
      // On its way back to the right, the tool itself still counts.
      () => reorderToolbarTools(toolbarId, toolId, from > indexNow() ? from + 1 : from),
    )
    return toolId
  })

/** Replaces the tool at a place of the current toolbar, or the one in hand. It keeps its id, and so its place. */
export const replaceFavoriteToolbarTool = ({ toolbarId, tool, index = -1 }: AddedTool): Promise<string> =>
  tellingFailure('replacing tool', async () => {
    const atIndex = selectCurrentFavoriteToolbar(getState())?.toolIds[index]
    const toolId = index === -1 ? selectCurrentTool(getState()) : atIndex
    if (!toolId) throw new UnexpectedError('No tool found to replace')
    const before = getFavoriteTool(getState(), toolId)
    if (!before) throw new UnexpectedError(`Original tool ${toolId} not found`)
    replaceToolbarTool(toolId, tool)
    await sendUnlessGuest(
      toolbarId,
      () => putTools(toolbarId),
      () => replaceToolbarTool(toolId, before),
    )
    return toolId
  })

/** New colours and widths of tools in hand, once the hand rests: the other windows and the server get them. */
export const sendEditedTools = (toolbarId: string): Promise<void> =>
  tellingFailure('updating tool', async () => {
    const { sentTools = {} } = requireToolbar(toolbarId)
    addTools(Object.keys(sentTools).flatMap((id) => getFavoriteTool(getState(), id) ?? []))
    forgetSentTools(toolbarId)
    await sendUnlessGuest(
      toolbarId,
      () => putTools(toolbarId),
      () => {
        // What was changed again meanwhile is sent again.
        const { sentTools: edited = {} } = findToolbar(toolbarId) ?? {}
        addTools(Object.values(sentTools).filter(({ id }) => getFavoriteTool(getState(), id) && !(id in edited)))
      },
    )
  })
