import { getMeasurementUnit } from '@/account/settings'
import type { AnnotationRecord } from '@/annotations/records'
import { getTool, isDrawingTool, PAN_TOOL, TOOL_CATALOGUE, type ToolDefinition } from '@/annotations/tool-catalogue'
import { mergeToolStyle } from '@/annotations/tool-styles'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { soundRecords } from '@/core/store/stored-values'
import { registerUiValue } from '@/core/store/ui-state'
import { getToolsAnnotation, setToolsAnnotation } from './edited-annotation'
import { changeFavoriteTool, getFavoriteTool, parseTool } from './favorite-toolbars'

/** The tools by their id, with the user's settings */
type ToolTable = Readonly<Record<string, ToolDefinition>>
type ToolChanges = Partial<ToolDefinition>

/** Why a tool is chosen. After a "temporary" change the tool before it goes on where it was. */
export interface ToolChangeOptions {
  readonly reason?: 'temporary' | 'shortcut'
}

declare module '@/core/store/root-state' {
  interface RootState {
    canvasTools: ToolTable
    /** An id of `canvasTools` or of a tool on one of the user's own toolbars */
    canvasCurrentTool: string
    canvasPreviousTool?: string | null
  }
  interface Intents {
    canvasToolUpdate: (tool: Pick<ToolDefinition, 'id'>, changes: ToolChanges) => void
    canvasToolsAnnotationSet: (annotation: AnnotationRecord | null) => void
  }
  interface CentralActions {
    canvasCurrentToolSet: [toolId: string, changes?: ToolChanges | null, options?: ToolChangeOptions]
    canvasToolSetProperty: [toolId: string, key: keyof ToolDefinition, value: unknown]
    canvasToolSetProperties: [toolId: string, changes: ToolChanges]
    canvasPreviousToolSet: [toolId: string | null]
    canvasToolsRemove: [toolIds: readonly string[]]
    canvasSetTools: [tools: ToolTable]
  }
}

declare module '@/core/store/ui-state' {
  interface UiState {
    /** The tool that was last chosen in each group */
    groupSettings?: Readonly<Record<string, string>>
    /** The group that is open on the toolbar */
    activeToolGroup?: string | null
  }
}

registerUiValue('groupSettings', undefined, { persist: true, reach: 'window' })
registerUiValue('activeToolGroup', undefined, { persist: true, reach: 'window' })

// A tool that is missing is taken from the catalogue when it is chosen.
const loadTools = (stored: unknown): ToolTable => soundRecords(stored, parseTool)

registerStartValue('canvasTools', TOOL_CATALOGUE, { persist: { load: loadTools }, reach: 'window' })
registerStartValue('canvasCurrentTool', PAN_TOOL, { persist: true, reach: 'window' })
registerStartValue('canvasPreviousTool', undefined, { persist: true, reach: 'window' })

export const selectCurrentTool = (state: RootState): string => state.canvasCurrentTool
export const selectPreviousTool = (state: RootState): string | null => state.canvasPreviousTool ?? null
export const selectToolRecord = (state: RootState, toolId: string | null | undefined): ToolDefinition | null =>
  state.canvasTools[toolId ?? ''] ?? getFavoriteTool(state, toolId) ?? null
export const selectCurrentToolRecord = (state: RootState): ToolDefinition | null =>
  selectToolRecord(state, state.canvasCurrentTool)

/** Tools that the user made from others keep the name of the catalogue's tool. */
export const isCustomTool = ({ id, name }: Pick<ToolDefinition, 'id' | 'name'>): boolean => id !== name

function applyToolProperties(state: RootState, toolId: string, changes: ToolChanges | null | undefined): RootState {
  const tool = state.canvasTools[toolId]
  if (!changes) return state
  if (!tool) return changeFavoriteTool(state, toolId, changes)
  return { ...state, canvasTools: { ...state.canvasTools, [toolId]: { ...tool, ...changes } } }
}

/** The group opens on the toolbar and brings the tool back the next time. */
function rememberInGroup(state: RootState, { id, group }: ToolDefinition): RootState {
  if (!group || group === 'select') return state
  const groupSettings = { ...state.ui.groupSettings, [group]: id }
  return { ...state, ui: { ...state.ui, groupSettings, activeToolGroup: group } }
}

/**
 * The text that the user gave to a drawing tool's markups counts until another tool is chosen. With a tool of the user's
 * own toolbars it is saved like its colour.
 */
function forgetSubject(state: RootState, toolId: string): RootState {
  const tool = state.canvasTools[toolId]
  return tool?.subject && isDrawingTool(tool.name) ? applyToolProperties(state, toolId, { subject: null }) : state
}

function chooseTool(
  state: RootState,
  toolId: string,
  changes?: ToolChanges | null,
  { reason }: ToolChangeOptions = {},
): RootState {
  const known = state.canvasTools[toolId]
  const added = known || getFavoriteTool(state, toolId) ? undefined : getTool(toolId)
  if (added === null) return state

  const before = state.canvasCurrentTool
  let next: RootState = { ...state, canvasPreviousTool: before || (state.canvasPreviousTool ?? null) }
  // A tool that came with a later version is missing from the user's own.
  if (added) next = { ...next, canvasTools: { ...next.canvasTools, [toolId]: added } }
  next = { ...applyToolProperties(next, toolId, changes), canvasCurrentTool: toolId }
  if (known) next = rememberInGroup(next, known)
  const isTemporary = reason === 'temporary' || (toolId === PAN_TOOL && reason === 'shortcut')
  return isTemporary || before === toolId ? next : forgetSubject(next, before)
}

/** A markup that is being made with the tool changes with it. */
function updateTool(tool: Pick<ToolDefinition, 'id'>, changes: ToolChanges): void {
  dispatch('canvasToolUpdate', tool, changes)
  const record = getState().canvasTools[tool.id]
  const unfinished = getToolsAnnotation()
  if (!record || !unfinished) return
  const restyle = (annotation: AnnotationRecord) => mergeToolStyle(record, annotation, getMeasurementUnit(getState()))
  setToolsAnnotation('id' in unfinished ? restyle(unfinished) : unfinished.map(restyle))
}

const { handler, intent, pair } = intentRegistry

export const canvasToolUpdate = pair('canvasToolUpdate', updateTool, (state, { id }, changes) =>
  applyToolProperties(state, id, changes),
)
intent('canvasToolsAnnotationSet', setToolsAnnotation)
handler('canvasToolSetProperty', (state, toolId, key, value) => applyToolProperties(state, toolId, { [key]: value }))
handler('canvasToolsRemove', (state, toolIds) => ({
  ...state,
  canvasTools: Object.fromEntries(Object.entries(state.canvasTools).filter(([id]) => !toolIds.includes(id))),
}))
handler('canvasSetTools', (state, canvasTools) => ({ ...state, canvasTools }))

export const setCurrentTool = handler('canvasCurrentToolSet', chooseTool)
export const setToolProperties = handler('canvasToolSetProperties', applyToolProperties)
export const setPreviousTool = handler('canvasPreviousToolSet', (state, canvasPreviousTool) => ({
  ...state,
  canvasPreviousTool,
}))

// For support: replaces a user's damaged tools from the browser's console.
if (typeof window === 'object') {
  Object.assign(window, { canvasSetTools: (tools: ToolTable) => dispatch('canvasSetTools', tools) })
}
