import { trackEvent } from '@/account/usage-events'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, uiToggleAction } from '@/core/store/ui-state'

// Every screen asks this before it shows, so it stands apart from the tools.

declare module '@/core/store/ui-state' {
  interface UiState {
    isCanvasHeaderCollapsed?: boolean
  }
}

registerUiValue('isCanvasHeaderCollapsed', undefined, { persist: true, reach: 'window' })

export const selectIsCanvasHeaderCollapsed = ({ ui }: RootState): boolean => ui.isCanvasHeaderCollapsed ?? false

export const toggleCanvasHeaderCollapsed = (): Thunk => (dispatch, getState) => {
  trackEvent('Canvas.UX.ToggleCollapsedHeader', { collapsed: !selectIsCanvasHeaderCollapsed(getState()) })
  dispatch(uiToggleAction('isCanvasHeaderCollapsed'))
}
