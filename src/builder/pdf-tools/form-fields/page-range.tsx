import { parsePageRanges, validatePageRanges } from '@/core/text/page-ranges'
import { Input } from '@/ui/kit/input/input'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Field, INPUT } from './fields'

export interface PageRange {
  readonly mode: 'all' | 'custom'
  /** As typed */
  readonly value: string
}

export const ALL_PAGES: PageRange = { mode: 'all', value: '' }

export const validatePageRange = ({ mode, value }: PageRange): string | undefined =>
  mode === 'all' ? undefined : validatePageRanges(value)

/** For the PDF worker */
export const toPageRangeText = ({ mode, value }: PageRange): string => (mode === 'all' ? 'all' : value)

/** The page numbers, from 1 */
export const pagesInRange = ({ mode, value }: PageRange, pageCount: number): readonly number[] =>
  mode === 'all' ? Array.from({ length: pageCount }, (_, index) => index + 1) : parsePageRanges(value, pageCount)

interface PageRangeFieldProps {
  readonly value: PageRange
  readonly error: string | undefined
  readonly onChange: (range: PageRange) => void
}

export const PageRangeField = ({ value, error, onChange }: PageRangeFieldProps) => (
  <Field label="Pages" error={error}>
    <div className="flex items-center gap-3">
      <RadioGroup.Root
        size="xs"
        aria-label="Pages"
        value={value.mode}
        onValueChange={(mode) => onChange({ ...value, mode: mode as PageRange['mode'] })}
      >
        <RadioGroup.Item value="all">All</RadioGroup.Item>
        <RadioGroup.Item value="custom">Pages</RadioGroup.Item>
      </RadioGroup.Root>
      <Input
        key={value.mode}
        {...INPUT}
        aria-label="Page ranges"
        className="h-9 min-w-0 flex-1 text-sm pointer-coarse:h-11"
        placeholder="e.g. 1-5, 1, 10"
        disabled={value.mode === 'all'}
        autoFocus={value.mode === 'custom' && !value.value}
        error={error}
        value={value.value}
        onValueChange={(text) => onChange({ ...value, value: String(text) })}
      />
    </div>
  </Field>
)
