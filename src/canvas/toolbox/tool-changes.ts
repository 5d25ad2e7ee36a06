import { SELECT_TOOL, type ToolDefinition } from '@/annotations/tool-catalogue'
import { UnexpectedError } from '@/core/errors'
import { dispatch, getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { selectCurrentTool, setCurrentTool } from './current-tool'
import {
  addToolbarTool,
  addTools,
  forgetSentTools,
  getFavoriteTool,
  removeToolbarTool,
  reorderToolbarTools,
  replaceToolbarTool,
  selectCurrentFavoriteToolbar,
} from './favorite-toolbars'
import { removeToolbarLocally } from './toolbar-changes'
import type { ToolbarTool } from './toolbar-records'
import { findToolbar, requireToolbar, sendUnlessGuest } from './toolbar-requests'

function requireTool(id: string): ToolbarTool {
  const tool = getFavoriteTool(getState(), id)
  if (!tool) throw new UnexpectedError(`Tool ${id} not found`)
  return tool
}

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
    await sendUnlessGuest(toolbarId, () => {
      const wasInHand = selectCurrentTool(getState()) === toolId
      if (isNew) removeToolbarLocally(toolbarId)
      else removeToolbarTool(toolbarId, toolId)
      if (wasInHand) chooseTool(before)
    })
    return added
  })

/** The one after it; the first one after the last; none after the first. */
function nextFavoriteToolAfterRemoval(toolbarId: string, toolId: string): string {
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
    await sendUnlessGuest(toolbarId, () => {
      if (!findToolbar(toolbarId)) return
      addToolbarTool(toolbarId, tool, index, toolId)
      if (inHand === toolId && selectCurrentTool(getState()) === next) chooseTool(toolId)
    })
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
    await sendUnlessGuest(toolbarId, () => replaceToolbarTool(toolId, before))
    return toolId
  })

/** New colours and widths of tools in hand, once the hand rests: the other windows and the server get them. */
export const sendEditedTools = (toolbarId: string): Promise<void> =>
  tellingFailure('updating tool', async () => {
    const { sentTools = {} } = requireToolbar(toolbarId)
    addTools(Object.keys(sentTools).flatMap((id) => getFavoriteTool(getState(), id) ?? []))
    forgetSentTools(toolbarId)
    await sendUnlessGuest(toolbarId, () => {
      // What was changed again meanwhile is sent again.
      const { sentTools: edited = {} } = findToolbar(toolbarId) ?? {}
      addTools(Object.values(sentTools).filter(({ id }) => getFavoriteTool(getState(), id) && !(id in edited)))
    })
  })
