import { type ComponentType, Suspense, useRef } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { getHistory } from '@/core/navigation/browser-history'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { closeHelp, type HelpDialog } from './help-dialog'

const DIALOGS: Readonly<Record<HelpDialog, ComponentType>> = {
  menu: lazyPart(async () => (await import('./menu/help-list')).HelpList),
  shortcuts: lazyPart(async () => (await import('./menu/shortcuts-sheet')).ShortcutsSheet),
  news: lazyPart(async () => (await import('./menu/release-notes')).ReleaseNotes),
  suggestion: lazyPart(async () => (await import('./feedback/feedback-dialog')).SuggestionDialog),
  issue: lazyPart(async () => (await import('./feedback/feedback-dialog')).IssueDialog),
  phoneFeedback: lazyPart(async () => (await import('./feedback/feedback-dialog')).PhoneFeedbackDialog),
  developer: lazyPart(async () => (await import('./developer-settings/developer-dialog')).DeveloperDialog),
}

export function HelpDialogs({ shown }: { readonly shown: HelpDialog | null }) {
  // The last one stays while it fades away.
  const last = useRef<HelpDialog>('menu')
  if (shown) last.current = shown
  const Shown = DIALOGS[last.current]
  return (
    <Dialog.Root open={shown !== null} onOpenChange={() => getHistory().mayLeave() && closeHelp()}>
      <Suspense>
        <Shown />
      </Suspense>
    </Dialog.Root>
  )
}
