import { useEffect, useRef } from 'react'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import type { Command } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { canvasPanelLayoutStore, resolveSlot } from '../panels/panel-layout'
import { SIDE_PANELS } from '../panels/side-panel-table'
import { SearchDrawer } from './search-panel'

const OPEN_SEARCH: readonly Command[] = [
  {
    id: 'openSearch',
    label: 'canvas.searchDrawer',
    shortcuts: [keyboardShortcuts.search],
    run: () => uiSet('canvasSearching', true),
  },
]

const { getState, openPanel, closePanel } = canvasPanelLayoutStore

/** Who begins to search gets the panel, and who ends it is rid of it. */
function useSearchPanel(isSearching: boolean, isMobile: boolean): void {
  const isFirst = useRef(true)
  useEffect(() => {
    // A panel that was open before a reload begins the search itself.
    const mayClose = !isFirst.current
    isFirst.current = false
    if (isMobile) return
    const slot = resolveSlot('search', SIDE_PANELS)
    const isOpen = getState().slots[slot].activePanels.includes('search')
    if (isSearching && !isOpen) openPanel({ slot, panelId: 'search' })
    if (!isSearching && isOpen && mayClose) closePanel('search')
  }, [isSearching, isMobile])
}

interface SearchPlaceProps {
  readonly documentKey: DocumentKey
  readonly isMobile: boolean
}

/** Where the search appears when it is asked for, by its key or from elsewhere: on a phone, over the pages */
export function SearchPlace({ documentKey, isMobile }: SearchPlaceProps) {
  const isSearching = useStoreSelector(selectUiValue('canvasSearching')) ?? false
  useCommandKeys(OPEN_SEARCH, undefined)
  useSearchPanel(isSearching, isMobile)
  if (!isMobile || !isSearching) return null
  return (
    <div className="animate-in slide-in-from-top-4 fade-in-0 dark absolute inset-x-0 top-0 z-30 duration-200">
      <SearchDrawer documentKey={documentKey} />
    </div>
  )
}
