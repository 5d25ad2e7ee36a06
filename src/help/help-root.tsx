import { useRef } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { useDocumentEvent } from '@/core/hooks/effects'
import { matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { getState, useStoreSelector } from '@/core/store/access'
import { selectUiValue } from '@/core/store/ui-state'
import { DialogBoundary } from '@/ui/failures/error-boundary'
import { closeHelp, openHelp } from './help-dialog'

const HelpDialogs = lazyPart(async () => (await import('./help-dialogs')).HelpDialogs)

/** What the help menu opens, over whatever screen is shown; the sheet also by its key, even while somebody writes. */
export function HelpRoot() {
  const shown = useStoreSelector(selectUiValue('helpDialog'))
  const wasShown = useRef(false)
  wasShown.current ||= shown !== null
  useDocumentEvent('keydown', (event) => {
    if (!matchesShortcut(event, keyboardShortcuts.openShortcutsModal)) return
    event.preventDefault()
    if (selectUiValue('helpDialog')(getState()) === 'shortcuts') closeHelp()
    else openHelp('shortcuts')
  })
  const forget = () => {
    wasShown.current = false
    closeHelp()
  }
  return <DialogBoundary onFail={forget}>{wasShown.current && <HelpDialogs shown={shown} />}</DialogBoundary>
}
