import type { ReactNode } from 'react'
import { getMeasurementUnit } from '@/account/settings'
import { useStoreSelector } from '@/core/store/access'
import { formatPageSizeLabel, PAGE_SIZES } from '@/documents/store/page-sizes'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Select } from '@/ui/kit/select/select'
import { WIDE_INPUT } from '../../pdf-tools/form-fields/fields'
import { type DocumentDraft, toPageSize } from '../document-draft'

export interface NewPagesPlace {
  readonly placement: 'before' | 'after'
  readonly pageId: string
}

/** Where the pages of the form go, in place of a new document */
export interface NewPages {
  /** The pages beside which they can stand, by the file that they are from */
  readonly ranges: readonly {
    readonly title: string
    readonly pages: readonly { readonly id: string; readonly label: string }[]
  }[]
  /** The place that is proposed */
  readonly place?: NewPagesPlace
  readonly onCreate: (file: File, place: NewPagesPlace) => Promise<unknown>
}

interface PageSizeProps {
  readonly draft: DocumentDraft
  readonly disabled: boolean
  readonly onChange: (fields: Partial<DocumentDraft>) => void
}

export function PageSizeSelect({ draft, disabled, onChange }: PageSizeProps) {
  const unit = useStoreSelector(getMeasurementUnit) === 'in' ? 'in' : 'mm'
  const describe = formatPageSizeLabel({ orientation: draft.orientation, unit })
  const names = Object.keys(PAGE_SIZES) as (keyof typeof PAGE_SIZES)[]
  const own = toPageSize(draft.pageSize)
  const isNamed = names.some((name) => name === draft.pageSize)
  return (
    <Select.Root value={draft.pageSize} disabled={disabled} onValueChange={(pageSize) => onChange({ pageSize })}>
      <Select.TriggerButton aria-label="Page size" disabled={disabled} {...WIDE_INPUT} />
      <Select.Content>
        {!isNamed && own && <Select.Item value={draft.pageSize}>{formatPageSizeLabel({ unit })(own)}</Select.Item>}
        {names.map((name) => (
          <Select.Item key={name} value={name}>
            {describe(name)}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

interface BackgroundButtonProps {
  readonly title: string
  readonly description: string
  readonly preview: ReactNode
  readonly disabled?: boolean
  readonly onClick: () => void
}

export const BackgroundButton = ({ title, description, preview, ...rest }: BackgroundButtonProps) => (
  <Button
    size={null}
    className="min-h-20 w-full gap-3 rounded-md border-fore-400 px-3 py-2 text-left whitespace-normal"
    {...rest}
  >
    {preview}
    <span className="min-w-0 flex-1">
      <span className="block text-sm font-semibold">{title}</span>
      <span className="line-clamp-2 text-xs text-fore-200">{description}</span>
    </span>
    <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={7} className="shrink-0 text-fore-300" />
  </Button>
)

export function PlaceFields({
  ranges,
  place,
  onChange,
}: {
  readonly ranges: NewPages['ranges']
  readonly place: NewPagesPlace
  readonly onChange: (place: NewPagesPlace) => void
}) {
  const pages = ranges.flatMap(({ title, pages }) => pages.map((page) => ({ ...page, title })))
  const chosen = pages.find(({ id }) => id === place.pageId)
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)] gap-3">
      <RadioGroup.Root
        size="sm"
        aria-label="Placement"
        value={place.placement}
        onValueChange={(placement) => onChange({ ...place, placement: placement as NewPagesPlace['placement'] })}
      >
        <RadioGroup.Item value="before">Before</RadioGroup.Item>
        <RadioGroup.Item value="after">After</RadioGroup.Item>
      </RadioGroup.Root>
      <Select.Root value={place.pageId} onValueChange={(pageId) => onChange({ ...place, pageId })}>
        <Select.TriggerButton aria-label="Page" placeholder="Select page to insert" {...WIDE_INPUT}>
          {chosen && (
            <span className="text-xs leading-tight">
              <b className="block truncate font-semibold">{chosen.title}</b>
              {chosen.label}
            </span>
          )}
        </Select.TriggerButton>
        <Select.Content>
          {ranges.map(({ title, pages }) => (
            <Select.Group key={pages[0]?.id ?? title}>
              <Select.Label>{title}</Select.Label>
              {pages.map(({ id, label }) => (
                <Select.Item key={id} value={id}>
                  {label}
                </Select.Item>
              ))}
            </Select.Group>
          ))}
        </Select.Content>
      </Select.Root>
    </div>
  )
}
