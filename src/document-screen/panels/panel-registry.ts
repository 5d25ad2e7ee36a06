import { createContext, useContext } from 'react'
import { UnexpectedError } from '@/core/errors'
import type { MessageKey } from '@/ui/messages/lookup'
import type { SlotName, SlotSplit, SlotState } from './panel-layout'
import type { PanelRegistry } from './side-panel-table'

/** The panels that this screen offers */
export const PanelRegistryContext = createContext<PanelRegistry | null>(null)

export function usePanelRegistry(): PanelRegistry {
  const registry = useContext(PanelRegistryContext)
  if (!registry) throw new UnexpectedError('usePanelRegistry must be used within a <PanelRegistryContext.Provider>')
  return registry
}

export const SLOT_POSITION_LABELS = {
  left: 'position.left',
  right: 'position.right',
  bottom: 'position.bottom',
} as const satisfies Record<SlotName, MessageKey>

export const SPLIT_POSITION_LABELS = {
  left: { a: 'position.leftTop', b: 'position.leftBottom' },
  right: { a: 'position.rightTop', b: 'position.rightBottom' },
  bottom: { a: 'position.bottomLeft', b: 'position.bottomRight' },
} as const satisfies Record<SlotName, Record<'a' | 'b', MessageKey>>

export const activePanelOf = ({ activePanels }: SlotState): string | null => activePanels[0] ?? null

/** The record of a split may outlast it: it counts while both panels are shown. */
export const splitOf = ({ activePanels, split }: SlotState): SlotSplit | null =>
  activePanels.length === 2 ? split : null

export const panelsAvailableForSlot = (registry: PanelRegistry, slot: SlotName, { activePanels }: SlotState) =>
  Object.entries(registry)
    .filter(([id, { allowedSlots }]) => allowedSlots.includes(slot) && !activePanels.includes(id))
    .map(([id, { label }]) => ({ id, label }))

/** Two panels in one slot have one pin: at its outer upper corner. */
export function isPinTargetOfSplit(panelId: string, slot: SlotName, split: SlotSplit | null): boolean {
  return !split || panelId === (slot === 'bottom' ? split.panelIdB : split.panelIdA)
}
