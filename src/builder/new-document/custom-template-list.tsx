import { useState } from 'react'
import {
  type CustomTemplate,
  deleteCustomTemplate,
  getCustomTemplates,
  MAX_CUSTOM_TEMPLATES,
  renameCustomTemplate,
} from '@/account/custom-templates'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { deleteStoredDocument } from '@/documents/storage/browser-storage'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { expireImage } from '@/ui/kit/cached-image/image-cache'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { LabelError } from '@/ui/kit/form/fields'
import { firstMessage, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { Input } from '@/ui/kit/input/input'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { messageCritical, messageSuccess } from '@/ui/toasts/toasts-slice'
import { WIDE_INPUT } from '../pdf-tools/form-fields/fields'
import { PagePreview, templateImageKey } from './page-preview'
import { PageItem, PageItems, PickerHeading } from './template-pickers/picker-layout'

export const validateTemplateName = (name: string): string | undefined =>
  firstMessage([validateRequired, validateMaxLength(150)], name)

const byName = new Intl.Collator(undefined, { sensitivity: 'base' })

interface RenameDialogProps {
  readonly template: CustomTemplate
  readonly onClose: () => void
}

function RenameDialog({ template, onClose }: RenameDialogProps) {
  const [name, setName] = useState(template.name)
  const error = validateTemplateName(name)
  async function rename(): Promise<void> {
    try {
      await renameCustomTemplate(template, name.trim())
      messageSuccess('Template renamed')
    } catch (failure) {
      messageCritical('renaming template', failure)
    }
    onClose()
  }
  const canRename = !error && name !== template.name
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content aria-describedby={undefined} className="w-96 p-5">
        <form
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            event.stopPropagation()
            if (canRename) void rename()
          }}
        >
          <Dialog.Title className="text-lg">Rename template</Dialog.Title>
          <Input
            autoFocus
            aria-label="Template title"
            {...WIDE_INPUT}
            error={error}
            value={name}
            onValueChange={(text) => setName(String(text))}
          />
          {error && <LabelError>{error}</LabelError>}
          <DialogButtons onCancel={onClose}>
            <Button {...MAIN_BUTTON} disabled={!canRename} onClick={rename}>
              Update
            </Button>
          </DialogButtons>
        </form>
      </Dialog.Content>
    </Dialog.Root>
  )
}

const DELETION = {
  title: 'Delete templates?',
  description:
    'Once deleted, your template will no longer be accessible. You will need to re-add the template to use it again',
  confirmText: 'Delete',
}

async function remove(template: CustomTemplate): Promise<void> {
  if (!(await askUser(DELETION))) return
  try {
    await deleteCustomTemplate(template)
    messageSuccess('Template deleted')
    await Promise.allSettled([deleteStoredDocument(template.id), expireImage(templateImageKey(template.id))])
  } catch (failure) {
    messageCritical('deleting template', failure)
  }
}

interface TemplateItemProps {
  readonly template: CustomTemplate
  readonly isChosen: boolean
  readonly onPick: (template: CustomTemplate) => void
  readonly onRename: () => void
}

function TemplateItem({ template, isChosen, onPick, onRename }: TemplateItemProps) {
  const entry = 'min-h-8 pointer-coarse:min-h-11'
  return (
    <div className="relative">
      <PageItem
        label={template.name}
        isChosen={isChosen}
        preview={<PagePreview width={72} template={template} isChosen={isChosen} />}
        onClick={() => onPick(template)}
      />
      <DropdownMenu.Root>
        <DropdownMenu.Button
          size={null}
          aria-label={`Actions for ${template.name}`}
          className="absolute top-2 right-4 size-6 justify-center rounded-full bg-back-100 shadow-sm pointer-coarse:size-8"
        >
          <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={14} />
        </DropdownMenu.Button>
        <DropdownMenu.Content>
          <DropdownMenu.IconItem
            icon={ICON_DEFINITIONS.newDocument}
            className={entry}
            onSelect={() => onPick(template)}
          >
            Start a doc
          </DropdownMenu.IconItem>
          <DropdownMenu.IconItem icon={ICON_DEFINITIONS.edit} className={entry} onSelect={onRename}>
            Rename
          </DropdownMenu.IconItem>
          {!isChosen && (
            <DropdownMenu.IconItem
              icon={ICON_DEFINITIONS.trash}
              className={entry}
              onSelect={() => void remove(template)}
            >
              Remove
            </DropdownMenu.IconItem>
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </div>
  )
}

interface CustomTemplateSectionProps {
  /** Among other kinds of templates, whose heading stands above */
  readonly isOverview?: boolean
  readonly chosen: string | null
  readonly onPick: (template: CustomTemplate) => void
  readonly onAdd: () => void
}

/** The user's own templates by name */
export function CustomTemplateSection({ isOverview = false, chosen, onPick, onAdd }: CustomTemplateSectionProps) {
  const byId = useStoreSelector(getCustomTemplates)
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const [renamed, setRenamed] = useState<CustomTemplate>()
  const templates = Object.values(byId).sort((a, b) => byName.compare(a.name, b.name))
  const isFull = templates.length >= MAX_CUSTOM_TEMPLATES
  const whyNot = isGuest
    ? translate('templates.needAccount')
    : isFull
      ? `There is room for ${MAX_CUSTOM_TEMPLATES} templates.`
      : undefined
  const add = (
    <IconButton
      isNamed
      label={translate('templates.grid.custom.callout.button')}
      icon={ICON_DEFINITIONS.add}
      whyNot={whyNot}
      className="border-fore-400"
      onClick={onAdd}
    />
  )
  return (
    <>
      {!isOverview && (
        <PickerHeading
          title={translate('templates.grid.custom.title')}
          description={translate('templates.grid.custom.description')}
        >
          {templates.length > 0 && (
            <div className="flex flex-col items-end gap-1">
              {add}
              <span className={isFull ? 'text-xs text-negative' : 'text-xs text-fore-200'}>
                {templates.length} / {MAX_CUSTOM_TEMPLATES}
              </span>
            </div>
          )}
        </PickerHeading>
      )}
      {templates.length === 0 ? (
        <div className="flex flex-col items-start gap-3 rounded-md bg-back-200 p-5">
          <p className="text-sm font-semibold">{translate('templates.grid.custom.callout.title')}</p>
          <p className="text-sm text-fore-200">{translate('templates.grid.custom.callout.description')}</p>
          {add}
        </div>
      ) : (
        <PageItems>
          {templates.map((template) => (
            <TemplateItem
              key={template.id}
              template={template}
              isChosen={template.id === chosen}
              onPick={onPick}
              onRename={() => setRenamed(template)}
            />
          ))}
        </PageItems>
      )}
      {isOverview && templates.length > 0 && !isFull && <div className="mt-4">{add}</div>}
      {renamed && <RenameDialog template={renamed} onClose={() => setRenamed(undefined)} />}
    </>
  )
}
