import { useEffect, useState } from 'react'
import {
  type CustomTemplate,
  forgetTemplateUpload,
  getCustomTemplates,
  MAX_CUSTOM_TEMPLATES,
  refreshCustomTemplates,
} from '@/account/custom-templates'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { getState, useStoreSelector } from '@/core/store/access'
import { useOwnFileDrop } from '@/ui/app-dialogs'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { BlankDocument } from './blank-document/blank-document'
import type { NewPages, NewPagesPlace } from './blank-document/blank-fields'
import type { OpenNewOptions } from './create-document'
import { CustomTemplateCreation } from './custom-template-creation'
import { type DocumentDraft, describePageSize, startDraft } from './document-draft'
import { TemplateMade } from './template-made'
import { ColorTemplates } from './template-pickers/color-templates'
import { GridTemplates } from './template-pickers/grid-templates'
import type { TemplateSource } from './template-source'

export type NewDocumentView = 'blank' | 'colorTemplates' | 'gridTemplates' | 'customTemplates'

export interface NewDocumentDialogOptions extends OpenNewOptions {
  /** What is shown first; by default, the form */
  readonly view?: NewDocumentView
  /** One of the user's own, for the form to begin with */
  readonly template?: CustomTemplate | undefined
  /** Adds pages to a document instead of making one. */
  readonly newPages?: NewPages
  /** What a template is to be made of */
  readonly templateSource?: TemplateSource
}

const fieldsOf = ({ id, name, pageSize }: CustomTemplate) => ({
  color: 'white',
  grid: 'blank',
  ...describePageSize(pageSize),
  customTemplate: id,
  title: name,
})

/** Where new documents begin: size, paper, lines, and templates of one's own */
export function NewDocumentDialog({ open, onClose, ...options }: ShownDialogProps & NewDocumentDialogOptions) {
  const { newPages, templateSource, withoutAutoUpload } = options
  const [view, setView] = useState<NewDocumentView>(options.view ?? 'blank')
  const [draft, setDraft] = useState<DocumentDraft>(() => ({
    ...startDraft(getState()),
    ...(options.template && fieldsOf(options.template)),
  }))
  const [place, setPlace] = useState<NewPagesPlace>(newPages?.place ?? { placement: 'before', pageId: '' })
  const [templateSection, setTemplateSection] = useState('overview')
  const change = (fields: Partial<DocumentDraft>) => setDraft((current) => ({ ...current, ...fields }))
  const toForm = () => setView('blank')
  // A file that is dropped beside it would open unseen below it.
  useOwnFileDrop(open)

  const templates = useStoreSelector(getCustomTemplates)
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  useEffect(() => {
    if (!isGuest) refreshCustomTemplates().catch((failure) => console.warn('Templates may be out of date', failure))
  }, [isGuest])
  const [made, setMade] = useState<CustomTemplate>()
  function showOwnTemplates() {
    setTemplateSection('custom')
    setView('gridTemplates')
  }
  function pickTemplate(picked: CustomTemplate) {
    const { title, ...fields } = fieldsOf(picked)
    change(newPages ? fields : { title, ...fields })
    toForm()
  }
  const template = draft.customTemplate ? templates[draft.customTemplate] : undefined

  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content
        aria-describedby={undefined}
        className="max-md:h-full max-md:max-h-none max-md:w-full max-md:max-w-none max-md:rounded-none md:h-[min(85dvh,640px)] md:w-[900px]"
      >
        <Dialog.Title className="sr-only">Create Document</Dialog.Title>
        <Dialog.Close className="absolute top-3 right-3 z-10" />
        {view === 'blank' && (
          <BlankDocument
            draft={draft}
            template={template}
            newPages={newPages}
            place={place}
            options={{ withoutAutoUpload }}
            onChange={change}
            onPlace={setPlace}
            onView={setView}
            onDone={onClose}
          />
        )}
        {view === 'colorTemplates' && (
          <ColorTemplates
            chosen={draft.color}
            onBack={toForm}
            onPick={(color) => {
              change({ color, customTemplate: null })
              toForm()
            }}
          />
        )}
        {view === 'gridTemplates' && (
          <GridTemplates
            section={templateSection}
            onSection={setTemplateSection}
            chosen={draft}
            onBack={toForm}
            onAdd={() => setView('customTemplates')}
            onPickGrid={(grid) => {
              change({ grid, customTemplate: null })
              toForm()
            }}
            onPickTemplate={pickTemplate}
          />
        )}
        {view === 'customTemplates' && (
          <CustomTemplateCreation
            source={templateSource}
            onBack={() => setView('gridTemplates')}
            onCreated={(created) => {
              showOwnTemplates()
              setMade(created)
            }}
            onFull={() => {
              showOwnTemplates()
              messageInfo(`There is room for ${MAX_CUSTOM_TEMPLATES} templates. Remove one to make another.`)
            }}
          />
        )}
        {made && (
          <TemplateMade
            onClose={() => setMade(undefined)}
            onStart={() => {
              setMade(undefined)
              forgetTemplateUpload(made)
              pickTemplate(made)
            }}
          />
        )}
      </Dialog.Content>
    </Dialog.Root>
  )
}
