import { clamp } from '@/core/values/numbers'
import type { PanelLayoutState, PanelSize, SlotName } from '../panel-layout'
import { activePanelOf } from '../panel-registry'
import type { PanelRegistry } from '../side-panel-table'

/** The largest share of the window that a slot takes */
const SLOT_MAX_FRACTIONS = { left: 0.5, right: 0.3, bottom: 0.6 } as const satisfies Record<SlotName, number>
/** What is left of a folded slot */
const COLLAPSED_SLOT_SIZE = 4

type PanelAxis = keyof PanelSize

export const axisOf = (slot: SlotName): PanelAxis => (slot === 'bottom' ? 'height' : 'width')

export interface SlotSize {
  readonly panelId: string | null
  readonly pinned: boolean
  readonly collapsed: boolean
  /** What the panel can't go below or above now */
  readonly min: number
  readonly max: number
  /** The size at which the panel is drawn */
  readonly pixelSize: number
  /** What it takes from the pages */
  readonly gridSize: number
}

interface SlotSizeInput {
  readonly registry: PanelRegistry
  readonly panelLayout: Pick<PanelLayoutState, 'slots' | 'panelSizes'>
  readonly isMobile: boolean
  /** What each panel's header needs */
  readonly headerWidths: Readonly<Record<string, number>>
}

export function computeSlotSize(
  slot: SlotName,
  available: number,
  { registry, panelLayout, isMobile, headerWidths }: SlotSizeInput,
): SlotSize {
  const state = panelLayout.slots[slot]
  const axis = axisOf(slot)
  const active = activePanelOf(state)
  const panel = registry[active ?? '']
  const panelId = panel ? active : null
  const pinned = state.pinned && !isMobile
  const collapsed = state.collapsed && panelId !== null
  // Two panels in one slot are equally large: there must be room for both.
  const shown = state.activePanels.flatMap((id) => registry[id] ?? [])
  const largest = (sizes: readonly (number | undefined)[]) => Math.max(0, ...sizes.map((size) => size ?? 0))
  const header = axis === 'width' ? largest(state.activePanels.map((id) => headerWidths[id])) : 0
  const min = Math.max(header, largest(shown.map(({ minSize }) => minSize[axis])))
  const share = Math.max(min, Math.floor(available * SLOT_MAX_FRACTIONS[slot]))
  const max = Math.max(min, Math.min(share, panel?.maxSize[axis] ?? Infinity))
  const wanted =
    panelLayout.panelSizes[panelId ?? '']?.[axis] ?? largest(shown.map(({ defaultSize }) => defaultSize[axis]))
  const pixelSize = panelId ? clamp(wanted, min, max) : 0
  const openSize = pinned ? pixelSize : 0
  return { panelId, pinned, collapsed, min, max, pixelSize, gridSize: collapsed ? COLLAPSED_SLOT_SIZE : openSize }
}
