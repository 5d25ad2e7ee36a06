import { type MouseEvent, memo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { selectDocumentFilterAction, selectMatchingCount } from '@/documents/store/document-filters'
import { type DocumentsFilter, isTagFilter } from '@/documents/store/filter-kinds'
import { type FilterLook, FilterView } from './filter-view'

interface FilterProps extends FilterLook {
  readonly filter: DocumentsFilter
  readonly isActive: boolean
  readonly isLoading?: boolean
  /** Chosen documents may not be among those that are shown now. */
  readonly onFilterChange: () => void
}

/** One condition with its count. Keys choose several tags. */
export const Filter = memo(function Filter({ filter, onFilterChange, ...look }: FilterProps) {
  const count = useStoreSelector(selectMatchingCount(filter))
  function choose({ detail, metaKey, ctrlKey, shiftKey }: MouseEvent) {
    // A double click shows it, also where it was on already: the second half never switches it off.
    if (detail === 2 && look.isActive) return
    const choice = isTagFilter(filter) ? { isBatch: metaKey || ctrlKey, isShiftSelect: shiftKey } : {}
    selectDocumentFilterAction(filter, choice)
    onFilterChange()
  }
  return <FilterView {...look} title={look.label} count={count} onClick={choose} />
})
