import { defineShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isApplePlatform } from '@/core/platform/platform'
import { clamp } from '@/core/values/numbers'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import type { QuickTool } from '../quick-tools'

interface BuilderMode {
  readonly label: string
  readonly icon: IconDefinition
  /** What the button for more files says that they are for */
  readonly purpose: string
}

/** In the order in which they are offered */
export const BUILDER_ACTIONS: { readonly [Mode in QuickTool]: BuilderMode } = {
  merge: { label: 'Merge', icon: ICON_DEFINITIONS.merge, purpose: 'Merge' },
  split: { label: 'Split', icon: ICON_DEFINITIONS.splitAlt, purpose: 'Split' },
  extract: { label: 'Extract', icon: ICON_DEFINITIONS.export, purpose: 'Build' },
  rotate: { label: 'Rotate', icon: ICON_DEFINITIONS.rotate, purpose: 'Build' },
  delete: { label: 'Delete', icon: ICON_DEFINITIONS.delete, purpose: 'Build' },
}

export const BUILDER_SHORTCUTS = {
  undo: keyboardShortcuts.undo,
  redo: keyboardShortcuts.redo,
  delete: isApplePlatform() ? defineShortcut('backspace', 'meta') : defineShortcut('delete'),
  duplicate: defineShortcut('d', 'ctrl/meta'),
  rotateClockwise: defineShortcut('arrowRight', 'ctrl/meta'),
  rotateAnticlockwise: defineShortcut('arrowLeft', 'ctrl/meta'),
  add: defineShortcut('o', 'ctrl/meta'),
  selectAll: defineShortcut('a', 'ctrl/meta'),
  selectNone: keyboardShortcuts.cancel,
}

/** Pixels that a column of the grid is wide */
export const BUILDER_COLUMN_WIDTHS = { min: 150, default: 225, max: 300 }

/** What grows with the columns: from its size in the narrowest to that in the widest */
export function interpolateByGridSize(columnWidth: number, atMin: number, atMax: number): number {
  const { min, max } = BUILDER_COLUMN_WIDTHS
  return atMin + (atMax - atMin) * clamp((columnWidth - min) / (max - min), 0, 1)
}

interface Size {
  readonly width: number
  readonly height: number
}

/** What stands in the middle of something even is sharp only if it is even, too: else it lies between the pixels. */
export const toEven = (length: number): number => 2 * Math.floor(length / 2)

/** The box of a page's picture within a square: lying pages get less than their share, or they would look larger. */
export function getPageThumbnailSize(page: Size, side: number): Size {
  const ratio = page.width / page.height
  const share = ratio === 1 ? 0.75 : ratio > 1 ? 0.72 : 1.1
  const height = Math.min((side * share) / ratio, side)
  const width = Math.min(height * ratio, side)
  return { width: toEven(width), height: toEven(width / ratio) }
}
