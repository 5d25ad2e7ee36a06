import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { MainButton } from '../main-button'

interface TemplateMadeProps {
  readonly onStart: () => void
  readonly onClose: () => void
}

/** Says that there is a new template, and takes it at once if the user likes. */
export const TemplateMade = ({ onStart, onClose }: TemplateMadeProps) => (
  <Dialog.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
    <Dialog.Content className="flex w-[480px] max-w-[calc(100vw-2rem)] flex-col items-center gap-2 p-8 text-center">
      <Dialog.Close className="absolute top-3 right-3" />
      <span className="grid size-[42px] place-items-center rounded-full bg-lime-600 text-white">
        <QlIcon icon={ICON_DEFINITIONS.check} width={18} />
      </span>
      <Dialog.Title className="mt-2 text-lg">Your template has been added</Dialog.Title>
      <Dialog.Description className="text-fore-200 text-sm">You can now start using your template.</Dialog.Description>
      <MainButton className="mt-4" onClick={onStart}>
        Start a document
      </MainButton>
    </Dialog.Content>
  </Dialog.Root>
)
