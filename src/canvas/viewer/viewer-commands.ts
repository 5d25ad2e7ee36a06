import { useEffect } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isApplePlatform } from '@/core/platform/platform'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import {
  canRedo,
  canUndo,
  canvasHistoryBookRedo,
  canvasHistoryBookUndo,
  type HistoryEntry,
  historySteps,
} from '@/documents/annotations/history'
import { getBookSelection, isSelectionEmpty } from '@/documents/annotations/selection'
import { copySelectedText, getTextSelect, setTextSelect } from '@/documents/store/viewer-state'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { isClipboardForCanvas } from '../interaction/gestures/canvas-keys'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import { untilInkIsKept } from '../tools/ink/pending-strokes'
import { takeBackPoint } from '../tools/unfinished-shape'
import { CONTEXT_MENU_SELECTOR } from '../viewport/pointer-surface/gestures'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { isFittedAnew } from './document-viewer-instance'

interface OpenDocument {
  readonly documentKey: DocumentKey
}

interface ViewedDocument extends OpenDocument {
  readonly viewer: DocumentViewerInstance
}

const keys = keyboardShortcuts

export const HISTORY_COMMANDS = {
  undo: {
    id: 'undo',
    label: 'actions.undo',
    icon: ICON_DEFINITIONS.undo,
    shortcuts: [keys.undo],
    whyNot: (state, { documentKey }) =>
      state.ui.hasUnfinishedShape || canUndo(documentKey)(state) ? undefined : 'actions.undo.nothing',
    run: async ({ documentKey }) => {
      if (getState().ui.hasUnfinishedShape) return takeBackPoint()
      // Who has just drawn means that stroke, not the one before.
      await untilInkIsKept()
      return canvasHistoryBookUndo(documentKey)
    },
  },
  redo: {
    id: 'redo',
    label: 'actions.redo',
    icon: ICON_DEFINITIONS.redo,
    shortcuts: isApplePlatform() ? [keys.redo] : [keys.redo, keys.extraWindowsRedo],
    whyNot: (state, { documentKey }) => (canRedo(documentKey)(state) ? undefined : 'actions.redo.nothing'),
    run: ({ documentKey }) => canvasHistoryBookRedo(documentKey),
  },
} satisfies Record<string, KeyCommand<OpenDocument>>

const ZOOM_FACTOR = 1.5

export const ZOOM_COMMANDS = {
  zoomIn: {
    id: 'zoomIn',
    label: 'canvas.zoomIn',
    icon: ICON_DEFINITIONS.plus,
    shortcuts: [keys.zoomIn, keys.zoomIn2],
    run: ({ viewer }) => void viewer.viewport?.animateZoomBy(ZOOM_FACTOR),
  },
  zoomOut: {
    id: 'zoomOut',
    label: 'canvas.zoomOut',
    icon: ICON_DEFINITIONS.minus,
    shortcuts: [keys.zoomOut, keys.zoomOut2],
    run: ({ viewer }) => void viewer.viewport?.animateZoomBy(1 / ZOOM_FACTOR),
  },
} satisfies Record<string, KeyCommand<ViewedDocument>>

/** With a selection, the arrows move that. */
const hasNoSelection = (state: RootState, { documentKey }: OpenDocument): boolean =>
  isSelectionEmpty(getBookSelection(state, documentKey)) && getTextSelect(state) === null

/** The user turns to a page, from 0: the zoom stays, unless each page fits the view. */
export function turnToPage(viewer: DocumentViewerInstance, wanted: number): void {
  const index = clamp(wanted, 0, Math.max(0, viewer.getPages().length - 1))
  viewer.go(isFittedAnew(viewer, index) ? index : { index, fitTo: 'row', preserveScale: true })
}

export const PAGE_COMMANDS = {
  firstPage: {
    id: 'firstPage',
    label: 'canvas.firstPage',
    shortcuts: [keys.navigateToFirstPage, keys.navigateToFirstPage2],
    run: ({ viewer }) => turnToPage(viewer, 0),
  },
  lastPage: {
    id: 'lastPage',
    label: 'canvas.lastPage',
    shortcuts: [keys.navigateToLastPage, keys.navigateToLastPage2],
    run: ({ viewer }) => turnToPage(viewer, viewer.getPages().length - 1),
  },
  nextPage: {
    id: 'nextPage',
    label: 'canvas.nextPage',
    icon: ICON_DEFINITIONS.arrowDown,
    shortcuts: [keys.navigateToNextPage2],
    run: ({ viewer }) => void viewer.goNext(),
  },
  previousPage: {
    id: 'previousPage',
    label: 'canvas.previousPage',
    icon: ICON_DEFINITIONS.arrowUp,
    shortcuts: [keys.navigateToPrevPage2],
    run: ({ viewer }) => void viewer.goPrev(),
  },
} satisfies Record<string, KeyCommand<ViewedDocument>>

const VIEWER_COMMANDS: readonly KeyCommand<ViewedDocument>[] = [
  ...Object.values(HISTORY_COMMANDS),
  ...Object.values(ZOOM_COMMANDS),
  ...Object.values(PAGE_COMMANDS),
  // With further keys, which aren't always theirs
  {
    ...PAGE_COMMANDS.nextPage,
    shortcuts: [keys.navigateToNextPage, keys.navigateToNextPage3],
    hasKeys: hasNoSelection,
  },
  {
    ...PAGE_COMMANDS.previousPage,
    shortcuts: [keys.navigateToPrevPage, keys.navigateToPrevPage3],
    hasKeys: hasNoSelection,
  },
]

/** Who has gone on to another page sees what is undone there, instead of losing it unseen. */
function showStep(viewer: DocumentViewerInstance, { changes }: HistoryEntry): void {
  const places = changes.flatMap(({ before, after }) => after ?? before ?? [])
  const pageId = places[0]?.pageKey.pageId
  const index = viewer.getPages().indexOf(pageId ?? '')
  if (index < 0) return
  const annotations = places.flatMap(({ pageKey, annotation }) => (pageKey.pageId === pageId ? annotation : []))
  viewer.go({ index, annotations, preserveScale: true, unlessSeen: true })
}

/** The keys for zoom, undo and the way through the pages; copying, and forgetting, of selected text */
export function useViewerCommands(documentKey: DocumentKey, viewer: DocumentViewerInstance): void {
  useCommandKeys(VIEWER_COMMANDS, { documentKey, viewer })
  useEffect(() => historySteps.add((step) => showStep(viewer, step)), [viewer])

  useDocumentEvent('copy', (event) => {
    if (isClipboardForCanvas() && dispatch(copySelectedText())) event.preventDefault()
  })

  const toolName = useStoreSelector((state) => selectCurrentToolRecord(state)?.name)
  useDocumentEvent('click', ({ target }) => {
    const isInMenu = target instanceof Element && target.closest(CONTEXT_MENU_SELECTOR) !== null
    if (!isInMenu && toolName !== 'textSelect' && toolName !== 'pan') forgetSelectedText()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the tool counts.
  useEffect(forgetSelectedText, [toolName])
}

function forgetSelectedText(): void {
  if (getTextSelect(getState())) setTextSelect(null)
}
