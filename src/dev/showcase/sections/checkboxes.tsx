import { type CSSProperties, useState } from 'react'
import { Checkbox, Switch } from '@/ui/kit/checkbox-switch'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'checkboxes',
  title: 'Checkboxes',
  words: 'Switch RadioGroup segmented control toggle',
}

const GREEN = { '--thumb-color': 'green' } as CSSProperties
const PIE = 'shadow-lg bg-white dark:data-[state=checked]:bg-shade-200 dark:data-[state=unchecked]:bg-shade-50'

export default function Checkboxes({ id }: SectionProps) {
  const [isPie, setPie] = useState(false)
  return (
    <Section title="Checkboxes" id={id}>
      <Row label="Primary switch: ">
        <Switch aria-label="Own state" color="primary" />
        <Switch aria-label="Held on" color="primary" checked />
        <Switch aria-label="Small" size="sm" defaultChecked />
        <Switch aria-label="Disabled" disabled defaultChecked />
      </Row>
      <Row label="Undefined level switch: ">
        <Switch aria-label="Own state" />
        <Switch aria-label="Held on" checked />
      </Row>
      <Row label="Custom color switch: ">
        <Switch aria-label="Own state" color="customColor" style={GREEN} />
        <Switch aria-label="Held on" color="customColor" style={GREEN} checked />
      </Row>
      <Row label="Standard checkbox:">
        <Checkbox.Root aria-label="Own state" />
        <Checkbox.Root aria-label="Held checked" checked />
        <Checkbox.Root aria-label="Held indeterminate" indeterminate />
        <Checkbox.Root aria-label="Disabled" disabled defaultChecked />
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <Checkbox.Root key={size} aria-label={size} size={size} defaultChecked />
        ))}
        <Checkbox.Root
          aria-label="Filled"
          defaultChecked
          className="data-[state=checked]:border-ink-400 data-[state=checked]:bg-ink-400 data-[state=checked]:text-white"
        />
      </Row>
      <Row label="Button checkbox:">
        <Checkbox.Button>Own state</Checkbox.Button>
        <Checkbox.Button checked>Held checked</Checkbox.Button>
      </Row>
      <Row label={'special styled switch (class - "pie-switch"):'}>
        <Switch
          aria-label="Styled"
          value={isPie}
          onValueChange={setPie}
          className={PIE}
          thumbClassName={isPie ? 'pie-switch-off' : 'pie-switch-on'}
        />
      </Row>
      <Row label="Choice of a few">
        <RadioGroup.Root defaultValue="page" aria-label="Apply to">
          <RadioGroup.Item value="page">This page (3)</RadioGroup.Item>
          <RadioGroup.Item value="all">All pages (24)</RadioGroup.Item>
          <RadioGroup.Item value="some">Choose…</RadioGroup.Item>
        </RadioGroup.Root>
        <RadioGroup.Root defaultValue="fill" aria-label="Style" pill size="xs" buttonGroup>
          <RadioGroup.Item value="stroke" shape="pill" color="primary">
            Stroke
          </RadioGroup.Item>
          <RadioGroup.Item value="fill" shape="pill" color="primary">
            Fill
          </RadioGroup.Item>
        </RadioGroup.Root>
      </Row>
    </Section>
  )
}
