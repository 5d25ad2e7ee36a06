import { useState } from 'react'
import { includesIgnoringSpaces } from '@/core/text/search-text'
import { Combobox } from '@/ui/kit/select/combobox'
import { Select } from '@/ui/kit/select/select'
import { SimpleCombobox } from '@/ui/kit/select/simple-combobox'
import { Section, type SectionProps, type ShowcaseMode } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'combobox',
  title: 'Combobox',
  words: 'SimpleCombobox search select',
}

const PROJECTS = [
  { id: 'abc', label: 'Project ABC', value: 'abc' },
  { id: 'def', label: 'Project DEF', value: 'def' },
]
const FRUITS = [
  ...['Apple', 'Apricot', 'Avocado', 'Banana', 'Blackberry', 'Blueberry', 'Cherry', 'Coconut', 'Fig', 'Grape', 'Guava'],
  ...['Kiwi', 'Lemon', 'Lime', 'Mango', 'Melon', 'Orange', 'Papaya', 'Peach', 'Pear', 'Plum', 'Watermelon'],
]

function CustomCombobox({ mode }: { mode: ShowcaseMode }) {
  const [value, setValue] = useState('')
  const [search, setSearch] = useState('')
  const listed = FRUITS.filter(
    (fruit) => fruit === value || includesIgnoringSpaces({ string: fruit, substring: search }),
  )
  return (
    <Combobox.Root value={value} onValueChange={setValue} search={search} setSearchValue={setSearch}>
      <Combobox.Trigger aria-label="Fruit" outline ghost size="sm" className="w-52" />
      <Select.Content mode={mode} withPadding={false}>
        <Combobox.Search placeholder="Search options" />
        <Combobox.List>
          {listed.map((fruit) => (
            <Combobox.Item key={fruit} value={fruit} label={fruit} />
          ))}
        </Combobox.List>
      </Select.Content>
    </Combobox.Root>
  )
}

export default function Comboboxes({ id, mode }: SectionProps) {
  const look = { mode, outline: true, ghost: true, size: 'sm', className: 'w-52' } as const
  return (
    <Section title="Comboboxes" id={id} contentStyle="flex flex-col items-start gap-3 text-sm">
      Simple combobox assumes a certain data structure and does everything out of the box:
      <SimpleCombobox {...look} aria-label="Project" options={PROJECTS} externalClearButton />
      It can also come with a loading pattern:
      <SimpleCombobox {...look} aria-label="Loading project" options={PROJECTS} loading />
      Modular combobox components lets you set up your own data and UI structure:
      <CustomCombobox mode={mode} />
    </Section>
  )
}
