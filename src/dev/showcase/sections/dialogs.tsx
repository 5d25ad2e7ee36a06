import { Button } from '@/ui/kit/button/button'
import { ConfirmDialog } from '@/ui/kit/dialog/confirm-dialog'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { SampleProseExtract } from '../sample-prose'
import { Section, type SectionProps, type ShowcaseMode } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'dialog',
  title: 'Dialog',
  words: 'modal ConfirmDialog SplitContent',
}

const SIZES = ['sm', 'md', 'lg', 'xl', 'unset'] as const

function NormalDialog({ size, mode }: { size: (typeof SIZES)[number]; mode: ShowcaseMode }) {
  return (
    <Dialog.Root>
      <Dialog.Trigger asChild>
        <Button outline ghost size="sm">{`Open a normal dialog? (size ${size})`}</Button>
      </Dialog.Trigger>
      <Dialog.Content size={size} mode={mode} aria-describedby={undefined} className="p-5">
        <Dialog.Title className="sr-only">The surveyor</Dialog.Title>
        <SampleProseExtract />
      </Dialog.Content>
    </Dialog.Root>
  )
}

interface SplitDialogProps {
  label: string
  mode: ShowcaseMode
  collapses?: boolean
  contrastBackground?: boolean
}

function SplitDialog({ label, mode, collapses, contrastBackground = false }: SplitDialogProps) {
  const column = collapses ? ({ color: 'contrast', collapse: 'collapseLeft' } as const) : {}
  return (
    <Dialog.Root>
      <Dialog.Trigger asChild>
        <Button outline ghost size="sm" className="max-w-full whitespace-normal">
          {label}
        </Button>
      </Dialog.Trigger>
      <Dialog.SplitContent size="md" mode={mode} contrastBackground={contrastBackground} aria-describedby={undefined}>
        <Dialog.Title className="sr-only">The surveyor</Dialog.Title>
        <Dialog.ContentLeft {...column} className="p-5">
          The surveyor
        </Dialog.ContentLeft>
        <Dialog.ContentRight {...column} className="overflow-y-auto p-5">
          <SampleProseExtract />
        </Dialog.ContentRight>
      </Dialog.SplitContent>
    </Dialog.Root>
  )
}

export default function Dialogs({ id, mode }: SectionProps) {
  return (
    <Section title="Dialogs" id={id} contentStyle="flex flex-wrap gap-3">
      {SIZES.map((size) => (
        <NormalDialog key={size} size={size} mode={mode} />
      ))}
      <SplitDialog mode={mode} label="Open a split dialog?" />
      <SplitDialog mode={mode} label="Open a split dialog that collapses on mobile screens" collapses />
      <SplitDialog
        mode={mode}
        label="Open a split dialog that collapses on mobile screens - with contrast!"
        collapses
        contrastBackground
      />
      <ConfirmDialog.Root>
        <ConfirmDialog.Trigger asChild>
          <Button outline ghost size="sm">
            Open a question?
          </Button>
        </ConfirmDialog.Trigger>
        <ConfirmDialog.Content mode={mode} className="w-96 gap-4">
          <div className="flex items-center justify-between">
            <ConfirmDialog.Title>Delete layer?</ConfirmDialog.Title>
            <ConfirmDialog.Close />
          </div>
          <ConfirmDialog.Description className="text-fore-200 text-sm">
            Its 14 markups go with it.
          </ConfirmDialog.Description>
          <div className="flex justify-end gap-2">
            <ConfirmDialog.DefaultCancelButton size="sm">Cancel</ConfirmDialog.DefaultCancelButton>
            <ConfirmDialog.ActionButton size="sm" color="danger">
              Delete
            </ConfirmDialog.ActionButton>
          </div>
        </ConfirmDialog.Content>
      </ConfirmDialog.Root>
    </Section>
  )
}
