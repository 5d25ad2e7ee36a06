import { recordParser } from '@/core/store/stored-values'
import { hasFields, isFlag, isListOf, isMapOf, isNumber, isOneOf, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import { normalizePanelId } from './panel-ids'
import type { PanelLayoutState, SlotState } from './panel-layout'

export const EMPTY_SLOT_STATE: SlotState = { activePanels: [], pinned: false, collapsed: false, split: null }

/** Also as earlier versions kept it: a stack of panels, of which the newest comes first. */
interface StoredSlot extends Partial<Omit<SlotState, 'split'>> {
  readonly stack?: readonly string[]
  readonly split?: {
    readonly panelIdA: string
    readonly panelIdB: string
    readonly ratio?: number
    readonly dismissed?: boolean
  }
}

const parseSlot = recordParser<StoredSlot>({
  activePanels: isListOf(isText),
  stack: isListOf(isText),
  pinned: isFlag,
  collapsed: isFlag,
  split: hasFields({ panelIdA: isText, panelIdB: isText }),
})

function formerPanels({ stack = [], split }: StoredSlot): readonly string[] {
  return split && !split.dismissed && stack.length >= 2 ? [split.panelIdA, split.panelIdB] : stack.slice(0, 1)
}

function loadSplit({ split }: StoredSlot): SlotState['split'] {
  if (!split) return null
  const [panelIdA, panelIdB] = [normalizePanelId(split.panelIdA), normalizePanelId(split.panelIdB)]
  return panelIdA === panelIdB ? null : { panelIdA, panelIdB, ratio: isNumber(split.ratio) ? Number(split.ratio) : 0.5 }
}

function normalizeSlotState(stored: unknown): SlotState {
  const slot = parseSlot(stored) ?? {}
  return {
    activePanels: [...new Set((slot.activePanels ?? formerPanels(slot)).map(normalizePanelId))],
    pinned: slot.pinned ?? false,
    collapsed: slot.collapsed ?? false,
    split: loadSplit(slot),
  }
}

const parseLayout = recordParser<PanelLayoutState>({
  panelSlots: isMapOf(isOneOf('left', 'bottom', 'right')),
  panelSizes: isMapOf(isMapOf(isNumber)),
  bottomExpand: hasFields({ left: isFlag, right: isFlag }),
  slots: isPlainObject,
})

const byPresentId = <Value>(stored: Readonly<Record<string, Value>> = {}): Readonly<Record<string, Value>> =>
  Object.fromEntries(Object.entries(stored).map(([id, value]) => [normalizePanelId(id), value]))

/** What was open on the right without being pinned belonged to something that was chosen then. */
export function loadPanelLayout(stored: unknown): PanelLayoutState {
  const { panelSlots, panelSizes, bottomExpand, slots } = parseLayout(stored) ?? {}
  const right = normalizeSlotState(slots?.right)
  return {
    panelSlots: byPresentId(panelSlots),
    panelSizes: byPresentId(panelSizes),
    bottomExpand: bottomExpand ?? { left: false, right: false },
    slots: {
      left: normalizeSlotState(slots?.left),
      bottom: normalizeSlotState(slots?.bottom),
      right: right.pinned ? right : { ...right, activePanels: [] },
    },
    isResizing: false,
  }
}
