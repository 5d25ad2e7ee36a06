import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { TextArea } from '@/ui/kit/input/input'

interface NoteDialogProps {
  readonly content: string
  readonly onContentChange: (content: string) => void
  readonly onConfirm: () => void
  readonly onClose: () => void
}

export function NoteDialog({ content, onContentChange, onConfirm, onClose }: NoteDialogProps) {
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
      {/* Whoever misses the dialog by a hair doesn't lose what is written in it. */}
      <Dialog.Content focusTrap={content === ''} className="w-[26rem] gap-3 p-4">
        <div className="flex items-center justify-between">
          <Dialog.Title>Note</Dialog.Title>
          <Dialog.Close className="-mr-2" />
        </div>
        <Dialog.Description className="sr-only">Write the text of the note.</Dialog.Description>
        <TextArea
          autoFocus
          aria-label="Text of the note"
          placeholder="Type text here..."
          rows={6}
          className="w-full resize-none"
          value={content}
          onValueChange={onContentChange}
        />
        <div className="flex justify-end gap-2">
          <Dialog.CloseButton text size="sm">
            Cancel
          </Dialog.CloseButton>
          <Button primary cta plain size="sm" onClick={onConfirm}>
            Add note
          </Button>
        </div>
      </Dialog.Content>
    </Dialog.Root>
  )
}
