import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { recordParser } from '@/core/store/stored-values'
import { hasFields, isFlag, isListOf, isMapOf, isOneOf, isText } from '@/core/values/checks'

export type SlotName = 'left' | 'bottom' | 'right'

/** A place beside the pages where panels are shown */
export interface SlotState {
  /** None while it is closed */
  readonly activePanels: readonly string[]
  /** Stays open whatever is selected. */
  readonly pinned: boolean
  /** Folded to its bar */
  readonly collapsed: boolean
}

export interface PanelLayoutState {
  /** Where each panel was last */
  readonly panelSlots: Readonly<Record<string, SlotName>>
  readonly slots: Readonly<Record<SlotName, SlotState>>
  /** The room for the pages changes at once: nothing eases. */
  readonly isResizing: boolean
}

declare module '@/core/store/root-state' {
  interface RootState {
    'canvas-panel-layout'?: PanelLayoutState
  }
}

const EMPTY_SLOT: SlotState = { activePanels: [], pinned: false, collapsed: false }
const INITIAL_STATE: PanelLayoutState = {
  panelSlots: {},
  slots: { left: EMPTY_SLOT, bottom: EMPTY_SLOT, right: EMPTY_SLOT },
  isResizing: false,
}

const isSlot = hasFields({ activePanels: isListOf(isText), pinned: isFlag, collapsed: isFlag })
const parseLayout = recordParser<PanelLayoutState>({
  panelSlots: isMapOf(isOneOf('left', 'bottom', 'right')),
  slots: hasFields({ left: isSlot, bottom: isSlot, right: isSlot }),
})

/** What was open on the right without being pinned belonged to something that was selected then. */
function loadLayout(stored: unknown): PanelLayoutState {
  const { panelSlots, slots } = parseLayout(stored) ?? {}
  const { right, ...others } = slots ?? INITIAL_STATE.slots
  return {
    panelSlots: panelSlots ?? {},
    slots: { ...others, right: right.pinned ? right : { ...right, activePanels: [] } },
    isResizing: false,
  }
}

const layout = defineStore(store, {
  key: 'canvas-panel-layout',
  initialState: INITIAL_STATE,
  persist: { save: ({ isResizing: _now, ...state }) => state, load: loadLayout },
  reach: 'window',
})

const changeSlot = (state: PanelLayoutState, name: SlotName, changes: Partial<SlotState>): PanelLayoutState => ({
  ...state,
  slots: { ...state.slots, [name]: { ...state.slots[name], ...changes } },
})

/** A panel stands in one place only. */
function leaveSlot(state: PanelLayoutState, panelId: string, except: SlotName): PanelLayoutState {
  const name = state.panelSlots[panelId]
  if (!name || name === except) return state
  return changeSlot(state, name, { activePanels: state.slots[name].activePanels.filter((id) => id !== panelId) })
}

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
  const isOpen = before.activePanels[0] === panelId
  const left = leaveSlot(state, panelId, slot)
  return changeSlot({ ...left, panelSlots: { ...left.panelSlots, [panelId]: slot } }, slot, {
    activePanels: [panelId],
    collapsed: false,
    pinned: isOpen ? before.pinned : (pinned ?? before.pinned),
  })
}

const { defineSliceAction, defineSetterAction, getState, useSelector } = layout

/** Which panels stand beside the pages. Each window has an arrangement of its own. */
export const canvasPanelLayoutStore = {
  getState,
  useSelector,
  openPanel: defineSliceAction('openPanel', openPanel),
  pinSlot: defineSliceAction('pinSlot', (state, { slot, pinned }: { slot: SlotName; pinned: boolean }) =>
    changeSlot(state, slot, { pinned }),
  ),
  unpinAndCloseSlot: defineSliceAction('unpinAndCloseSlot', (state, slot: SlotName) =>
    changeSlot(state, slot, EMPTY_SLOT),
  ),
  setIsResizing: defineSetterAction('setIsResizing', 'isResizing'),
}
