import { defineShortcut, type KeyboardShortcut } from '@/core/keyboard/keys'
import type { ToolId } from './tool-catalogue'

type ToolShortcuts = Readonly<Partial<Record<ToolId, KeyboardShortcut>>>

/** Tools that are missing here have no shortcut. */
export const toolsShortcuts: ToolShortcuts = {
  eraser: defineShortcut('z'),
  select: defineShortcut('v'),
  ink: defineShortcut('p'),
  rectangle: defineShortcut('r'),
  ellipse: defineShortcut('e'),
  line: defineShortcut('l'),
  arrow: defineShortcut('a'),
  polygon: defineShortcut('p', 'shift'),
  polyLine: defineShortcut('n', 'shift'),
  cloud: defineShortcut('c'),
  callout: defineShortcut('q'),
  length: defineShortcut('l', 'alt', 'shift'),
  area: defineShortcut('a', 'alt', 'shift'),
  volume: defineShortcut('v', 'alt', 'shift'),
  perimeter: defineShortcut('p', 'alt', 'shift'),
  polyLength: defineShortcut('q', 'alt', 'shift'),
  image: defineShortcut('i'),
  hyperlink: defineShortcut('h', 'shift'),
  highlighter: defineShortcut('h'),
  // Control on Apple platforms too, where Command and G step through the search.
  snapshot: defineShortcut('g', 'ctrl'),
  text: defineShortcut('t'),
}

export const EXTRA_TOOL_SHORTCUTS: ToolShortcuts = { select: defineShortcut('s') }
