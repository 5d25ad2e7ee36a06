import { getIsCurrentUserAnonymous } from '@/account/profile'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { mergeRecordLists } from '@/core/store/merge-records'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { appResetAction, store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isListOf, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { filterMap, uniqueValues } from '@/core/values/lists'
import { ownValue } from '@/core/values/records'
import { normalizeToolbarIcon } from './toolbar-icons'
import type { FavoriteToolbarRecord, SavedToolbar, ToolbarTool } from './toolbar-records'

type ById<T> = Readonly<Record<string, T>>

interface FavoriteToolbarsState {
  /** Each window has its own. */
  readonly currentToolbarId: string | null
  readonly toolbars: ById<FavoriteToolbarRecord>
  /** In the order in which they are shown */
  readonly toolbarList: readonly string[]
  /** The tools of all toolbars */
  readonly tools: ById<ToolbarTool>
  /** Deleted here; the server hasn't heard of it yet. */
  readonly deletedIds: readonly string[]
}

declare module '@/core/store/root-state' {
  interface RootState {
    'favorite-toolbars'?: FavoriteToolbarsState
  }
}

/** The toolbar of whoever has made none */
export const DEFAULT_TOOLBAR_NAME = 'Web Favorite Toolbar'
export const GUEST_TOOLBAR_ID = 'guest:tools'

export const parseTool = recordParser<ToolbarTool>({ id: isText, name: isText, group: isText, type: isText }, 'id')

const parseToolbarFields = recordParser<FavoriteToolbarRecord>(
  { id: isText, name: isText, toolIds: isListOf(isText) },
  'id',
  'toolIds',
)

function parseToolbar(stored: unknown): FavoriteToolbarRecord | undefined {
  const toolbar = parseToolbarFields(stored)
  const icon = normalizeToolbarIcon(toolbar?.icon)
  return toolbar && icon !== toolbar.icon ? { ...toolbar, icon } : toolbar
}

const INITIAL_STATE: FavoriteToolbarsState = {
  currentToolbarId: null,
  toolbars: {},
  toolbarList: [],
  tools: {},
  deletedIds: [],
}

function loadToolbars(stored: unknown): FavoriteToolbarsState {
  const state = likeStart(INITIAL_STATE, stored)
  const toolbars = soundRecords(state.toolbars, parseToolbar)
  const listed = state.toolbarList.filter((id) => ownValue(toolbars, id))
  const toolbarList = uniqueValues([...listed, ...Object.keys(toolbars)])
  return { ...state, toolbars, toolbarList, tools: soundRecords(state.tools, parseTool) }
}

export const favoriteToolbarsStore = defineStore(store, {
  key: 'favorite-toolbars',
  initialState: INITIAL_STATE,
  persist: { load: loadToolbars },
  reach: 'devices',
})

const { defineSliceAction, defineSetterAction, getState, mapState } = favoriteToolbarsStore

favoriteToolbarsStore.handleExternalAction(
  appResetAction,
  mapState(() => INITIAL_STATE),
)

// ---- reading ----

export const getFavoriteTool = (state: RootState, toolId: string | null | undefined): ToolbarTool | undefined =>
  ownValue(getState(state).tools, toolId ?? '')

export const selectFavoriteToolbars = (state: RootState): ById<FavoriteToolbarRecord> => getState(state).toolbars
export const getFavoriteToolbar = (state: RootState, toolbarId: string): FavoriteToolbarRecord | undefined =>
  ownValue(getState(state).toolbars, toolbarId)

export function selectCurrentFavoriteToolbar(state: RootState): FavoriteToolbarRecord | null {
  const { currentToolbarId, toolbarList } = getState(state)
  const current = getFavoriteToolbar(state, currentToolbarId ?? '')
  return current ?? getFavoriteToolbar(state, toolbarList[0] ?? '') ?? null
}

export const toolsOf = (
  { tools }: Pick<FavoriteToolbarsState, 'tools'>,
  toolbar: Pick<FavoriteToolbarRecord, 'toolIds'> | null | undefined,
): readonly ToolbarTool[] =>
  filterMap(
    (toolbar?.toolIds ?? []).map((id) => ownValue(tools, id)),
    Boolean,
    (tool) => tool as ToolbarTool,
  )

const findToolbarOf = ({ toolbars }: FavoriteToolbarsState, toolId: string) =>
  Object.values(toolbars).find(({ toolIds }) => toolIds.includes(toolId))

// ---- changing ----

function patchToolbar(
  state: FavoriteToolbarsState,
  id: string,
  patch: Partial<FavoriteToolbarRecord>,
): FavoriteToolbarsState {
  const toolbar = ownValue(state.toolbars, id)
  return toolbar ? { ...state, toolbars: { ...state.toolbars, [id]: { ...toolbar, ...patch } } } : state
}

const withTools = (state: FavoriteToolbarsState, tools: readonly ToolbarTool[]): FavoriteToolbarsState => ({
  ...state,
  tools: { ...state.tools, ...Object.fromEntries(tools.map((tool) => [tool.id, tool])) },
})

function without<T>(records: ById<T>, ids: readonly string[]): ById<T> {
  return Object.fromEntries(Object.entries(records).filter(([id]) => !ids.includes(id)))
}

/** A toolbar of the same id keeps its place, and loses the tools that the new one doesn't have. */
function putToolbar(
  state: FavoriteToolbarsState,
  toolbar: FavoriteToolbarRecord,
  index = state.toolbarList.length,
): FavoriteToolbarsState {
  const { toolbarList, toolbars, tools } = state
  const gone = (ownValue(toolbars, toolbar.id)?.toolIds ?? []).filter((id) => !toolbar.toolIds.includes(id))
  return {
    ...state,
    toolbars: { ...toolbars, [toolbar.id]: toolbar },
    toolbarList: toolbarList.includes(toolbar.id) ? toolbarList : toolbarList.toSpliced(index, 0, toolbar.id),
    tools: gone.length > 0 ? without(tools, gone) : tools,
  }
}

function dropToolbar(state: FavoriteToolbarsState, id: string): FavoriteToolbarsState {
  const toolbar = ownValue(state.toolbars, id)
  if (!toolbar) return state
  return {
    ...state,
    toolbars: without(state.toolbars, [id]),
    toolbarList: state.toolbarList.filter((listed) => listed !== id),
    tools: without(state.tools, toolbar.toolIds),
  }
}

function insertTool(state: FavoriteToolbarsState, toolbarId: string, tool: ToolbarTool, index = -1) {
  const toolbar = ownValue(state.toolbars, toolbarId) ?? {
    id: toolbarId,
    name: DEFAULT_TOOLBAR_NAME,
    icon: 'star' as const,
    toolIds: [],
    isNew: true,
  }
  const isPlace = index >= 0 && index <= toolbar.toolIds.length
  const toolIds = toolbar.toolIds.toSpliced(isPlace ? index : toolbar.toolIds.length, 0, tool.id)
  return withTools(putToolbar(state, { ...toolbar, toolIds }), [tool])
}

/** Where a tool lands that is dropped before the one at `target`, both counted as they stood before. */
function moveTool(state: FavoriteToolbarsState, toolbarId: string, toolId: string, target: number) {
  const toolIds = ownValue(state.toolbars, toolbarId)?.toolIds ?? []
  const from = toolIds.indexOf(toolId)
  if (from < 0) return state
  const moved = toolIds.toSpliced(from, 1).toSpliced(target > from ? target - 1 : target, 0, toolId)
  const tools = toolsOf(state, { toolIds: moved }).map((tool, order) => ({ ...tool, order }))
  return withTools(patchToolbar(state, toolbarId, { toolIds: moved }), tools)
}

export const setCurrentToolbarId = defineSetterAction('setCurrentToolbarId', 'currentToolbarId', { noBroadcast: true })
export const addToolbar = defineSliceAction('addToolbar', putToolbar)
export const updateToolbar = defineSliceAction('updateToolbar', patchToolbar)
export const deleteToolbar = defineSliceAction('deleteToolbar', dropToolbar)
export const addTools = defineSliceAction('addTools', withTools)
export const addToolbarTool = defineSliceAction(
  'addToolbarTool',
  (state, toolbarId: string, tool: ToolDefinition, index?: number, toolId: string = newId()) =>
    insertTool(state, toolbarId, { ...tool, id: toolId }, index),
)
export const removeToolbarTool = defineSliceAction('removeToolbarTool', (state, toolbarId: string, toolId: string) => {
  const toolIds = ownValue(state.toolbars, toolbarId)?.toolIds
  if (!toolIds) return state
  const rest = patchToolbar(state, toolbarId, { toolIds: toolIds.filter((id) => id !== toolId) })
  return { ...rest, tools: without(state.tools, [toolId]) }
})
export const reorderToolbarTools = defineSliceAction('reorderToolbarTools', moveTool)
export const replaceToolbarTool = defineSliceAction(
  'replaceToolbarTool',
  (state, toolId: string, tool: ToolDefinition) => withTools(state, [{ ...tool, id: toolId }]),
)

/**
 * For the reducers of the tools: a tool without a record stays unknown. The change stays in this window until the hand
 * rests; see `sendEditedTools`.
 */
export function changeFavoriteTool(state: RootState, toolId: string, changes: Partial<ToolDefinition>): RootState {
  const tool = getFavoriteTool(state, toolId)
  const isNew = Object.entries(changes).some(([name, value]) => tool?.[name as keyof ToolDefinition] !== value)
  if (!tool || !isNew) return state
  const slice = getState(state)
  const toolbar = findToolbarOf(slice, toolId)
  const note = {
    sentTools: { [toolId]: tool, ...toolbar?.sentTools },
    ...(getIsCurrentUserAnonymous(state) && { isModifiedByAnonymous: true }),
  }
  return mapState(() => withTools(patchToolbar(slice, toolbar?.id ?? '', note), [{ ...tool, ...changes }]))(state)
}

/** The changes to its tools are on their way, or taken back. */
export const forgetSentTools = defineSliceAction('forgetSentTools', (state, toolbarId: string) =>
  patchToolbar(state, toolbarId, { sentTools: undefined }),
)

// ---- what the server says ----

/**
 * The server has this of a toolbar. What has changed here since it was last known is laid over it, and goes there another
 * time.
 */
function takeToolbar(state: FavoriteToolbarsState, id: string, theirs: SavedToolbar): FavoriteToolbarsState {
  if (state.deletedIds.includes(id)) return state
  const known = ownValue(state.toolbars, id)
  const { name, icon, tools } = theirs
  const base = known?.saved ?? (known?.isNew ? { ...theirs, tools: [] } : undefined)
  const merged = known && base ? mergeRecordLists(base.tools, toolsOf(state, known), tools) : tools
  const toolbar: FavoriteToolbarRecord = {
    ...known,
    id,
    name: known && base && known.name !== base.name ? known.name : name,
    icon: known && base && known.icon !== base.icon ? known.icon : icon,
    toolIds: merged.map((tool) => tool.id),
    saved: theirs,
    isNew: undefined,
  }
  return withTools(putToolbar(state, toolbar), merged)
}

export const takeServerToolbar = defineSliceAction('takeServerToolbar', takeToolbar)
/** It has what was sent, whatever has changed since. */
export const toolbarSaved = defineSliceAction('toolbarSaved', (state, id: string, saved: SavedToolbar) =>
  patchToolbar(state, id, { saved, isNew: undefined }),
)
export const toolbarDeletionSent = defineSliceAction('toolbarDeletionSent', (state, id: string) => ({
  ...state,
  deletedIds: state.deletedIds.filter((deleted) => deleted !== id),
}))
export const noteToolbarDeletion = defineSliceAction('noteToolbarDeletion', (state, id: string) => ({
  ...state,
  deletedIds: uniqueValues([...state.deletedIds, id]),
}))
