import { useState } from 'react'
import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { ClassicDialog } from '@/ui/older-kits/dialog/classic-dialog'
import { ClassicModal } from '@/ui/older-kits/dialog/classic-modal'
import { type DialogState, useDialogState } from '@/ui/older-kits/dialog/dialog-state'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'modal',
  title: 'Modal (deprecated)',
  words: 'ClassicModal ClassicDialog ClassicConfirmDialog ConfirmButton',
  deprecated: true,
}

const CLOSING_STEP_MS = 300
const wait = () => new Promise<void>((resolve) => setTimeout(resolve, 1500))
const randomOffset = () => ({ x: Math.floor(Math.random() * 400) - 200, y: Math.floor(Math.random() * 400) - 200 })

/** Small enough for the levels behind it to be seen */
const WINDOW = { width: 'min(420px, 90vw)', height: 'auto', borderRadius: 8 }

interface RecursiveModalProps {
  dialogs: readonly DialogState[]
  level: number
}

/** A question that leads to the next one; the last answer closes them all, one after the other. */
function RecursiveModal({ dialogs, level }: RecursiveModalProps) {
  const [dialog, next] = dialogs.slice(level)
  // Where it opens is drawn anew each time.
  const [margin, setMargin] = useState(randomOffset)
  if (!dialog) return null
  const closeAll = () => {
    for (const [index, open] of dialogs.toReversed().entries()) setTimeout(open.close, index * CLOSING_STEP_MS)
  }
  return (
    <ClassicModal
      dialog={dialog}
      header="Are you sure?"
      margin={margin}
      containerStyle={WINDOW}
      onClose={() => setMargin(randomOffset())}
      bodyStyle="p-6 text-center"
      footer={
        <>
          <ClassicDialog.Toggle dialog={dialog} component={ClassicButton} text="Cancel" style="mr-5" />
          <ClassicButton md plain primary text="Confirm" onPress={next ? next.toggle : closeAll} />
        </>
      }
    >
      {next ? 'Please, confirm.' : 'Ok.'}
      {next && <RecursiveModal dialogs={dialogs} level={level + 1} />}
    </ClassicModal>
  )
}

export default function DeprecatedModals({ id }: SectionProps) {
  const dialogs = [
    useDialogState('dialog1'),
    useDialogState('dialog2'),
    useDialogState('dialog3'),
    useDialogState('dialog4'),
    useDialogState('dialog5'),
    useDialogState('dialog6'),
    useDialogState('dialog7'),
  ] as const
  return (
    <Section title="Modals" id={id}>
      <Row label="Modal">
        <ClassicDialog.Toggle dialog={dialogs[0]} component={ClassicButton} md plain primary text="Open Modal" />
        <RecursiveModal dialogs={dialogs} level={0} />
      </Row>
      <Row label="Question">
        <ClassicButton.Confirm md outline secondary text="Delete…" onConfirm={wait} />
      </Row>
    </Section>
  )
}
