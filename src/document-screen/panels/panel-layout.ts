import { getKeptForReload, keepForReload } from '@/core/storage/kept-for-reload'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { clamp } from '@/core/values/numbers'
import { EMPTY_SLOT_STATE, loadPanelLayout } from './saved-layout'

export type SlotName = 'left' | 'bottom' | 'right'

/** Two panels share a slot: on a side one above the other, at the bottom one beside the other. */
export interface SlotSplit {
  readonly panelIdA: string
  readonly panelIdB: string
  /** The first panel's share */
  readonly ratio: number
}

/** A place beside the pages where panels are shown */
export interface SlotState {
  /** None while it is closed, two while it is split */
  readonly activePanels: readonly string[]
  /** Pushes the pages aside, and stays open whatever is pressed. */
  readonly pinned: boolean
  /** Folded to its bar */
  readonly collapsed: boolean
  readonly split: SlotSplit | null
}

export interface PanelSize {
  readonly width?: number
  readonly height?: number
}

export interface PanelLayoutState {
  /** Where each panel was last */
  readonly panelSlots: Readonly<Record<string, SlotName>>
  readonly panelSizes: Readonly<Record<string, PanelSize>>
  readonly slots: Readonly<Record<SlotName, SlotState>>
  /** Whether the panel at the bottom runs on below the one at that side */
  readonly bottomExpand: Readonly<Record<'left' | 'right', boolean>>
  /** The room for the pages changes at once: nothing eases. */
  readonly isResizing: boolean
}

declare module '@/core/store/root-state' {
  interface RootState {
    'canvas-panel-layout'?: PanelLayoutState
  }
}

const KEY = 'canvas-panel-layout'

const layout = defineStore(store, {
  key: KEY,
  initialState: loadPanelLayout(undefined),
  persist: {
    save: ({ isResizing: _now, ...state }) => state,
    load: (stored) => loadPanelLayout(getKeptForReload(KEY) ?? stored),
  },
  reach: 'window',
})

keepForReload(KEY, () => layout.getState())

const changeSlot = (state: PanelLayoutState, name: SlotName, changes: Partial<SlotState>): PanelLayoutState => ({
  ...state,
  slots: { ...state.slots, [name]: { ...state.slots[name], ...changes } },
})

const names = ({ panelIdA, panelIdB }: SlotSplit, panelId: string) => panelId === panelIdA || panelId === panelIdB

/** A panel stands in one place only. Where it was last is still remembered. */
function detachPanel(state: PanelLayoutState, panelId: string, except?: SlotName): PanelLayoutState {
  const name = state.panelSlots[panelId]
  if (!name || name === except) return state
  const { activePanels, split } = state.slots[name]
  return changeSlot(state, name, {
    activePanels: activePanels.filter((id) => id !== panelId),
    split: split && names(split, panelId) ? null : split,
  })
}

/** The panels leave the places where they are, and the slot shows them and nothing else. */
function showPanels(
  state: PanelLayoutState,
  slot: SlotName,
  panelIds: readonly string[],
  changes: Partial<SlotState> = {},
): PanelLayoutState {
  let next = state
  for (const id of panelIds) next = detachPanel(next, id, slot)
  const panelSlots = { ...next.panelSlots, ...Object.fromEntries(panelIds.map((id) => [id, slot])) }
  return changeSlot({ ...next, panelSlots }, slot, { ...changes, activePanels: panelIds })
}

const sidesOf = ({ panelIdA, panelIdB }: SlotSplit) => [panelIdA, panelIdB]

interface OpenPanel {
  readonly slot: SlotName
  /** Null closes what is open there. */
  readonly panelId: string | null
  readonly pinned?: boolean
}

function openPanel(state: PanelLayoutState, { slot, panelId, pinned }: OpenPanel): PanelLayoutState {
  const before = state.slots[slot]
  if (panelId === null) {
    return before.activePanels.length > 0 ? changeSlot(state, slot, { activePanels: [], collapsed: false }) : state
  }
  const isHalf = before.split !== null && names(before.split, panelId)
  const isOpen = !isHalf && before.activePanels[0] === panelId
  return showPanels(state, slot, isHalf && before.split ? sidesOf(before.split) : [panelId], {
    collapsed: false,
    pinned: isOpen ? before.pinned : (pinned ?? before.pinned),
  })
}

interface SwapPanel {
  readonly slot: SlotName
  readonly panelId: string
  readonly replacingPanelId: string
}

function swapPanel(state: PanelLayoutState, { slot, panelId, replacingPanelId }: SwapPanel): PanelLayoutState {
  const { split } = state.slots[slot]
  if (!split) return showPanels(state, slot, [panelId])
  const swap = (id: string) => (id === replacingPanelId ? panelId : id)
  const next = { ...split, panelIdA: swap(split.panelIdA), panelIdB: swap(split.panelIdB) }
  return showPanels(state, slot, sidesOf(next), { split: next })
}

function splitSlot(state: PanelLayoutState, { slot, panelIdB }: { slot: SlotName; panelIdB: string }) {
  const { activePanels } = state.slots[slot]
  const [panelIdA] = activePanels
  if (!panelIdA || activePanels.includes(panelIdB)) return state
  return showPanels(state, slot, [panelIdA, panelIdB], { split: { panelIdA, panelIdB, ratio: 0.5 } })
}

interface SplitPosition {
  readonly panelId: string
  readonly targetSlot: SlotName
  readonly position: 'a' | 'b'
}

function moveToSplitPosition(state: PanelLayoutState, { panelId, targetSlot, position }: SplitPosition) {
  const { split } = state.slots[targetSlot]
  if (!split) return state
  const next = { ...split, [position === 'a' ? 'panelIdA' : 'panelIdB']: panelId }
  // Beside itself there is nothing to show.
  if (next.panelIdA === next.panelIdB) return state
  return showPanels(state, targetSlot, sidesOf(next), { split: next })
}

const { defineSliceAction, defineSetterAction, getState, useSelector } = layout

/** Which panels stand beside the pages. Each window has an arrangement of its own. */
export const canvasPanelLayoutStore = {
  getState,
  useSelector,
  /** Puts a panel into a slot, where it then stands alone. */
  setPanelSlot: defineSliceAction('setPanelSlot', (state, { panelId, slot }: { panelId: string; slot: SlotName }) =>
    showPanels(state, slot, [panelId], { collapsed: false }),
  ),
  setPanelSize: defineSliceAction('setPanelSize', (state, { panelId, size }: { panelId: string; size: PanelSize }) => ({
    ...state,
    panelSizes: { ...state.panelSizes, [panelId]: { ...state.panelSizes[panelId], ...size } },
  })),
  openPanel: defineSliceAction('openPanel', openPanel),
  pinSlot: defineSliceAction('pinSlot', (state, { slot, pinned }: { slot: SlotName; pinned: boolean }) =>
    changeSlot(state, slot, { pinned }),
  ),
  unpinAndCloseSlot: defineSliceAction('unpinAndCloseSlot', (state, slot: SlotName) =>
    changeSlot(state, slot, { pinned: false, activePanels: [], collapsed: false }),
  ),
  collapseSlot: defineSliceAction(
    'collapseSlot',
    (state, { slot, collapsed }: { slot: SlotName; collapsed: boolean }) => changeSlot(state, slot, { collapsed }),
  ),
  closeSlot: defineSliceAction('closeSlot', (state, slot: SlotName) => changeSlot(state, slot, EMPTY_SLOT_STATE)),
  closePanel: defineSliceAction('closePanel', (state, panelId: string) => detachPanel(state, panelId)),
  setBottomExpand: defineSliceAction(
    'setBottomExpand',
    (state, { side, expanded }: { side: 'left' | 'right'; expanded: boolean }) => ({
      ...state,
      bottomExpand: { ...state.bottomExpand, [side]: expanded },
    }),
  ),
  setIsResizing: defineSetterAction('setIsResizing', 'isResizing'),
  swapPanelInSlot: defineSliceAction('swapPanelInSlot', swapPanel),
  /** Puts a panel beside the one that is shown. */
  splitSlot: defineSliceAction('splitSlot', splitSlot),
  unsplitSlot: defineSliceAction(
    'unsplitSlot',
    (state, { slot, keepPanel = 'a' }: { slot: SlotName; keepPanel?: 'a' | 'b' }) => {
      const { split } = state.slots[slot]
      if (!split) return state
      const kept = keepPanel === 'a' ? split.panelIdA : split.panelIdB
      return changeSlot(state, slot, { activePanels: [kept], split: null })
    },
  ),
  setSplitRatio: defineSliceAction('setSplitRatio', (state, { slot, ratio }: { slot: SlotName; ratio: number }) => {
    const { split } = state.slots[slot]
    return split ? changeSlot(state, slot, { split: { ...split, ratio: clamp(ratio, 0.2, 0.8) } }) : state
  }),
  moveToSplitPosition: defineSliceAction('moveToSplitPosition', moveToSplitPosition),
}

/** Where a panel opens: where it was last, or where its row in the table puts it */
export function resolveSlot(
  panelId: string,
  definitions: Readonly<Record<string, { readonly defaultSlot: SlotName } | undefined>>,
  state: PanelLayoutState = getState(),
): SlotName {
  return state.panelSlots[panelId] ?? definitions[panelId]?.defaultSlot ?? 'left'
}

/** The pages get their new room at once. */
export function withoutEasing(change: () => void): void {
  canvasPanelLayoutStore.setIsResizing(true)
  change()
  requestAnimationFrame(() => canvasPanelLayoutStore.setIsResizing(false))
}
