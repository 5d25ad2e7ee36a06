import { includesIgnoringSpaces } from '@/core/text/search-text'

export interface ComboboxOption {
  id: string
  value: string
  label: string
  /** Further text under which the option is found. */
  searchText?: string
}

type Filter<Option> = (options: readonly Option[], searchValue: string) => Option[]

function defaultComboboxFilter<Option extends ComboboxOption>(
  options: readonly Option[],
  searchValue: string,
): Option[] {
  return options.filter(({ id, label, searchText }) =>
    [id, label, searchText].some((text) => includesIgnoringSpaces({ string: text, substring: searchValue })),
  )
}

/** The matching options, and the chosen one in any case. */
export function filterComboboxOptions<Option extends ComboboxOption>({
  filterFn = defaultComboboxFilter,
  searchValue,
  options,
  value,
}: {
  filterFn?: Filter<Option>
  searchValue: string
  options: readonly Option[]
  value?: string
}): readonly Option[] {
  if (!searchValue) return options
  const matches = filterFn(options, searchValue)
  const chosen = options.find((option) => option.value === value)
  return chosen && !matches.includes(chosen) ? [...matches, chosen] : matches
}
