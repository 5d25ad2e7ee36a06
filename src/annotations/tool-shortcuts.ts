import type { KeyboardShortcut } from '@/core/keyboard/keys'
import { TOOL_IDS, type ToolId } from './tool-catalogue'
import { TOOL_TRAITS } from './tool-traits'

type ToolShortcuts = Readonly<Partial<Record<ToolId, KeyboardShortcut>>>

const shortcutsAt = (place: number): ToolShortcuts =>
  Object.fromEntries(TOOL_IDS.map((id) => [id, TOOL_TRAITS[id].shortcuts[place]]))

export const toolsShortcuts = shortcutsAt(0)
export const EXTRA_TOOL_SHORTCUTS = shortcutsAt(1)
