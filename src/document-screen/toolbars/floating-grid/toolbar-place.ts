import { getUserSetting } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { selectShowFavoriteToolbar } from '@/canvas/toolbox/toolbar-visibility'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { TOOLBAR_SIZE } from '../../chrome-metrics'
import { isToolbarPlacement, type ToolbarPlacement } from './placement'

/**
 * Folded to a square: when it doesn't fit, always, or not even then. The last one holds until the toolbar fits again.
 */
type ToolbarCollapse = 'auto' | 'collapsed' | 'expanded'

declare module '@/core/store/ui-state' {
  interface UiState {
    favoriteToolbarCollapse?: ToolbarCollapse
  }
}

registerUiValue('favoriteToolbarCollapse', undefined, { persist: false, reach: 'window' })

export function selectToolbarPlacement(state: RootState): ToolbarPlacement {
  const placement = getUserSetting('toolbarPlacement')(state)
  return isToolbarPlacement(placement) ? placement : 'right'
}

export const saveToolbarPlacement = (placement: ToolbarPlacement): void =>
  void dispatch(setUserSettingAction('toolbarPlacement', placement))

export const setToolbarCollapse = (collapse: ToolbarCollapse): void => void uiSet('favoriteToolbarCollapse', collapse)

/** On a phone, it begins as a square. */
export function useToolbarCollapse(): ToolbarCollapse {
  const isLarge = useBreakpoint('lg')
  return useStoreSelector(selectUiValue('favoriteToolbarCollapse')) ?? (isLarge ? 'auto' : 'collapsed')
}

/** What a docked toolbar takes from the pages */
export function useRightDockInset(): number {
  const isLarge = useBreakpoint('lg')
  const collapse = useToolbarCollapse()
  const isDocked = useStoreSelector(
    (state) => selectShowFavoriteToolbar(state) && selectToolbarPlacement(state) === 'rightDock',
  )
  return isDocked && isLarge && collapse !== 'collapsed' ? TOOLBAR_SIZE : 0
}
