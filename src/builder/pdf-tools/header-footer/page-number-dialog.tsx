import { useState } from 'react'
import { buildPageNumberTemplate, type PageNumberChoice, renderPageTemplate } from '@/core/text/templates'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { PageNumberFields, validatePageNumber } from '../page-numbering/page-number-fields'

interface PageNumberDialogProps {
  readonly initial: PageNumberChoice
  readonly onInsert: (choice: PageNumberChoice) => void
  readonly onClose: () => void
}

const SAMPLE = { page: 1, total: 12 }

/** How the number of the page is written into a header or footer */
export function PageNumberDialog({ initial, onInsert, onClose }: PageNumberDialogProps) {
  const [choice, setChoice] = useState(initial)
  const errors = validatePageNumber(choice)
  const isValid = Object.values(errors).every((message) => !message)
  return (
    <Dialog.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content aria-describedby={undefined} className="flex w-full flex-col gap-5 p-5 md:w-[520px]">
        <Dialog.Title className="text-lg">Page Number Settings</Dialog.Title>
        <PageNumberFields
          value={choice}
          errors={errors}
          onChange={(fields) => setChoice((current) => ({ ...current, ...fields }))}
        />
        <div>
          <p className="mb-1.5 text-sm font-semibold text-fore-200">Preview</p>
          <output className="block min-h-10 rounded-md bg-back-200 px-3 py-2 text-sm">
            {isValid && renderPageTemplate(buildPageNumberTemplate(choice), SAMPLE.page, SAMPLE.total)}
          </output>
        </div>
        <DialogButtons onCancel={onClose}>
          <Button {...MAIN_BUTTON} disabled={!isValid} onClick={() => onInsert(choice)}>
            Ok
          </Button>
        </DialogButtons>
      </Dialog.Content>
    </Dialog.Root>
  )
}
