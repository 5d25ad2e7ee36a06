import { getTool } from '@/annotations/tool-catalogue'
import { capitalizeFirst } from '@/core/values/text'
import { FILTERED_VALUES, passing, rowTests } from '../list-lines'
import type { MarkupRow } from '../markup-rows'
import type { ListFilter, MarkupListViewState } from '../view-state'

export interface FilterOption {
  readonly value: string
  readonly label: string
  /** Some of the shown markups have it. */
  readonly isPresent: boolean
}

const collator = new Intl.Collator(undefined, { numeric: true })

const labelOf = (name: ListFilter, value: string): string =>
  name === 'type' ? capitalizeFirst(getTool(value)?.visibleName ?? value) : value

/** What a filter offers: all that it could let through, while the other filters stay as they are */
export function filterOptions(
  name: ListFilter,
  rows: readonly MarkupRow[],
  view: Pick<MarkupListViewState, 'search' | 'showHyperlinks' | 'filters'>,
): readonly FilterOption[] {
  const valuesOf = FILTERED_VALUES[name]
  const offered = new Set(passing(rows, rowTests(view, name)).flatMap(valuesOf))
  const present = new Set(passing(rows, rowTests(view)).flatMap(valuesOf))
  // What is chosen can always be taken back.
  for (const value of view.filters[name] ?? []) offered.add(value)
  return [...offered]
    .filter(Boolean)
    .map((value) => ({ value, label: labelOf(name, value), isPresent: present.has(value) }))
    .sort((a, b) => collator.compare(a.label, b.label))
}
