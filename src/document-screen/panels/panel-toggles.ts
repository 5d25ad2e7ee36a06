import { trackEvent } from '@/account/usage-events'
import { uiSet } from '@/core/store/ui-state'
import { canvasPanelLayoutStore, resolveSlot } from './panel-layout'
import { activePanelOf } from './panel-registry'
import { SIDE_PANELS } from './side-panel-table'

const { getState, openPanel } = canvasPanelLayoutStore

export function closePanels(): void {
  for (const slot of ['left', 'bottom'] as const) openPanel({ slot, panelId: null })
}

/** Opens a panel where it was last, or closes it. A folded one unfolds. */
export function togglePanel(panelId: string): void {
  const slot = resolveSlot(panelId, SIDE_PANELS)
  const state = getState().slots[slot]
  const isOpen = activePanelOf(state) === panelId && !state.collapsed
  openPanel({ slot, panelId: isOpen ? null : panelId })
  if (panelId === 'search') trackEvent('QuilloryPDF.DocumentSearch')
  if (panelId === 'annotationsHistory' && !isOpen) trackEvent('QuilloryPDF.ViewMarkupHistory')
}

/** The same where there is room for one thing over the pages */
export function toggleOnlyPanel(panelId: string): void {
  const isOpen = Object.values(getState().slots).some((slot) => !slot.collapsed && slot.activePanels.includes(panelId))
  closePanels()
  uiSet('canvasSearching', false)
  if (!isOpen) togglePanel(panelId)
}

/** The panels that any slot shows; with `pinned`, only those that stay open whatever is pressed */
export const useOpenPanels = (which?: 'pinned'): readonly string[] =>
  canvasPanelLayoutStore.useSelector(
    ({ slots }) => Object.values(slots).flatMap(({ activePanels, pinned }) => (pinned || !which ? activePanels : [])),
    (a, b) => a.join() === b.join(),
  )
