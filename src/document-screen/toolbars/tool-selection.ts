import {
  type CatalogueToolId,
  getTool,
  PAN_TOOL,
  SELECT_TOOL,
  TOOL_GROUP_LABELS,
  TOOL_GROUPS,
  type ToolGroup,
} from '@/annotations/tool-catalogue'
import { selectCurrentTool, selectToolRecord, setCurrentTool, setPreviousTool } from '@/canvas/toolbox/current-tool'
import {
  selectActiveToolGroup,
  selectGroupSettings,
  selectTemporaryKeyTool,
  setActiveGroup,
  setGroupSetting,
  setGroupSettings,
} from '@/canvas/toolbox/toolbar-visibility'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { dispatch, type Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { clearSelection } from '@/documents/annotations/selection'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { isMarkupGroup, MARKUP_GROUPS, type MarkupGroup, SELECTION_TOOLS, TOOLS_BY_GROUP } from './tool-groups'

// The groups of the toolbar are like the drawers of a desk: one is open at a time, and each remembers its tool.

export function selectOpenGroup(state: RootState): MarkupGroup | null {
  const group = selectActiveToolGroup(state)
  return isMarkupGroup(group) ? group : null
}

const isIn = (tools: readonly string[], toolId: string | undefined): toolId is string =>
  toolId !== undefined && tools.includes(toolId)

/** The tool that a group brings back when it is opened */
export function selectGroupTool(state: RootState, group: MarkupGroup): string | null {
  const toolId = selectGroupSettings(state)[group]
  return isIn(TOOLS_BY_GROUP[group], toolId) ? toolId : null
}

/** Another tool is in hand than the open group's own: a favourite, the hand, or one that a held key has brought. */
export function selectIsGroupToolResting(state: RootState): boolean {
  const group = selectOpenGroup(state)
  const toolId = group && selectGroupTool(state, group)
  return Boolean(toolId) && (Boolean(selectTemporaryKeyTool(state)) || selectCurrentTool(state) !== toolId)
}

const whyNot = (state: RootState, toolId: string, documentKey: DocumentKey) => {
  const name = selectToolRecord(state, toolId)?.name ?? getTool(toolId)?.name
  return name && TOOL_COMMANDS[name].whyNot?.(state, { documentKey })
}

/** The selection tool that stands on the toolbar: the one in hand, or the last one that was chosen. */
export function selectSelectionTool(state: RootState, documentKey: DocumentKey): string {
  const current = selectCurrentTool(state)
  if (isIn(SELECTION_TOOLS, current)) return current
  const remembered = selectGroupSettings(state).select
  return isIn(SELECTION_TOOLS, remembered) && !whyNot(state, remembered, documentKey) ? remembered : SELECT_TOOL
}

/** Takes a tool in hand, if the user may use it on this document. */
export const takeTool =
  (toolId: string, documentKey: DocumentKey): Thunk =>
  (dispatch, getState) => {
    const state = getState()
    if (selectCurrentTool(state) !== toolId && !whyNot(state, toolId, documentKey)) dispatch(setCurrentTool(toolId))
  }

export const takeSelectionTool =
  (toolId: string, documentKey: DocumentKey): Thunk =>
  (dispatch) => {
    dispatch(takeTool(toolId, documentKey))
    setGroupSetting('select', toolId)
  }

/** Takes a tool of a group; the group remembers it. */
export const takeGroupTool =
  (group: MarkupGroup, toolId: string, documentKey: DocumentKey): Thunk =>
  (dispatch, getState) => {
    if (whyNot(getState(), toolId, documentKey)) return
    dispatch(takeTool(toolId, documentKey))
    setGroupSetting(group, toolId)
  }

export const toggleGroup =
  (group: MarkupGroup, documentKey: DocumentKey): Thunk =>
  (dispatch, getState) => {
    const isOpen = selectOpenGroup(getState()) === group
    const toolId = isOpen ? null : selectGroupTool(getState(), group)
    // The tool that it brings back may draw close beside what was selected.
    if (toolId) clearSelection(documentKey)
    dispatch(takeTool(toolId ?? PAN_TOOL, documentKey))
    setActiveGroup(isOpen ? null : group)
  }

/** Puts the open group's tool away; without one, the group closes. */
export const putToolAway =
  (documentKey: DocumentKey): Thunk =>
  (dispatch, getState) => {
    const group = selectOpenGroup(getState())
    const hadTool = group && selectGroupTool(getState(), group)
    dispatch(takeTool(PAN_TOOL, documentKey))
    if (!hadTool) return setActiveGroup(null)
    dispatch(setPreviousTool(null))
    const { [group]: _forgotten, ...others } = selectGroupSettings(getState())
    setGroupSettings(others)
  }

type OpenDocument = { readonly documentKey: DocumentKey }

const takeFrom = (group: ToolGroup, toolId: CatalogueToolId, documentKey: DocumentKey) =>
  isMarkupGroup(group) ? takeGroupTool(group, toolId, documentKey) : takeSelectionTool(toolId, documentKey)

/** The tools of a group as its buttons and menus take them */
const commandsOf = (group: ToolGroup): readonly KeyCommand<OpenDocument>[] =>
  TOOLS_BY_GROUP[group].map((toolId) => ({
    ...TOOL_COMMANDS[toolId],
    run: ({ documentKey }) => void dispatch(takeFrom(group, toolId, documentKey)),
  }))

export const GROUP_TOOL_COMMANDS: Readonly<Record<ToolGroup, readonly KeyCommand<OpenDocument>[]>> = {
  select: commandsOf('select'),
  pen: commandsOf('pen'),
  shape: commandsOf('shape'),
  text: commandsOf('text'),
  measure: commandsOf('measure'),
  insert: commandsOf('insert'),
}

const GROUP_ICONS: Record<MarkupGroup, IconDefinition> = {
  pen: ICON_DEFINITIONS.freehand,
  shape: ICON_DEFINITIONS.shapes,
  text: ICON_DEFINITIONS.text,
  measure: ICON_DEFINITIONS.measure,
  insert: ICON_DEFINITIONS.imageAlt,
}

export const GROUP_COMMANDS = MARKUP_GROUPS.map(
  (group): KeyCommand<OpenDocument> => ({
    id: `tools ${group}`,
    label: `!${TOOL_GROUP_LABELS[group]}`,
    icon: GROUP_ICONS[group],
    isOn: (state) => selectOpenGroup(state) === group,
    run: ({ documentKey }) => void dispatch(toggleGroup(group, documentKey)),
  }),
)

const KEY_TOOLS = TOOL_GROUPS.flatMap((group) => TOOLS_BY_GROUP[group]).map((toolId) => TOOL_COMMANDS[toolId])

/** The keys of the tools work while an open document is on the screen, whether its toolbar is shown or not. */
export const useToolKeys = (documentKey: DocumentKey): void => useCommandKeys(KEY_TOOLS, { documentKey })
