import type { ToolDefinition } from '@/annotations/tool-catalogue'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isText } from '@/core/values/checks'

/** A tool with the user's own settings, on a toolbar of the user's own. */
export interface ToolbarTool extends ToolDefinition {
  readonly order?: number
}

export interface FavoriteToolbarsState {
  /** The tools of all toolbars */
  readonly tools: Readonly<Record<string, ToolbarTool>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    'favorite-toolbars'?: FavoriteToolbarsState
  }
}

export const parseTool = recordParser<ToolbarTool>({ id: isText, name: isText, group: isText, type: isText }, 'id')

const INITIAL_STATE: FavoriteToolbarsState = { tools: {} }

export const favoriteToolbarsStore = defineStore(store, {
  key: 'favorite-toolbars',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const state = likeStart(INITIAL_STATE, stored)
      return { ...state, tools: soundRecords(state.tools, parseTool) }
    },
  },
  reach: 'devices',
})

export const getFavoriteTool = (state: RootState, toolId: string | null | undefined): ToolbarTool | undefined =>
  favoriteToolbarsStore.getState(state).tools[toolId ?? '']

/** For the reducers of the tools: a tool without a record stays unknown. */
export function changeFavoriteTool(state: RootState, toolId: string, changes: Partial<ToolDefinition>): RootState {
  const tool = getFavoriteTool(state, toolId)
  if (!tool) return state
  return favoriteToolbarsStore.mapState((slice) => ({
    ...slice,
    tools: { ...slice.tools, [toolId]: { ...tool, ...changes } },
  }))(state)
}
