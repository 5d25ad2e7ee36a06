import { TOOL_LIST } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { CLIPBOARD_COMMANDS, HIDE, PASTE_IN_PLACE } from '@/canvas/interaction/context-menu/markup-commands'
import { PAGE_MARKUP_COMMANDS } from '@/canvas/interaction/context-menu/page-menu-commands'
import { HISTORY_COMMANDS, PAGE_COMMANDS, ZOOM_COMMANDS } from '@/canvas/viewer/viewer-commands'
import type { KeyboardShortcut, ModifierShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { type MessageKey, messageText } from '@/ui/messages/lookup'

type ShortcutName = keyof typeof keyboardShortcuts

export interface ShortcutRow {
  readonly title: string
  /** The names on the keys of this machine */
  readonly keys: readonly string[]
  /** What the hand does meanwhile */
  readonly action?: string | undefined
  readonly isHeld?: boolean | undefined
  /** From this key on, any one of them does. */
  readonly either?: number | undefined
}

interface Description extends Omit<ShortcutRow, 'keys'> {
  readonly shortcut: KeyboardShortcut | ModifierShortcut
}

const row = (name: ShortcutName, title: string, options: Omit<ShortcutRow, 'keys' | 'title'> = {}): Description => ({
  shortcut: keyboardShortcuts[name],
  title,
  ...options,
})

interface NamedCommand {
  readonly label: MessageKey
  readonly shortcuts?: readonly KeyboardShortcut[]
}

/** A command is called here as in its menu. The first of its keys is shown, unless others are named. */
const command = ({ label, shortcuts = [] }: NamedCommand, ...names: readonly ShortcutName[]): readonly Description[] =>
  (names.length > 0 ? names.map((name) => keyboardShortcuts[name]) : shortcuts.slice(0, 1)).map((shortcut) => ({
    shortcut,
    title: messageText(label),
  }))

const hasKey = (shortcut: KeyboardShortcut | ModifierShortcut): shortcut is KeyboardShortcut => 'key' in shortcut

const readRow = ({ shortcut, ...shown }: Description): ShortcutRow => {
  const keys = shown.action && hasKey(shortcut) ? shortcut.getFormattedModifiers() : shortcut.getFormattedKeys()
  return { ...shown, keys }
}

const wheel = { action: 'mouse wheel' }

/** In the order of the sheet. Commands bring their names along; the rest is told in words. */
const SHORTCUT_DESCRIPTIONS = {
  tools: [
    row('favorites', 'Favorite 1-9 (0 last)'),
    row('panToolSwitchWithPrevious', 'Swap to pan/previous tool'),
    row('panWhileHolding', 'Pan tool', { isHeld: true }),
  ],
  viewportControls: [
    row('viewportMouseZoom', 'Zoom in/out', wheel),
    ...command(ZOOM_COMMANDS.zoomIn),
    ...command(ZOOM_COMMANDS.zoomOut),
  ],
  annotations: [
    ...command(CLIPBOARD_COMMANDS.remove),
    ...command(CLIPBOARD_COMMANDS.copy),
    ...command(CLIPBOARD_COMMANDS.cut),
    ...command(CLIPBOARD_COMMANDS.paste),
    ...command(PASTE_IN_PLACE),
    ...command(PAGE_MARKUP_COMMANDS.selectAll),
    row('rotateArrow', 'Rotate object left / right', { either: 1 }),
    row('scaleArrow', 'Resize larger / smaller', { either: 1 }),
    row('scalePreservingRatioModifiers', 'Resize (maintain proportion)', { action: 'resize' }),
    row('translateArrow', 'Move left / right / up / down', { either: 0 }),
    row('rotateSnapToAngleModifiers', 'Rotate (30, 60, 90... 360)', { action: 'rotate' }),
    row('toggleFromSelectionModifiers', 'Toggle from selection', { action: 'select' }),
    row('removeFromSelectionModifiers', 'Deselect', { action: 'click' }),
    row('selectionZoomModifiers', 'Zoom to selection', { action: 'drag' }),
    row('selectionLassoModifiers', 'Selection lasso tool', { action: 'drag' }),
    row('lockAnnotations', 'Lock/Unlock'),
    ...command(HIDE),
  ],
  documentNavigation: [
    row('viewportScroll', 'Scroll', wheel),
    row('viewportHorizontalScroll', 'Horizontal Scroll', wheel),
    row('enterFullScreen', 'Fullscreen'),
    row('search', 'Search'),
    row('searchNext', 'Next match'),
    row('searchPrev', 'Previous match'),
    ...command(HISTORY_COMMANDS.undo),
    ...command(HISTORY_COMMANDS.redo),
    row('viewportTranslateUp', 'Scroll up'),
    row('viewportTranslateDown', 'Scroll down'),
  ],
  tabs: [row('navigateToNextTab', 'Next document tab'), row('navigateToPrevTab', 'Previous document tab')],
  pages: [
    ...command(PAGE_COMMANDS.nextPage, 'navigateToNextPage', 'navigateToNextPage2', 'navigateToNextPage3'),
    ...command(PAGE_COMMANDS.previousPage, 'navigateToPrevPage', 'navigateToPrevPage2', 'navigateToPrevPage3'),
    row('goToPage', 'Go to page'),
  ],
} as const satisfies Record<string, readonly Description[]>

export type ShortcutCategory = keyof typeof SHORTCUT_DESCRIPTIONS

const toolRows = (): ShortcutRow[] =>
  TOOL_LIST.flatMap(({ name, visibleName }) => {
    const [shortcut] = TOOL_TRAITS[name].shortcuts
    return shortcut ? [{ title: visibleName, keys: shortcut.getFormattedKeys() }] : []
  })

export const shortcutRows = (category: ShortcutCategory): ShortcutRow[] => [
  ...SHORTCUT_DESCRIPTIONS[category].map(readRow),
  ...(category === 'tools' ? toolRows() : []),
]
