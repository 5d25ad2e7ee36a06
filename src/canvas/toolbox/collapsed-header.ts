import { trackEvent } from '@/account/usage-events'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, uiSet } from '@/core/store/ui-state'

// Every screen asks this before it shows, so it stands apart from the tools.

declare module '@/core/store/ui-state' {
  interface UiState {
    isCanvasHeaderCollapsed?: boolean
  }
}

registerUiValue('isCanvasHeaderCollapsed', undefined, { persist: true, reach: 'window' })

export const selectIsCanvasHeaderCollapsed = ({ ui }: RootState): boolean => ui.isCanvasHeaderCollapsed ?? false

export function toggleCanvasHeaderCollapsed(): void {
  const collapsed = !selectIsCanvasHeaderCollapsed(getState())
  trackEvent('Canvas.UX.ToggleCollapsedHeader', { collapsed })
  uiSet('isCanvasHeaderCollapsed', collapsed)
}
