/*
 * Keeps the width the user gives the sidebar: the stored size is read at the first render, and
 * later sizes are written back to the UI state.
 */
import { type ReactNode, useState } from 'react'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { getState } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { type BoxSize, Resizable } from '@/ui/kit/drag/resizable'

declare module '@/core/store/ui-state' {
  interface UiState {
    sidebarDimensions: BoxSize
  }
}

registerUiValue('sidebarDimensions', {}, { persist: true, reach: 'window' })

const SAVE_DELAY = 200

/** At the left, as wide as the user has pulled it */
export function Sidebar({ children }: { readonly children: ReactNode }) {
  // Read without subscribing, so saving a size doesn't draw the sidebar again.
  const [initial] = useState(() => selectUiValue('sidebarDimensions')(getState()))
  // A pull reports many sizes; the debounce stores the last one after they pause.
  const save = useDebouncedCallback((size: BoxSize) => uiSet('sidebarDimensions', size), SAVE_DELAY)
  return (
    <Resizable.Container
      initialDimensions={initial}
      onDimensionsChange={save}
      className="w-[232px] max-w-[500px] min-w-[200px] shrink-0 border-r border-fore-500"
    >
      {children}
      <Resizable.Handle side="right" />
    </Resizable.Container>
  )
}
