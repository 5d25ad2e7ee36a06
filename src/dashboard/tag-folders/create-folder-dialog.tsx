/*
 * Asks for the name of a new tag folder and creates it under the given parent. The typed name is
 * checked against the folders in the store, submitting adds it to the parent's path, and the same
 * callback that cancels the form then closes the dialog.
 */
import { getState } from '@/core/store/access'
import { type FolderPath, getTagFolder, restoreTagFolderAction } from '@/documents/store/tag-folders'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators } from '@/ui/kit/form/validators'

const MOST_CHARACTERS = 128

/**
 * Returns the message to show, or undefined when the name will do. The blank check comes first, so
 * spaces alone count as missing.
 */
function checkName(name: string, parent: FolderPath): string | undefined {
  if (!name.trim()) return 'required'
  // Measured with the spaces at its ends: 128 passes, 129 doesn't.
  if (name.length > MOST_CHARACTERS) return `cannot be longer than ${MOST_CHARACTERS} characters`
  // Read from the store at each check, so folders made while the dialog is open count too. A
  // parent without a folder has no siblings.
  const siblings = getTagFolder(getState(), parent) ?? {}
  // Looks at own keys, so a name such as "constructor" isn't found on the prototype. The
  // comparison is exact: "Plan" and "plan" can stand side by side.
  return Object.hasOwn(siblings, name) ? "There's already a folder with this name" : undefined
}

interface CreateFolderProps {
  readonly parent: FolderPath
}

function CreateTagFolderForm({ parent, onDone }: CreateFolderProps & { readonly onDone: () => void }) {
  const form = useAppForm({
    defaultValues: { tagFolderName: '' },
    onSubmit({ value }) {
      // The path must end in the new name; at home the parent is empty and the name is the whole
      // path.
      restoreTagFolderAction([...parent, value.tagFolderName])
      onDone()
    },
  })
  return (
    <form.AppForm>
      <FormRoot onSubmit={() => form.handleSubmit()} className="mt-4">
        <form.AppField
          name="tagFolderName"
          validators={fieldValidators({ validate: (value) => checkName(String(value), parent) })}
        >
          {(field) => <field.LabelInputField label="Folder name" size="sm" autoFocus="select" />}
        </form.AppField>
        <DialogButtons onCancel={onDone} className="mt-5">
          <form.Submit {...MAIN_BUTTON}>Create</form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

export const CreateFolderDialog = ({ parent, open, onClose }: CreateFolderProps & ShownDialogProps) => (
  <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
    <Dialog.Content className="w-[24rem] p-5" aria-describedby={undefined}>
      <Dialog.Title className="text-lg">Creating folder{parent.length > 0 && <> in {parent.at(-1)}</>}</Dialog.Title>
      <Dialog.Close className="absolute top-3 right-3" />
      <CreateTagFolderForm parent={parent} onDone={onClose} />
    </Dialog.Content>
  </Dialog.Root>
)
