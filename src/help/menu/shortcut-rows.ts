import { TOOL_LIST } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import type { KeyboardShortcut, ModifierShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'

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
  readonly name: ShortcutName
}

const row = (name: ShortcutName, title: string, options: Omit<Description, 'name' | 'title'> = {}): Description => ({
  name,
  title,
  ...options,
})

const hasKey = (shortcut: KeyboardShortcut | ModifierShortcut): shortcut is KeyboardShortcut => 'key' in shortcut

const readRow = ({ name, ...shown }: Description): ShortcutRow => {
  const shortcut = keyboardShortcuts[name]
  const keys = shown.action && hasKey(shortcut) ? shortcut.getFormattedModifiers() : shortcut.getFormattedKeys()
  return { ...shown, keys }
}

const wheel = { action: 'mouse wheel' }

/** What has a key but can't be seen on the keyboard's table itself: in words, as people ask for it */
const SHORTCUT_DESCRIPTIONS = {
  tools: [
    row('favorites', 'Favorite 1-9 (0 last)'),
    row('panToolSwitchWithPrevious', 'Swap to pan/previous tool'),
    row('panWhileHolding', 'Pan tool', { isHeld: true }),
  ],
  viewportControls: [
    row('viewportMouseZoom', 'Zoom in/out', wheel),
    row('zoomIn', 'Zoom in'),
    row('zoomOut', 'Zoom out'),
  ],
  annotations: [
    row('selectionDelete', 'Delete'),
    row('copy', 'Copy'),
    row('cut', 'Cut'),
    row('paste', 'Paste'),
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
  ],
  documentNavigation: [
    row('viewportScroll', 'Scroll', wheel),
    row('viewportHorizontalScroll', 'Horizontal Scroll', wheel),
    row('enterFullScreen', 'Fullscreen'),
    row('search', 'Search'),
    row('undo', 'Undo'),
    row('redo', 'Redo'),
    row('viewportTranslateUp', 'Scroll up'),
    row('viewportTranslateDown', 'Scroll down'),
  ],
  tabs: [row('navigateToNextTab', 'Next document tab'), row('navigateToPrevTab', 'Previous document tab')],
  pages: [
    row('navigateToNextPage', 'Next page'),
    row('navigateToNextPage2', 'Next page'),
    row('navigateToNextPage3', 'Next page'),
    row('navigateToPrevPage', 'Previous page'),
    row('navigateToPrevPage2', 'Previous page'),
    row('navigateToPrevPage3', 'Previous page'),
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
