import { useEffect } from 'react'
import { registerUiValue, uiSet } from '@/core/store/ui-state'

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

export const takeBackPoint = (): void => takeBack?.()
