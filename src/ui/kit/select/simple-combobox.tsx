import type { KeyboardEvent } from 'react'
import { Hooks } from '../../composer/hooks'
import type { ThemeName } from '../../style/style-values'
import { Loading } from '../loading'
import { Combobox, type ComboboxTriggerProps } from './combobox'
import { type ComboboxOption, filterComboboxOptions } from './combobox-options'
import { Select } from './select'

interface DumbProps extends Omit<ComboboxTriggerProps, 'value'> {
  value?: string
  setValue?: (value: string) => void
  onValueChange?: (value: string) => void
  searchValue?: string
  setSearchValue?: (text: string) => void
  /** The options to list. */
  matches: readonly ComboboxOption[]
  externalClearButton?: boolean
  loading?: boolean
  mode?: ThemeName
}

function SimpleComboboxDumb({
  value = '',
  setValue,
  onValueChange,
  searchValue,
  setSearchValue,
  matches,
  externalClearButton = false,
  loading,
  mode,
  ...trigger
}: DumbProps) {
  const choose = (next: string) => {
    setValue?.(next)
    onValueChange?.(next)
  }
  // The clear mark stands inside the trigger, where no key reaches it.
  const clearByKey = ({ key }: KeyboardEvent) => {
    if (!value || (key !== 'Delete' && key !== 'Backspace')) return
    choose('')
    setSearchValue?.('')
  }
  return (
    <Combobox.Root value={value} onValueChange={choose} search={searchValue} setSearchValue={setSearchValue}>
      <div className="flex max-w-full items-center gap-1">
        <Combobox.Trigger
          onKeyDown={clearByKey}
          {...trigger}
          append={value && !externalClearButton && <Combobox.ClearButton />}
        />
        {value && externalClearButton && <Combobox.ClearButton isExternal />}
      </div>
      <Select.Content mode={mode} withPadding={false}>
        <Combobox.Search />
        <Combobox.List>
          {loading && <Loading className="text-fore-300 mx-auto my-7.5 size-fit" />}
          <div className={loading ? 'hidden' : 'contents'}>
            {matches.map((option) => (
              <Combobox.Item key={option.id} value={option.value} label={option.label} />
            ))}
          </div>
        </Combobox.List>
        {!loading && matches.length === 0 && (
          <p role="status" className="text-fore-200 px-3 pb-2 text-sm">
            Nothing found
          </p>
        )}
      </Select.Content>
    </Combobox.Root>
  )
}
SimpleComboboxDumb.displayName = 'SimpleComboboxDumb'

interface SimpleComboboxProps
  extends Omit<DumbProps, 'value' | 'setValue' | 'searchValue' | 'setSearchValue' | 'matches'> {
  initialValue?: string
  options: readonly ComboboxOption[]
  filterFn?: (options: readonly ComboboxOption[], searchValue: string) => ComboboxOption[]
}

/** Keeps its value and search text itself. */
export const SimpleCombobox = Hooks(
  Hooks.props<SimpleComboboxProps>(),
  Hooks.state('value', 'setValue', ({ initialValue = '' }) => initialValue),
  Hooks.state('searchValue', 'setSearchValue', ''),
  Hooks.memo('matches', (props) => filterComboboxOptions(props), ['filterFn', 'searchValue', 'options', 'value']),
)(
  ({ initialValue: _initial, options: _options, filterFn: _filter, ...rest }) => <SimpleComboboxDumb {...rest} />,
  'SimpleCombobox',
)
