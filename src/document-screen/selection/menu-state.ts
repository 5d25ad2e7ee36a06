import type { RootState } from '@/core/store/root-state'
import { setSelectionMenuIsExpanded } from '@/documents/store/viewer-state'
import { PROPERTIES_PANEL_ID } from '../panels/panel-ids'
import { canvasPanelLayoutStore, type PanelLayoutState, withoutEasing } from '../panels/panel-layout'

const { getState: getLayout, useSelector, openPanel, pinSlot, unpinAndCloseSlot } = canvasPanelLayoutStore

// ---- the selection as a panel ----

const isOpen = ({ slots }: PanelLayoutState): boolean => slots.right.activePanels.includes(PROPERTIES_PANEL_ID)
const isPinned = (layout: PanelLayoutState): boolean => layout.slots.right.pinned && isOpen(layout)

export const isSelectionPanelOpen = (state?: RootState): boolean => isOpen(getLayout(state))
export const isSelectionPanelPinned = (state?: RootState): boolean => isPinned(getLayout(state))
export const useIsSelectionPanelPinned = (): boolean => useSelector(isPinned)

const openSelectionPanel = (): void => void openPanel({ slot: 'right', panelId: PROPERTIES_PANEL_ID })

function closeSelectionPanel(): void {
  if (isSelectionPanelOpen()) openPanel({ slot: 'right', panelId: null })
}

export const pinSelectionPanel = (pinned: boolean): void =>
  withoutEasing(() => {
    if (pinned && !isSelectionPanelOpen()) openPanel({ slot: 'right', panelId: PROPERTIES_PANEL_ID, pinned })
    else pinSlot({ slot: 'right', pinned })
  })

export const unpinAndCloseSelectionPanel = (): void => withoutEasing(() => void unpinAndCloseSlot('right'))

export function setSelectionPanelOpen(open: boolean): void {
  if (open && !isSelectionPanelOpen()) openSelectionPanel()
  if (!open && !isSelectionPanelPinned()) closeSelectionPanel()
}

// ---- the selection's menu, which can become the panel ----

export function expandSelectionMenu(): void {
  setSelectionMenuIsExpanded(true)
  setSelectionPanelOpen(true)
}

export function collapseSelectionMenu(): void {
  setSelectionMenuIsExpanded(false)
  setSelectionPanelOpen(false)
}
