import { type ComponentProps, useCallback, useEffect, useState } from 'react'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { cx } from '../../style/class-names'
import { SearchInput } from '../input/extendable-input'

interface TableSearchProps extends Omit<ComponentProps<typeof SearchInput>, 'value' | 'onValueChange' | 'onClear'> {
  searchString: string
  setSearchString: (text: string) => void
}

/** Shows every keystroke at once; the table searches when the typing pauses. */
export function TableSearch({ searchString, setSearchString, className, ...rest }: TableSearchProps) {
  const [text, setText] = useState(searchString)
  useEffect(() => setText(searchString), [searchString])
  const search = useDebouncedCallback(
    useCallback((next: string) => setSearchString(next), [setSearchString]),
    300,
  )
  function clear() {
    search.cancel()
    setText('')
    setSearchString('')
  }
  return (
    <SearchInput
      shape="pill"
      variant="outline"
      ghost
      value={text}
      onValueChange={(next) => {
        setText(next)
        search(next)
      }}
      showClearButton={searchString !== ''}
      onClear={clear}
      className={cx('flex-1', className)}
      {...rest}
    />
  )
}
