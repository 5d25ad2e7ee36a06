import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { FilterMenu } from './filters/filter-menu'
import type { MarkupRow } from './markup-rows'
import {
  clearAllFilters,
  filtersIn,
  hasActiveFilters,
  markupListView,
  setListSearch,
  type ViewMode,
} from './view-state'

const NUMBER = new Intl.NumberFormat()

interface ListHeaderProps {
  readonly rows: readonly MarkupRow[]
  readonly shownCount: number
  readonly viewMode: ViewMode
  readonly options: ReactNode
}

/** The search, how much it finds, and the filters */
export function ListHeader({ rows, shownCount, viewMode, options }: ListHeaderProps) {
  const { search, filters, filterBarVisible } = markupListView.useSelector((view) => view)
  const hasFilters = hasActiveFilters(filtersIn(viewMode, filters))
  const isAdvanced = viewMode === 'advanced'
  const count =
    hasFilters || search ? `${NUMBER.format(shownCount)} of ${NUMBER.format(rows.length)}` : NUMBER.format(rows.length)
  const whyNotFilter = shownCount === 0 && !hasFilters ? 'No markups to filter' : undefined
  return (
    <div className="flex min-w-0 items-center gap-1.5">
      <SearchInput
        variant="outline"
        ghost
        size="sm"
        placeholder="Keyword search"
        aria-label="Keyword search"
        value={search}
        onValueChange={(text) => void setListSearch({ search: String(text) })}
        showClearButton={search !== ''}
        // In the basic view, an empty field means that nothing is left out.
        onClear={() => void (isAdvanced ? setListSearch({ search: '' }) : clearAllFilters())}
        className="max-w-80 min-w-0 flex-1"
      />
      <span className="shrink-0 text-xs text-fore-200 tabular-nums">{count}</span>
      {hasFilters && (
        <Button size="xs" className="shrink-0" onClick={() => void clearAllFilters()}>
          Clear filters
        </Button>
      )}
      <span className="ml-auto" />
      {isAdvanced ? (
        <IconButton
          label={filterBarVisible ? 'Hide filters' : 'Show filters'}
          icon={ICON_DEFINITIONS.filter}
          isOn={filterBarVisible || hasFilters}
          whyNot={filterBarVisible ? undefined : whyNotFilter}
          onClick={() => void setListSearch({ filterBarVisible: !filterBarVisible })}
        />
      ) : (
        <FilterMenu rows={rows} whyNot={whyNotFilter} />
      )}
      {options}
    </div>
  )
}
