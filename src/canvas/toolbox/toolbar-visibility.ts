import { getUserSetting } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { trackEvent } from '@/account/usage-events'
import { PAN_TOOL } from '@/annotations/tool-catalogue'
import { getState, type Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { EMPTY_OBJECT } from '@/core/values/records'
import { selectCurrentTool, setCurrentTool } from './current-tool'
import { selectCurrentFavoriteToolbar } from './favorite-toolbars'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** Icons only */
    isStandardToolbarMinimal?: boolean
    /** What is chosen only as long as its key is held */
    temporaryKeyTool?: string | null
  }
}

registerUiValue('isStandardToolbarMinimal', undefined, { persist: true, reach: 'window' })
registerUiValue('temporaryKeyTool', undefined, { persist: false, reach: 'window' })

export const selectIsStandardToolbarMinimal = ({ ui }: RootState): boolean => ui.isStandardToolbarMinimal ?? false
export const selectShowStandardToolbar = getUserSetting('showStandardToolbar')
/** Until the user decides, it shows when there is something on it. */
export const selectShowFavoriteToolbar = (state: RootState): boolean =>
  getUserSetting('showFavoriteToolbar')(state) ?? Boolean(selectCurrentFavoriteToolbar(state)?.toolIds.length)
export const selectGroupSettings = ({ ui }: RootState): Readonly<Record<string, string>> =>
  ui.groupSettings ?? EMPTY_OBJECT
export const selectActiveToolGroup = selectUiValue('activeToolGroup')
export const selectTemporaryKeyTool = selectUiValue('temporaryKeyTool')

/** A tool that nobody sees chosen must not draw. */
const panWhenHidden =
  (isVisible: boolean): Thunk =>
  (dispatch, getState) => {
    if (!isVisible && selectCurrentTool(getState()) !== PAN_TOOL) dispatch(setCurrentTool(PAN_TOOL))
  }

export function setStandardToolbarMinimal(isMinimal: boolean): void {
  trackEvent('Canvas.UX.MarkupToolbarMinimal', { isMinimal })
  uiSet('isStandardToolbarMinimal', isMinimal)
}

export const setShowStandardToolbar =
  (isVisible: boolean): Thunk =>
  (dispatch) => {
    trackEvent('Canvas.UX.MarkupToolbarVisible', { isVisible })
    dispatch(setUserSettingAction('showStandardToolbar', isVisible))
    dispatch(panWhenHidden(isVisible))
  }

export const setFavoriteToolbarVisible =
  (isVisible: boolean): Thunk =>
  (dispatch) => {
    dispatch(panWhenHidden(isVisible))
    dispatch(setUserSettingAction('showFavoriteToolbar', isVisible))
    trackEvent('Canvas.UX.ToggleFavoriteToolbar', { isVisible })
  }

export const setGroupSetting = (group: string, toolId: string): void =>
  uiSet('groupSettings', { ...selectGroupSettings(getState()), [group]: toolId })

export const setGroupSettings = (settings: Readonly<Record<string, string>>) => uiSet('groupSettings', settings)
export const setActiveGroup = (group: string | null) => uiSet('activeToolGroup', group)
export const setTemporaryKeyTool = (toolId: string | null) => uiSet('temporaryKeyTool', toolId)
