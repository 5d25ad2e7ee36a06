import { useStore } from '@tanstack/react-form'
import { useState } from 'react'
import type { PageKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import { buildHyperlinkUri, parseWebAddress } from '@/documents/store/page-links'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot, LabelTitle } from '@/ui/kit/form/fields'
import { fieldValidators, validateRequired } from '@/ui/kit/form/validators'
import { messageText } from '@/ui/messages/lookup'
import { type LinkType, LinkTypeChoice } from './link-type-choice'
import { PageNumberInput, usePageOfNumber, validatePageNumber } from './page-number-input'

const validateAddress = (text: string) => (parseWebAddress(text) ? undefined : 'Invalid URL')

interface HyperlinkFormProps {
  readonly pageKey: PageKey
  readonly pageCount: number
  /** From 1: the page in view */
  readonly currentPage: number
  readonly onClose: () => void
  readonly onSubmit: (uri: string) => void
  readonly onSelectArea: (pageNumber: number) => void
}

function HyperlinkForm({ pageKey, pageCount, currentPage, onClose, onSubmit, onSelectArea }: HyperlinkFormProps) {
  const [type, setType] = useState<LinkType>('website')
  const form = useAppForm({
    defaultValues: { location: '', pageNumber: String(currentPage) },
    onSubmit({ value }) {
      const pageNumber = clamp(Number(value.pageNumber), 1, pageCount)
      if (type === 'area') return onSelectArea(pageNumber)
      const uri = buildHyperlinkUri({ type, url: value.location.trim(), pageNumber, pageId, documentKey: pageKey })
      if (uri) onSubmit(uri)
    },
  })
  const pageId = usePageOfNumber(
    pageKey.documentId,
    useStore(form.store, ({ values }) => values.pageNumber),
  )
  return (
    <form.AppForm>
      <FormRoot className="flex flex-col gap-4 p-5" onSubmit={() => form.handleSubmit()}>
        <Dialog.Title className="text-lg">{messageText('canvas.hyperlink.add.form.title')}</Dialog.Title>
        <div className="flex flex-col gap-1.5">
          <LabelTitle>{messageText('canvas.hyperlink.form.label.linkTo')}</LabelTitle>
          <LinkTypeChoice size="sm" value={type} onChange={setType} />
        </div>
        {type === 'website' ? (
          <form.AppField
            name="location"
            validators={fieldValidators({ validate: [validateRequired, validateAddress] })}
          >
            {(field) => (
              <field.LabelInputField
                autoFocus
                label={messageText('canvas.hyperlink.form.label.web')}
                placeholder={window.location.origin}
              />
            )}
          </form.AppField>
        ) : (
          <form.AppField name="pageNumber" validators={fieldValidators({ validate: validatePageNumber(pageCount) })}>
            {() => (
              <PageNumberInput
                autoFocus={type === 'page'}
                label={messageText('canvas.hyperlink.form.label.pageNumber')}
                currentPage={currentPage}
              />
            )}
          </form.AppField>
        )}
        <DialogButtons onCancel={onClose}>
          <form.Submit {...MAIN_BUTTON} allowNoChange={type !== 'website'}>
            {messageText(
              type === 'area' ? 'canvas.hyperlink.form.button.chooseArea' : 'canvas.hyperlink.form.button.create',
            )}
          </form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

/** Asks where a link is to lead. */
export function HyperlinkDialog(props: HyperlinkFormProps) {
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && props.onClose()}>
      <Dialog.Content size="sm" aria-describedby={undefined}>
        <HyperlinkForm {...props} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
