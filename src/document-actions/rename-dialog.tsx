import { useState } from 'react'
import { renameDocumentAction } from '@/documents/operations/document-edits'
import type { DocumentRecord } from '@/documents/store/document-records'
import { findDocument } from '@/documents/store/documents-slice'
import { joinWritten } from '@/sync/lost-words'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { useCloseWhenGone } from './close-when-gone'
import { Thumbnail } from './thumbnails/thumbnail'

interface RenameFormProps {
  readonly document: DocumentRecord
  readonly longestTitle?: number | undefined
  readonly onDone: () => void
}

function RenameForm({ document, longestTitle = Infinity, onDone }: RenameFormProps) {
  const [before] = useState(document.title ?? '')
  // Somebody else may change it meanwhile. What is split is shown under its file's name, and has another one itself.
  const titleOf = () => findDocument(document.id)?.title ?? ''
  const [known] = useState(titleOf)
  const form = useAppForm({
    defaultValues: { title: before },
    async onSubmit({ value }) {
      const typed = value.title.trim()
      if (typed === before) return onDone()
      try {
        await renameDocumentAction(document.id, joinWritten(known, typed, titleOf()), true)
        messageSuccess('Document renamed')
        onDone()
      } catch (failure) {
        // What was typed stays for another try.
        messageCritical('renaming document', failure)
      }
    },
  })
  return (
    <form.AppForm>
      <FormRoot onSubmit={() => form.handleSubmit()}>
        <div className="my-4 flex h-30 items-center justify-center">
          <Thumbnail document={document} size={120} />
        </div>
        <form.AppField
          name="title"
          validators={fieldValidators({ validate: [validateRequired, validateMaxLength(longestTitle)] })}
        >
          {(field) => <field.LabelInputField label="Title" size="sm" autoFocus="select" />}
        </form.AppField>
        <DialogButtons onCancel={onDone} className="mt-5">
          <form.Submit {...MAIN_BUTTON}>Update</form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

interface RenameDialogProps extends ShownDialogProps, Omit<RenameFormProps, 'onDone'> {}

export function RenameDialog({ open, onClose, ...form }: RenameDialogProps) {
  useCloseWhenGone(form.document.id, onClose)
  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content className="w-[28rem] p-5">
        <Dialog.Title className="text-lg">Rename file</Dialog.Title>
        <Dialog.Description className="text-fore-200 text-sm">Enter a new name for the file</Dialog.Description>
        <Dialog.Close className="absolute top-3 right-3" />
        <RenameForm {...form} onDone={onClose} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
