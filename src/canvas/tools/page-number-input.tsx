import { useMemo } from 'react'
import { getState } from '@/core/store/access'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { Button } from '@/ui/kit/button/button'
import { LabelInputField } from '@/ui/kit/form/fields'
import { useFieldContext } from '@/ui/kit/form/form-context'
import { messageText } from '@/ui/messages/lookup'

export function validatePageNumber(last: number) {
  return (text: string) => {
    const number = Number(text)
    if (!Number.isInteger(number)) return 'not a number'
    if (number < 1) return 'min. 1'
    return number > last ? `max. ${last}` : undefined
  }
}

/** A number means the page that had it when it was typed: others may add some further up before it is sent. */
export const usePageOfNumber = (documentId: string, number: string): string | undefined =>
  useMemo(() => getPageAtIndex(documentId, Number(number) - 1)(getState())?.id, [documentId, number])

interface PageNumberInputProps {
  readonly label: string
  /** From 1: the page in view */
  readonly currentPage: number
  readonly autoFocus?: boolean
}

/** Asks for a page by its number. Belongs inside a form's field. */
export function PageNumberInput({ currentPage, ...rest }: PageNumberInputProps) {
  const field = useFieldContext<string>()
  return (
    <div className="flex items-end gap-2">
      {/* Whoever types over the suggested page means another one. */}
      <LabelInputField
        className="min-w-0 flex-1"
        onFocus={({ target }) => target instanceof HTMLInputElement && target.select()}
        {...rest}
      />
      <Button outline ghost size="sm" className="h-9 shrink-0" onClick={() => field.handleChange(String(currentPage))}>
        {messageText('canvas.hyperlink.form.button.useCurrentPage')}
      </Button>
    </div>
  )
}
