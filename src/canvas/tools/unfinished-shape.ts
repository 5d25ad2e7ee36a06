import { useEffect } from 'react'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, uiSet } from '@/core/store/ui-state'
import { selectTemporaryKeyTool } from '../toolbox/toolbar-visibility'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** A line or area is being drawn from point to point. */
    hasUnfinishedShape: boolean
  }
}

registerUiValue('hasUnfinishedShape', false, { persist: false, reach: 'window' })

let takeBack: (() => void) | undefined

/** While there is a shape that grows, undo takes its points back, and no markup that was finished before. */
export function useUnfinishedShape(hasPoints: boolean, takeBackPoint: () => void): void {
  useEffect(() => {
    if (!hasPoints) return
    takeBack = takeBackPoint
    uiSet('hasUnfinishedShape', true)
    return () => {
      takeBack = undefined
      uiSet('hasUnfinishedShape', false)
    }
  }, [hasPoints, takeBackPoint])
}

/** Space lends the hand in the middle of a shape: its tool stays on the pages with the points, and a drag moves the view. */
export const selectInterruptedTool = (state: RootState): string | null =>
  state.ui.hasUnfinishedShape ? (selectTemporaryKeyTool(state) ?? null) : null

export const takeBackPoint = (): void => takeBack?.()
