import type { PageNumberChoice } from '@/core/text/templates'
import { validateNumber, validateRequired } from '@/ui/kit/form/validators'
import { NumberField, type Option, SelectField, TextField } from '../form-fields/fields'
import { validateWholeNumber } from '../form-fields/tool-form'

const STYLES: readonly Option[] = [
  { value: 'decimal', label: 'Numbers (1, 2, 3...)' },
  { value: 'roman-lower', label: 'Roman numeral (i, ii, iii...)' },
  { value: 'roman-upper', label: 'Roman numeral (I, II, III...)' },
  { value: 'alpha-lower', label: 'Alphabet (a, b, c...)' },
  { value: 'alpha-upper', label: 'Alphabet (A, B, C...)' },
  { value: 'bates', label: 'Bates (000001, 000002...)' },
]

const FORMATS: readonly Option[] = [
  { value: 'none', label: 'None' },
  { value: 'page-n', label: 'Page {n}' },
  { value: 'page-n-of-p', label: 'Page {n} of {p}' },
  { value: 'n-of-p', label: '{n} of {p}' },
  { value: 'n-slash-p', label: '{n} / {p}' },
  { value: 'dash-1-dash', label: '- {n} -' },
  { value: 'custom', label: 'Custom' },
]

export const DEFAULT_PAGE_NUMBER: PageNumberChoice = {
  numberStyle: 'decimal',
  startAt: 1,
  prefix: 'none',
  customPrefix: '',
  batesStartNumber: '000001',
  batesPrefix: '',
  batesSuffix: '',
}

/** What a device remembers of it */
export const REMEMBERED_NUMBER = ['numberStyle', 'prefix', 'batesStartNumber', 'batesPrefix', 'batesSuffix'] as const

const LARGEST_START = 999_999

type Errors = { readonly [Name in keyof PageNumberChoice]?: string | undefined }

export function validatePageNumber(choice: PageNumberChoice): Errors {
  const { numberStyle, startAt, prefix, customPrefix, batesStartNumber } = choice
  if (numberStyle === 'bates') {
    return { batesStartNumber: validateRequired(batesStartNumber) || validateNumber(batesStartNumber) || undefined }
  }
  return {
    startAt: validateWholeNumber(startAt, 1, LARGEST_START),
    customPrefix: (prefix === 'custom' && validateRequired(customPrefix)) || undefined,
  }
}

interface PageNumberFieldsProps {
  readonly value: PageNumberChoice
  readonly errors: Errors
  readonly onChange: (fields: Partial<PageNumberChoice>) => void
}

export function PageNumberFields({ value, errors, onChange }: PageNumberFieldsProps) {
  const isBates = value.numberStyle === 'bates'
  const style = (
    <SelectField
      label="Number Style"
      value={value.numberStyle}
      options={STYLES}
      onChange={(numberStyle) => onChange({ numberStyle: numberStyle as PageNumberChoice['numberStyle'] })}
    />
  )
  if (isBates) {
    return (
      <div className="flex flex-col gap-4">
        {style}
        <div className="grid grid-cols-[2fr_1fr_1fr] gap-3">
          <TextField
            label="Start Number"
            placeholder="000001"
            error={errors.batesStartNumber}
            value={value.batesStartNumber}
            onChange={(batesStartNumber) => onChange({ batesStartNumber })}
          />
          <TextField
            label="Prefix"
            placeholder="e.g. ACME-"
            value={value.batesPrefix}
            onChange={(batesPrefix) => onChange({ batesPrefix })}
          />
          <TextField
            label="Suffix"
            placeholder="e.g. -A"
            value={value.batesSuffix}
            onChange={(batesSuffix) => onChange({ batesSuffix })}
          />
        </div>
      </div>
    )
  }
  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-[1fr_96px] items-end gap-3">
        {style}
        <NumberField
          label="Start At"
          error={errors.startAt}
          value={value.startAt}
          min={1}
          max={LARGEST_START}
          onChange={(startAt) => onChange({ startAt })}
        />
      </div>
      <div className="grid grid-cols-2 items-end gap-3">
        <SelectField
          label="Format"
          value={value.prefix}
          options={FORMATS}
          onChange={(prefix) => onChange({ prefix })}
        />
        {value.prefix === 'custom' && (
          <TextField
            name="Custom format"
            placeholder="e.g. Page {n} - {p}"
            error={errors.customPrefix}
            value={value.customPrefix}
            onChange={(customPrefix) => onChange({ customPrefix })}
          />
        )}
      </div>
    </div>
  )
}
