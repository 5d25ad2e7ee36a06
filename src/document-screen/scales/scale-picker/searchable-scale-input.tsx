import { useMemo, useState } from 'react'
import { groupedBy } from '@/core/values/lists'
import type { ScaleChoice } from '@/documents/store/page-scales'
import { Combobox, type ComboboxTriggerProps } from '@/ui/kit/select/combobox'
import { filterComboboxOptions } from '@/ui/kit/select/combobox-options'
import { Select } from '@/ui/kit/select/select'
import {
  findScaleOption,
  isIdentityOption,
  type OfferedScales,
  type ScaleOption,
  type ScaleOptionCategory,
  scaleOptions,
} from './scale-options'

const TITLES: Partial<Record<ScaleOptionCategory, string>> = {
  recent: 'RECENT SCALES',
  standardImperial: 'COMMON IMPERIAL SCALES',
  standardMetric: 'COMMON METRIC SCALES',
}

const ROW = { className: 'min-h-control px-1.5 text-sm' }

const Items = ({ options }: { readonly options: readonly ScaleOption[] }) =>
  options.map(({ id, value, label }) => (
    <Combobox.Item key={id} value={value} label={label} size={null} innerProps={ROW} />
  ))

interface SearchableScaleInputProps extends OfferedScales, Omit<ComboboxTriggerProps, 'value' | 'onSelect'> {
  readonly initialScale?: ScaleChoice | null | undefined
  readonly onSelectScale: (scale: ScaleChoice) => void
  /** Pixels between the input and its list */
  readonly sideOffset?: number
}

/** Picks a scale: of those that the user has, or a common one that is found by typing. */
export function SearchableScaleInput({
  initialScale,
  onSelectScale,
  defaultScale,
  identityScale,
  recentScales,
  sideOffset = 4,
  ...trigger
}: SearchableScaleInputProps) {
  const options = useMemo(
    () => scaleOptions({ defaultScale, identityScale, recentScales }),
    [defaultScale, identityScale, recentScales],
  )
  const [chosen, setChosen] = useState(() => findScaleOption(options, initialScale)?.value ?? '')
  const [search, setSearch] = useState('')
  const isKnown = options.some(({ value }) => value === chosen)
  const identity = options.find(({ category }) => category === 'identity')
  const value = !isKnown && identity && isIdentityOption(chosen) ? identity.value : chosen

  const choose = (next: string) => {
    const option = options.find((candidate) => candidate.value === next)
    if (!option) return
    setChosen(next)
    onSelectScale(option.scale)
  }
  const found = filterComboboxOptions({ options, searchValue: search, value }) as readonly ScaleOption[]
  const isInVain = filterComboboxOptions({ options, searchValue: search }).length === 0
  // In the order of what was found, for Enter takes the first: the chosen one, which stays in the list, comes last.
  const groups = groupedBy(found, ({ category }) => category)

  return (
    <Combobox.Root value={value} onValueChange={choose} search={search} setSearchValue={setSearch}>
      <Combobox.Trigger aria-label="Scale" placeholder="Select a scale" outline ghost {...trigger} />
      <Select.Content withPadding={false} sideOffset={sideOffset}>
        <Combobox.Search placeholder="Search scales" isInVain={isInVain} />
        <Combobox.List className="max-h-80">
          {[...groups].map(([category, members]) => (
            <Select.Group key={category}>
              {TITLES[category] && (
                <Select.Label size="xs" className="flex items-center text-2xs text-fore-200">
                  {TITLES[category]}
                </Select.Label>
              )}
              <Items options={members} />
            </Select.Group>
          ))}
        </Combobox.List>
        {isInVain && (
          <p role="status" className="px-3 pb-2 text-sm text-fore-200">
            Nothing found
          </p>
        )}
      </Select.Content>
    </Combobox.Root>
  )
}
