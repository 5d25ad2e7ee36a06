import { useEffect } from 'react'
import type { MarkupInfo } from '@/sync/markup-library/library-changes'
import { requireMarkups } from '@/sync/markup-library/library-sync'
import { type LibraryMarkup, MOST_IN_NAME, MOST_IN_TAG } from '@/sync/markup-library/saved-markups'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { MarkupPreview } from './markup-preview'
import { TagsField } from './tags-field'

const PREVIEW_SIZE = 150

const NAME_VALIDATORS = fieldValidators({ validate: (name: string) => validateRequired(name.trim()) })

const TAG_VALIDATORS = fieldValidators({
  validate: (tags: readonly string[]) => tags.map((tag) => validateMaxLength(MOST_IN_TAG)(tag)).find(Boolean),
})

interface MarkupFormProps extends Pick<LibraryMarkup, 'annotations'> {
  readonly title: string
  readonly isNew?: boolean
  readonly defaultValues: MarkupInfo
  /** Closes the form when that has worked. */
  readonly onSubmit: (info: MarkupInfo) => unknown
}

function InfoForm({
  isNew = false,
  defaultValues,
  onSubmit,
  onClose,
}: Omit<MarkupFormProps, 'annotations' | 'title'> & Pick<ShownDialogProps, 'onClose'>) {
  const form = useAppForm({
    defaultValues,
    onSubmit: ({ value: { name, tags } }) => onSubmit({ name: name.trim(), tags }),
  })
  return (
    <form.AppForm>
      <FormRoot className="flex flex-col gap-4 p-5" onSubmit={() => form.handleSubmit()}>
        <form.AppField name="name" validators={NAME_VALIDATORS}>
          {(field) => (
            <field.LabelInputField
              label="Name"
              size="sm"
              maxLength={MOST_IN_NAME}
              autoFocus={isNew ? true : 'select'}
            />
          )}
        </form.AppField>
        <form.AppField name="tags" validators={TAG_VALIDATORS}>
          {({ state, handleChange }) => (
            <TagsField value={state.value} onChange={handleChange} error={state.meta.errors[0]} />
          )}
        </form.AppField>
        <DialogButtons onCancel={onClose}>
          <form.Submit {...MAIN_BUTTON} allowNoChange={isNew}>
            Save
          </form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

/** Asks for the name and the tags of markups that are saved, or that were before. */
export function MarkupLibraryForm({ open, onClose, title, annotations, ...form }: MarkupFormProps & ShownDialogProps) {
  // The tags that are offered are those of the library, and the form changes them as they are by now.
  useEffect(() => requireMarkups({ forceUpdate: true }), [])
  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content aria-describedby={undefined} className="w-88">
        <header className="flex items-center justify-between py-2 pr-2 pl-5">
          <Dialog.Title className="text-base">{title}</Dialog.Title>
          <Dialog.Close />
        </header>
        <div className="flex justify-center border-shade-100 border-y bg-white py-3">
          <MarkupPreview annotations={annotations} size={PREVIEW_SIZE} />
        </div>
        <InfoForm {...form} onClose={onClose} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
