import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'

export type ViewMode = 'basic' | 'advanced'
export type RowSize = 'large' | 'default' | 'compact'
export type DateRange = 'today' | 'last7' | 'last30'

const LIST_FILTERS = ['author', 'type', 'color', 'layer', 'subject', 'page'] as const
export type ListFilter = (typeof LIST_FILTERS)[number]
type FilterName = ListFilter | 'date'

/** Null lets everything pass, an empty list nothing. */
export type MarkupListFilters = Readonly<Record<ListFilter, readonly string[] | null>> & {
  readonly date: DateRange | null
}

export interface SortedColumn {
  readonly id: string
  readonly desc: boolean
}

export interface MarkupListViewState {
  readonly viewMode: ViewMode
  readonly rowSize: RowSize
  /** A column without an entry is shown. */
  readonly advancedColumnVisibility: Readonly<Record<string, boolean>>
  readonly columnSizing: Readonly<Record<string, number>>
  /** Empty for the order in which the columns were made */
  readonly columnOrder: readonly string[]
  readonly sorting: readonly SortedColumn[]
  /** Null until the user has chosen: then by page; "" for none */
  readonly grouping: string | null
  readonly showHyperlinks: boolean
  readonly search: string
  readonly filters: MarkupListFilters
  readonly filterBarVisible: boolean
}

declare module '@/core/store/root-state' {
  interface RootState {
    annotationHistoryStore?: MarkupListViewState
  }
}

export const EMPTY_MARKUP_FILTERS: MarkupListFilters = {
  author: null,
  type: null,
  color: null,
  layer: null,
  subject: null,
  page: null,
  date: null,
}

const INITIAL_STATE: MarkupListViewState = {
  viewMode: 'basic',
  rowSize: 'compact',
  advancedColumnVisibility: { toolType: false },
  columnSizing: {},
  columnOrder: [],
  sorting: [],
  grouping: null,
  showHyperlinks: false,
  search: '',
  filters: EMPTY_MARKUP_FILTERS,
  filterBarVisible: false,
}
const NO_FILTERS = { search: '', filters: EMPTY_MARKUP_FILTERS }

export const markupListView = defineStore(store, {
  key: 'annotationHistoryStore',
  initialState: INITIAL_STATE,
  persist: {
    // What somebody looked for yesterday would hide markups today.
    save: (state) => ({ ...state, ...NO_FILTERS, filterBarVisible: false }),
  },
  reach: 'windows',
})

const { defineSliceAction } = markupListView

type Search = Pick<MarkupListViewState, 'search' | 'filters' | 'filterBarVisible'>

export const setListView = defineSliceAction(
  'setView',
  (state, changes: Partial<Omit<MarkupListViewState, keyof Search>>) => ({ ...state, ...changes }),
)

/** What is searched in one document would empty the list of another one, which another window shows. */
const HERE = { noBroadcast: true }

export const setListSearch = defineSliceAction(
  'setSearch',
  (state, changes: Partial<Search>) => ({ ...state, ...changes }),
  HERE,
)

export const isColumnShown = ({ advancedColumnVisibility }: MarkupListViewState, id: string): boolean =>
  advancedColumnVisibility[id] ?? true

export const toggleColumnVisibility = defineSliceAction('toggleColumnVisibility', (state, id: string) => ({
  ...state,
  advancedColumnVisibility: { ...state.advancedColumnVisibility, [id]: !isColumnShown(state, id) },
}))

export const clearAllFilters = defineSliceAction('clearAllFilters', (state) => ({ ...state, ...NO_FILTERS }), HERE)
export const resetFilters = defineSliceAction(
  'resetFilters',
  (state) => ({ ...state, ...NO_FILTERS, filterBarVisible: false }),
  HERE,
)

const setFilter = <Name extends FilterName>(
  state: MarkupListViewState,
  name: Name,
  value: MarkupListFilters[Name],
): MarkupListViewState => ({ ...state, filters: { ...state.filters, [name]: value } })

const toggled = (list: readonly string[], value: string) =>
  list.includes(value) ? list.filter((other) => other !== value) : [...list, value]

/** What is ticked is shown alone. */
export const toggleMenuFilter = defineSliceAction(
  'toggleMenuFilter',
  (state, name: ListFilter, value: string) => {
    const next = toggled(state.filters[name] ?? [], value)
    return setFilter(state, name, next.length > 0 ? next : null)
  },
  HERE,
)

/** All are ticked at first, and what is unticked is hidden. */
export const toggleBarFilter = defineSliceAction(
  'toggleBarFilter',
  (state, name: ListFilter, value: string, allValues: readonly string[]) => {
    const next = toggled(state.filters[name] ?? allValues, value)
    return setFilter(state, name, allValues.every((each) => next.includes(each)) ? null : next)
  },
  HERE,
)

export const setColumnFilter = defineSliceAction(
  'setColumnFilter',
  (state, name: FilterName, value: DateRange | readonly string[] | null) => setFilter(state, name, value as never),
  HERE,
)

/** The basic view has no columns for some filters. They wait until the user can see them again. */
export const filtersIn = (viewMode: ViewMode, filters: MarkupListFilters): MarkupListFilters =>
  viewMode === 'basic' ? { ...filters, subject: null, page: null, date: null } : filters

export const hasActiveFilters = (filters: MarkupListFilters): boolean =>
  Object.values(filters).some((filter) => filter !== null)
