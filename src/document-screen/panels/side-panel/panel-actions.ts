/*
 * Reads where a side panel stands in the shared layout store and carries out what a user may do
 * with it there. `usePanelPlace` joins the store's slots with the registry, the screen width and a
 * feature flag, and the header, title and layout menu draw their controls from its answer. Their
 * clicks come back through the functions here, which write to the same store, so the hook's
 * selectors bring the new state round again.
 */
import { trackEvent } from '@/account/usage-events'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useFeatureFlag } from '@/core/user/feature-flags'
import { canvasPanelLayoutStore, type SlotName, withoutEasing } from '../panel-layout'
import { isPinTargetOfSplit, panelsAvailableForSlot, splitOf, usePanelRegistry } from '../panel-registry'

const layout = canvasPanelLayoutStore

/** Unpinning also closes: a panel that lies over the pages would cover what it has just made room for. */
export function togglePin(panelKey: string, slot: SlotName, isPinned: boolean): void {
  // `isPinned` is the state before the click, so both the event and the store get its opposite.
  trackEvent('UX.Canvas.SidePanel.PinToggle', { panelKey, isPinned: !isPinned })
  withoutEasing(() => {
    if (isPinned) layout.openPanel({ slot, panelId: null })
    layout.pinSlot({ slot, pinned: !isPinned })
  })
}

/**
 * `from` goes no further than the usage event. Without `splitPosition` the panel is set into the
 * slot as a whole.
 */
interface Move {
  readonly panelKey: string
  readonly from: SlotName
  readonly to: SlotName
  readonly splitPosition?: 'a' | 'b'
}

export function movePanel({ panelKey, from, to, splitPosition }: Move): void {
  trackEvent('UX.Canvas.SidePanel.SlotMove', { panelKey, from, to, ...(splitPosition && { splitPosition }) })
  if (splitPosition) layout.moveToSplitPosition({ panelId: panelKey, targetSlot: to, position: splitPosition })
  else layout.setPanelSlot({ panelId: panelKey, slot: to })
  // The target ends up pinned, whatever the panel's old slot was.
  layout.pinSlot({ slot: to, pinned: true })
}

export function splitWith(slot: SlotName, panelId: string): void {
  layout.pinSlot({ slot, pinned: true })
  layout.splitSlot({ slot, panelIdB: panelId })
}

/** Where the panel stands, and what can be done with it there */
export function usePanelPlace(panelKey: string) {
  const isMobile = !useBreakpoint('lg')
  const registry = usePanelRegistry()
  const canSplit = useFeatureFlag('panelSplit')
  const slots = layout.useSelector((state) => state.slots)
  // A panel that the layout has no entry for counts as standing at the left.
  const slot = layout.useSelector((state) => state.panelSlots[panelKey]) ?? 'left'
  const split = splitOf(slots[slot])
  // Without the flag this stays empty, which takes away the menu in the title as well as the
  // entries for splitting.
  const available = canSplit ? panelsAvailableForSlot(registry, slot, slots[slot]) : []
  const allowedSlots = registry[panelKey]?.allowedSlots ?? []
  // A panel at the left that may also go to the bottom gets one move, `{ to: 'bottom' }`. If the
  // bottom is split and the flag is on, it gets three: that one, then positions `a` and `b`.
  const moves = allowedSlots
    .filter((to) => to !== slot)
    .flatMap((to) => [
      { to },
      ...(canSplit && splitOf(slots[to]) ? (['a', 'b'] as const).map((splitPosition) => ({ to, splitPosition })) : []),
    ])
  return {
    slot,
    isPinned: slots[slot].pinned,
    hasPin: !isMobile && panelKey in registry && isPinTargetOfSplit(panelKey, slot, split),
    isSplit: split !== null,
    moves: isMobile ? [] : moves,
    /** What can take its place, or stand beside it */
    others: isMobile ? [] : available,
    canSwap: allowedSlots.length > 1,
  }
}
