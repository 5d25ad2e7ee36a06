/*
 * Creates, renames and deletes the user's toolbars, in the local store first and on the server
 * afterwards. Each of these changes hands `sendUnlessGuest` a callback that puts the store back if
 * the server refuses, so whatever the undo needs is read before the store is touched. The build
 * functions only prepare a toolbar with fresh ids and a free name; nothing is stored until it is
 * created. As the name is checked while building, creation should follow directly.
 */
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { SELECT_TOOL } from '@/annotations/tool-catalogue'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { newId } from '@/core/values/ids'
import { escapeRegExp } from '@/core/values/text'
import { selectCurrentTool, setCurrentTool } from './current-tool'
import {
  addToolbar,
  addTools,
  DEFAULT_TOOLBAR_NAME,
  deleteToolbar,
  favoriteToolbarsStore,
  GUEST_TOOLBAR_ID,
  noteToolbarDeletion,
  selectFavoriteToolbars,
  setCurrentToolbarId,
  toolbarDeletionSent,
  updateToolbar,
} from './favorite-toolbars'
import { normalizeToolbarIcon, type ToolbarIconId } from './toolbar-icons'
import { type FavoriteToolbarRecord, fromApiToolbarTools, type ToolbarTool } from './toolbar-records'
import { findToolbar, requireToolbar, sendUnlessGuest, toolsOfToolbar } from './toolbar-requests'

/** The toolbar that comes to be when a tool is added and there is none yet */
export const defaultToolbarId = (): string =>
  getIsCurrentUserAnonymous(getState()) ? GUEST_TOOLBAR_ID : `${getCurrentUserId(getState())}:tools`

/** "Notes", or "Notes (1)" where there is one, or whichever number comes next */
export function uniqueToolbarName(name: string, exceptId?: string): string {
  // With `exceptId` a toolbar doesn't collide with its own present name.
  const others = Object.values(selectFavoriteToolbars(getState())).filter(({ id }) => id !== exceptId)
  const names = others.map((toolbar) => toolbar.name)
  if (!names.includes(name)) return name
  // Matches the whole name, so "My Notes (3)" doesn't count when "Notes" is wanted.
  const numbered = new RegExp(`^${escapeRegExp(name)} \\((\\d+)\\)$`)
  // A name without a number counts as 0: "Notes" alone leads to "Notes (1)", while "Notes" and
  // "Notes (4)" lead to "Notes (5)". Gaps aren't filled.
  const numbers = names.map((taken) => Number(numbered.exec(taken)?.[1] ?? 0))
  return `${name} (${Math.max(...numbers) + 1})`
}

interface NewToolbar {
  readonly id: string
  readonly name: string
  readonly icon: ToolbarIconId
  readonly tools: readonly ToolbarTool[]
}

/**
 * Tools are looked up by id alone, so a copy that kept its id would be the same tool as its
 * source.
 */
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
  // Read before the deletion, since the list can't be found afterwards.
  const toolIds = findToolbar(toolbarId)?.toolIds ?? []
  deleteToolbar(toolbarId)
  if (toolIds.includes(selectCurrentTool(getState()))) dispatch(setCurrentTool(SELECT_TOOL))
}

export function addToolbarLocally({ tools, ...toolbar }: NewToolbar): void {
  // The tools go in first, so the toolbar doesn't list ids that the store can't resolve.
  addTools(tools)
  addToolbar({ ...toolbar, toolIds: tools.map(({ id }) => id), isNew: true })
  setCurrentToolbarId(toolbar.id)
}

/** The new toolbar becomes this window's own. */
export async function createFavoriteToolbar(toolbar: NewToolbar): Promise<void> {
  const { id } = toolbar
  const before = favoriteToolbarsStore.getState().currentToolbarId
  addToolbarLocally(toolbar)
  await sendUnlessGuest(id, () => {
    removeToolbarLocally(id)
    // Somebody may have switched to another toolbar while the request ran, and that choice stands.
    if (favoriteToolbarsStore.getState().currentToolbarId === id) setCurrentToolbarId(before)
  })
}

interface ToolbarUpdate {
  readonly toolbarId: string
  readonly updates: Partial<Pick<FavoriteToolbarRecord, 'name' | 'icon'>>
}

export async function updateFavoriteToolbar({ toolbarId, updates }: ToolbarUpdate): Promise<void> {
  // Both are kept, whichever is updated. The undo writes just these two, so tools changed in the
  // meantime stay as they are.
  const { name, icon } = requireToolbar(toolbarId)
  updateToolbar(toolbarId, updates)
  await sendUnlessGuest(toolbarId, () => updateToolbar(toolbarId, { name, icon }))
}

export async function deleteFavoriteToolbar(toolbarId: string): Promise<void> {
  const toolbar = requireToolbar(toolbarId)
  // Place and tools have to be taken before the removal, or the undo couldn't put the toolbar back
  // where it stood.
  const place = favoriteToolbarsStore.getState().toolbarList.indexOf(toolbarId)
  const tools = toolsOfToolbar(toolbar)
  removeToolbarLocally(toolbarId)
  noteToolbarDeletion(toolbarId)
  await sendUnlessGuest(toolbarId, () => {
    // The noted deletion is cleared too, as the toolbar is about to return.
    toolbarDeletionSent(toolbarId)
    addToolbar(toolbar, place)
    addTools(tools)
  })
}
