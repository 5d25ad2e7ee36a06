import { type ComponentType, Suspense } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useDocumentEvent } from '@/core/hooks/effects'
import { matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { getState, useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { closeHelp, type HelpDialog, openHelp } from './help-dialog'

const DIALOGS: Readonly<Record<HelpDialog, ComponentType>> = {
  menu: lazyPart(async () => (await import('./menu/help-list')).HelpList),
  shortcuts: lazyPart(async () => (await import('./menu/shortcuts-sheet')).ShortcutsSheet),
  news: lazyPart(async () => (await import('./menu/release-notes')).ReleaseNotes),
  suggestion: lazyPart(async () => (await import('./feedback/feedback-dialog')).SuggestionDialog),
  issue: lazyPart(async () => (await import('./feedback/feedback-dialog')).IssueDialog),
  developer: lazyPart(async () => (await import('./developer-settings/developer-dialog')).DeveloperDialog),
}

/** What the help menu opens, over whatever screen is shown; the sheet also by its key, even while somebody writes. */
export function HelpRoot() {
  const shown = useStoreSelector(selectUiValue('helpDialog'))
  useDocumentEvent('keydown', (event) => {
    if (!matchesShortcut(event, keyboardShortcuts.openShortcutsModal)) return
    event.preventDefault()
    if (selectUiValue('helpDialog')(getState()) === 'shortcuts') closeHelp()
    else openHelp('shortcuts')
  })
  const Shown = shown && DIALOGS[shown]
  return (
    <Dialog.Root open={shown !== null} onOpenChange={closeHelp}>
      <Suspense>{Shown && <Shown />}</Suspense>
    </Dialog.Root>
  )
}
