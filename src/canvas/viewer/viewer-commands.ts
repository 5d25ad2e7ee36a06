import { useEffect } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { type KeyboardShortcut, matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { hasEventMark, markEvent } from '@/core/messaging/event-marks'
import { isApplePlatform } from '@/core/platform/platform'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { getBookSelection, isSelectionEmpty } from '@/documents/annotations/selection'
import { copySelectedText, getTextSelect, setTextSelect } from '@/documents/store/viewer-state'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import { isDialogFocused } from '../viewport/canvas-focus'
import { CONTEXT_MENU_SELECTOR } from '../viewport/pointer-surface/gestures'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'

const ZOOM_SHORTCUT_FACTOR = 1.5

interface Command {
  readonly shortcuts: readonly KeyboardShortcut[]
  /** Wherever the keyboard has it */
  readonly character?: string
  /** The browser must do nothing of its own. */
  readonly isOurs?: boolean
  /** The same keys move the view, or what is selected. */
  readonly isShared?: boolean
  readonly run: () => void
}

const hasSelection = (documentKey: DocumentKey): boolean =>
  !isSelectionEmpty(getBookSelection(getState(), documentKey)) || getTextSelect(getState()) !== null

function commandsOf(documentKey: DocumentKey, viewer: DocumentViewerInstance): readonly Command[] {
  const keys = keyboardShortcuts
  const zoom = (factor: number) => () => void viewer.viewport?.animateZoomBy(factor)
  const report = (failure: unknown) => console.error('Undoing or redoing failed', failure)
  const goNext = () => void viewer.goNext()
  const goPrev = () => void viewer.goPrev()
  return [
    { shortcuts: [keys.zoomIn, keys.zoomIn2], character: '+', run: zoom(ZOOM_SHORTCUT_FACTOR) },
    { shortcuts: [keys.zoomOut, keys.zoomOut2], character: '-', run: zoom(1 / ZOOM_SHORTCUT_FACTOR) },
    { shortcuts: [keys.undo], isOurs: true, run: () => void canvasHistoryBookUndo(documentKey).catch(report) },
    {
      shortcuts: isApplePlatform() ? [keys.redo] : [keys.redo, keys.extraWindowsRedo],
      isOurs: true,
      run: () => void canvasHistoryBookRedo(documentKey).catch(report),
    },
    {
      shortcuts: [keys.navigateToFirstPage, keys.navigateToFirstPage2],
      isOurs: true,
      run: () => viewer.go({ index: 0, fitTo: 'row' }),
    },
    {
      shortcuts: [keys.navigateToLastPage, keys.navigateToLastPage2],
      isOurs: true,
      run: () => viewer.go({ index: viewer.getPages().length - 1, fitTo: 'row' }),
    },
    { shortcuts: [keys.navigateToNextPage, keys.navigateToNextPage3], isShared: true, run: goNext },
    { shortcuts: [keys.navigateToPrevPage, keys.navigateToPrevPage3], isShared: true, run: goPrev },
    { shortcuts: [keys.navigateToNextPage2], run: goNext },
    { shortcuts: [keys.navigateToPrevPage2], run: goPrev },
  ]
}

/** The keys for zoom, undo and the way through the pages; copying, and forgetting, of selected text */
export function useViewerCommands(documentKey: DocumentKey, viewer: DocumentViewerInstance): void {
  useDocumentEvent('keydown', (event) => {
    if (isTextEntryTarget(event) || isDialogFocused() || hasEventMark(event, 'preventViewportScroll')) return
    // With Ctrl, they zoom the browser.
    const typed = event.ctrlKey || event.metaKey || event.altKey ? undefined : event.key
    const matches = ({ shortcuts, character }: Command) =>
      (character !== undefined && character === typed) || shortcuts.some((shortcut) => matchesShortcut(event, shortcut))
    const command = commandsOf(documentKey, viewer).find(matches)
    if (!command || (command.isShared && hasSelection(documentKey))) return
    if (command.isOurs) event.preventDefault()
    if (command.isOurs || command.isShared) markEvent(event, 'preventViewportScroll')
    command.run()
  })

  useDocumentEvent('copy', (event) => {
    if (!isTextEntryTarget(event) && dispatch(copySelectedText())) event.preventDefault()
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
