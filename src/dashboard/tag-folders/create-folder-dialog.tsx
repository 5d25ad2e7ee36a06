import { getState } from '@/core/store/access'
import { type FolderPath, getTagFolder, restoreTagFolderAction } from '@/documents/store/tag-folders'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators } from '@/ui/kit/form/validators'

const MOST_CHARACTERS = 128

function checkName(name: string, parent: FolderPath): string | undefined {
  if (!name.trim()) return 'required'
  if (name.length > MOST_CHARACTERS) return `cannot be longer than ${MOST_CHARACTERS} characters`
  const siblings = getTagFolder(getState(), parent) ?? {}
  return Object.hasOwn(siblings, name) ? "There's already a folder with this name" : undefined
}

interface CreateFolderProps {
  readonly parent: FolderPath
}

function CreateTagFolderForm({ parent, onDone }: CreateFolderProps & { readonly onDone: () => void }) {
  const form = useAppForm({
    defaultValues: { tagFolderName: '' },
    onSubmit({ value }) {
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
        <div className="mt-5 flex justify-end gap-2">
          <Button cta size="sm" className="text-sm" onClick={onDone}>
            Cancel
          </Button>
          <form.Submit cta plain color="primary" shape="pill" size="sm" className="text-sm">
            Create
          </form.Submit>
        </div>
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
