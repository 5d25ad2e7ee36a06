import { useEffect, useRef } from 'react'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { canvasPanelLayoutStore, resolveSlot } from '../panels/panel-layout'
import { activePanelOf } from '../panels/panel-registry'
import { catchEarlyTyping } from '../panels/side-panel/early-typing'
import { SIDE_PANELS } from '../panels/side-panel-table'

const SEARCH = 'search'

const COMMANDS: readonly KeyCommand[] = [
  {
    id: 'openSearch',
    label: 'canvas.searchDrawer',
    shortcuts: [keyboardShortcuts.search],
    worksInFields: true,
    // An open search has its own answer to the key.
    hasKeys: ({ ui }) => !ui.canvasSearching,
    run() {
      catchEarlyTyping()
      uiSet('canvasSearching', true)
    },
  },
]

/** Whoever wants to search gets the panel, wherever that was asked; on a phone, it lies over the pages. */
export function useOpenSearch(isMobile: boolean): boolean {
  const isSearching = useStoreSelector(selectUiValue('canvasSearching')) ?? false
  useCommandKeys(COMMANDS, undefined)
  const isFirst = useRef(true)
  const wasMobile = useRef(isMobile)
  const goesOn = useRef(false)
  useEffect(() => {
    const { getState, openPanel, closePanel } = canvasPanelLayoutStore
    const slot = resolveSlot(SEARCH, SIDE_PANELS)
    const isOpen = activePanelOf(getState().slots[slot]) === SEARCH
    // After a reload, the panel stands there before it begins to search.
    const isStarting = isFirst.current
    isFirst.current = false
    // A tablet was turned: what goes ends the search, and what comes in its place takes it up again.
    const hasTurned = wasMobile.current !== isMobile
    wasMobile.current = isMobile
    if (!isSearching && goesOn.current) {
      goesOn.current = false
      return uiSet('canvasSearching', true)
    }
    goesOn.current = hasTurned && isSearching
    if (isMobile && isOpen) closePanel(SEARCH)
    else if (!isMobile && isSearching && !isOpen) openPanel({ slot, panelId: SEARCH })
    else if (!isSearching && isOpen && !isStarting) closePanel(SEARCH)
  }, [isSearching, isMobile])
  return isSearching && isMobile
}
