/*
 * Shows one select in its different states, then in a grid of sizes against variants. Each
 * instance holds its own picked value, so a choice in one leaves the rest alone. The props of a
 * sample mostly pass straight to the trigger button, with a few also read for the root and the
 * items.
 */
import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Select } from '@/ui/kit/select/select'
import { Heading, Row, Section, type SectionProps, type ShowcaseMode } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'select',
  title: 'Select',
  words: 'dropdown TriggerButton',
}

/**
 * Each name is key, value and visible text of its item, so a name may not occur twice.
 */
const FRUITS = [
  ...['Apple', 'Banana', 'Cherry', 'Durian', 'Elderberry', 'Fig', 'Grape'],
  ...['Honeydew', 'Jackfruit', 'Kiwi', 'Lemon', 'Mango', 'Nectarine', 'Orange'],
]

/**
 * Derived from the trigger's own parameters, so a prop added there can be passed here without a
 * change to this type.
 */
type FruitSelectProps = Parameters<typeof Select.TriggerButton>[0] & { mode: ShowcaseMode; defaultValue?: string }

/**
 * The mode is taken out of the rest because it goes to the content, not the trigger. The rest is
 * spread last, so a caller may replace the label or placeholder. Size and disabled are read from
 * it too, which keeps the items as large as the trigger and disables the root along with it.
 */
function FruitSelect({ mode, defaultValue = '', ...rest }: FruitSelectProps) {
  // The default counts on the first render only; later changes to it do not move the selection.
  const [value, setValue] = useState(defaultValue)
  return (
    <Select.Root value={value} onValueChange={setValue} disabled={rest.disabled}>
      <Select.TriggerButton aria-label="Fruit" placeholder="Pick a fruit" {...rest} />
      <Select.Content mode={mode}>
        {FRUITS.map((fruit) => (
          <Select.Item key={fruit} value={fruit} size={rest.size}>
            {fruit}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

export default function Selects({ id, mode }: SectionProps) {
  // Props after the spread win: the truncation sample ends up with w-28 in place of w-52, narrow
  // enough to cut its text.
  const look = { mode, ghost: true, size: 'sm', variant: 'outline', className: 'w-52' } as const
  return (
    <Section title="Selects" id={id}>
      <Heading title="States" />
      <Row label="placeholder">
        <FruitSelect {...look} />
      </Row>
      <Row label="value">
        <FruitSelect {...look} defaultValue="Mango" />
      </Row>
      <Row label="readOnly">
        <FruitSelect {...look} defaultValue="Mango" readOnly />
      </Row>
      <Row label="disabled">
        <FruitSelect {...look} defaultValue="Mango" disabled />
      </Row>
      <Row label="prepend">
        <FruitSelect
          {...look}
          defaultValue="Mango"
          prepend={<QlIcon icon={ICON_DEFINITIONS.tag} className="text-fore-300 shrink-0" />}
        />
      </Row>
      <Row label="truncates">
        <FruitSelect {...look} defaultValue="Elderberry" className="w-28" />
      </Row>
      <Heading title="Size × variant" note="each row should keep its height across the variants" />
      {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
        <Row key={size} label={size}>
          {(['plain', 'outline', 'link'] as const).map((variant) => (
            <FruitSelect key={variant} mode={mode} ghost size={size} variant={variant} />
          ))}
        </Row>
      ))}
    </Section>
  )
}
