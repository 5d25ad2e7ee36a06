import { useState } from 'react'
import { View } from '@/ui/kit/view'
import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { InputType } from '@/ui/older-kits/input/input-type'
import { SuperSelect } from '@/ui/older-kits/select/super-select'
import { SAMPLE_OPTIONS, sampleLabel } from '../deprecated/sample-options'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'select',
  title: 'Select (deprecated)',
  words: 'SuperSelect ClassicMenu',
  deprecated: true,
}

interface FieldProps {
  value: number
  onValueChange: (value: number) => void
}

const FIELD = { getValueLabel: sampleLabel, style: { flex: '1 1 220px' } }
const PANEL = 'border border-shade-1 rounded-md'

/** Half a regular expression, while it is being typed, is looked for as it stands. */
function findOptions(search: string) {
  try {
    const pattern = new RegExp(search)
    return SAMPLE_OPTIONS.filter(({ label }) => pattern.test(label))
  } catch {
    return SAMPLE_OPTIONS.filter(({ label }) => label.includes(search))
  }
}

function SelectInputMenu(props: FieldProps) {
  return (
    <InputType.Field
      {...{ ...FIELD, ...props, size: 'md', plain: true, optionsStyle: PANEL }}
      label="Select input menu"
      invalid
      error="Error description"
      inputComponent={SuperSelect.Menu}
    >
      {SAMPLE_OPTIONS.map(({ value, label }) => (
        <SuperSelect.Menu.Option key={value} value={value} size="md">
          {label}
        </SuperSelect.Menu.Option>
      ))}
    </InputType.Field>
  )
}

function SelectSearchInput(props: FieldProps) {
  const [search, setSearch] = useState('')
  const found = findOptions(search)
  return (
    <InputType.Field
      {...{ ...FIELD, ...props, size: 'md', outline: true, optionsStyle: PANEL }}
      label="Search select input"
      withSearch
      onSearchValueChange={setSearch}
      noOptions={found.length === 0 && <View style="p-5 text-shade-4 text-center">No search results</View>}
      inputComponent={SuperSelect.Menu}
    >
      {found.map(({ value, label }) => (
        <SuperSelect.Menu.Option key={value} value={value} size="md">
          {label}
        </SuperSelect.Menu.Option>
      ))}
    </InputType.Field>
  )
}

const SelectOptionButton = ({ isActive, ...rest }: { isActive?: boolean }) => (
  <ClassicButton.Icon
    {...rest}
    sm
    outline
    icon={isActive ? 'tickSymbol' : 'cross'}
    iconSize={isActive ? 12 : 8}
    style="g-3"
  />
)

function CustomSelectInput(props: FieldProps) {
  return (
    <InputType.Field
      {...{ ...FIELD, ...props, size: 'md', primary: true, outline: true }}
      label="Custom select input"
      optionsProps={{ placement: 'bottom', style: 'bg-drop-1 border border-shade-1 rounded-lg p-4 shadow-sm' }}
      listComponent={OptionRows}
      inputComponent={SuperSelect}
    >
      {SAMPLE_OPTIONS.map(({ value, label }) => (
        <SuperSelect.Option key={value} value={value} component={SelectOptionButton}>
          {label}
        </SuperSelect.Option>
      ))}
    </InputType.Field>
  )
}

const OptionRows = (props: object) => (
  <View style={['flex flex-wrap g-3', { maxWidth: 340, maxHeight: 200, overflowY: 'auto' }]} {...props} />
)

export default function DeprecatedSelects({ id }: SectionProps) {
  const [value, setValue] = useState(1)
  const shared = { value, onValueChange: setValue }
  return (
    <Section title="Selects" id={id} contentStyle="flex flex-wrap gap-x-6 gap-y-2">
      <SelectInputMenu {...shared} />
      <SelectSearchInput {...shared} />
      <CustomSelectInput {...shared} />
    </Section>
  )
}
