import { useState } from 'react'
import { ClassicCheckbox } from '@/ui/older-kits/classic-checkbox'
import { ClassicRadio } from '../deprecated/classic-radio'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'checkbox',
  title: 'Checkbox (deprecated)',
  words: 'ClassicCheckbox ClassicSwitch ClassicRadio',
  deprecated: true,
}

const LOOKS = [{ primary: true }, { success: true }, { danger: true }, { disabled: true }] as const
const RADIOS = [
  { value: 1, children: 'one', primary: true },
  { value: 2, children: 'two', success: true },
  { value: 3, children: 'three', danger: true },
  { value: 4, children: 'four', danger: true, disabled: true },
] as const

export default function DeprecatedCheckboxes({ id }: SectionProps) {
  const [value, setValue] = useState(true)
  const [choice, setChoice] = useState(1)
  const shared = (look: object) => ({
    ...{ ...look, value, onValueChange: setValue, md: true },
    inputProps: { 'aria-label': Object.keys(look).join() },
  })
  return (
    <Section title="Checkboxes" id={id}>
      <Row label="Checkbox">
        {LOOKS.map((look) => (
          <ClassicCheckbox key={Object.keys(look).join()} {...shared(look)} />
        ))}
        <ClassicCheckbox md isIndeterminate value={false} inputProps={{ 'aria-label': 'partly' }} />
      </Row>
      <Row label="Switch">
        {LOOKS.map((look) => (
          <ClassicCheckbox.Switch key={Object.keys(look).join()} {...shared(look)} />
        ))}
      </Row>
      <Row label="Radio">
        <ClassicRadio.View name="radio" value={choice} onValueChange={setChoice} style="flex g-5" aria-label="Radio">
          {RADIOS.map((radio) => (
            <ClassicRadio.Item key={radio.value} md inputStyle={{ marginLeft: 8 }} {...radio} />
          ))}
        </ClassicRadio.View>
      </Row>
    </Section>
  )
}
