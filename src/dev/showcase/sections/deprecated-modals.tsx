import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { ClassicDialog } from '@/ui/older-kits/dialog/classic-dialog'
import { ClassicModal } from '@/ui/older-kits/dialog/classic-modal'
import { useDialogState } from '@/ui/older-kits/dialog/dialog-state'
import { Heading, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'modal',
  title: 'Modal (deprecated)',
  words: 'ClassicModal ClassicDialog ClassicConfirmDialog ClassicButton ConfirmButton',
  deprecated: true,
}

const PLACEMENTS = ['top', 'right', 'bottom', 'left', 'leftBottomLeftTop', 'rightBottomRightTop'] as const
const COLORS = ['brand', 'success', 'danger', 'primary', 'secondary'] as const
const wait = () => new Promise<void>((resolve) => setTimeout(resolve, 1500))

function Bubble({ placement }: { placement: string }) {
  const dialog = useDialogState()
  return (
    <>
      <ClassicDialog.Toggle dialog={dialog} isAnchor component={ClassicButton} sm outline text={placement} />
      <ClassicDialog
        dialog={dialog}
        placement={placement}
        withArrow
        style="bg-drop-1 shadow-sm rounded-lg p-5 border border-shade-1 text-shade-7"
      >
        Beside its button
      </ClassicDialog>
    </>
  )
}

function Modal() {
  const dialog = useDialogState()
  return (
    <>
      <ClassicDialog.Toggle dialog={dialog} component={ClassicButton} md plain primary text="Open a modal" />
      <ClassicModal
        dialog={dialog}
        header="Profile"
        footer={<ClassicButton sm plain primary text="Done" onPress={() => dialog.close()} />}
      >
        What the modal is about
      </ClassicModal>
    </>
  )
}

export default function DeprecatedModals({ id }: SectionProps) {
  return (
    <Section title="Modals" id={id}>
      <Row label="Modal">
        <Modal />
        <ClassicButton.Confirm md outline secondary text="Delete…" onConfirm={wait} />
      </Row>
      <Row label="Dialogs">
        {PLACEMENTS.map((placement) => (
          <Bubble key={placement} placement={placement} />
        ))}
      </Row>
      <Heading title="Their buttons" />
      {(['plain', 'outline', 'text'] as const).map((look) => (
        <Row key={look} label={look}>
          {COLORS.map((color) => (
            <ClassicButton
              key={color}
              color={color}
              md
              plain={look === 'plain'}
              outline={look === 'outline'}
              text={color}
            />
          ))}
          <ClassicButton md plain={look === 'plain'} outline={look === 'outline'} disabled text="disabled" />
          <ClassicButton md plain={look === 'plain'} outline={look === 'outline'} isLoading text="loading" />
        </Row>
      ))}
      <Row label="With icons">
        <ClassicButton.Icon md plain primary iconLeft="plus" text="Add" />
        <ClassicButton.Icon md icon="search" aria-label="Search" />
      </Row>
    </Section>
  )
}
