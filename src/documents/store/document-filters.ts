import { memoizeLast } from '@/core/async/calls'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, soundItems } from '@/core/store/stored-values'
import { registerUiValue, uiSet } from '@/core/store/ui-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { shallowEqualArrays, uniqueValues } from '@/core/values/lists'
import { type DocumentRecord, isDocumentDeleted } from './document-records'
import { DOCUMENT_SORT_OPTIONS, type DocumentSort, parseSort } from './document-sorting'
import { getDocumentEntries } from './documents-slice'
import {
  DOCUMENT_FILTERS,
  type DocumentsFilter,
  documentMatchesFilter,
  documentMatchesFilters,
  type Filters,
  hasDeletedFilter,
  hasFilter,
  isAllFilter,
  isDeletedFilter,
  isTagFilter,
  isTagFolderFilter,
  parseFilter,
  sourceName,
  tagFilter,
  tagFolderFilter,
} from './filter-kinds'
import {
  countByFolder,
  type FolderPath,
  getTagFolderHierarchy,
  isTagFolderMode,
  joinPath,
  nearestFolder,
  type TagFolder,
} from './tag-folders'

interface DocumentsFiltersState {
  readonly filters: Filters
  readonly sortBy: DocumentSort
  readonly deletedSortBy: DocumentSort
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentsFilters?: DocumentsFiltersState
  }
}

const INITIAL_STATE: DocumentsFiltersState = {
  filters: [],
  sortBy: DOCUMENT_SORT_OPTIONS.lastOpenedDesc,
  deletedSortBy: DOCUMENT_SORT_OPTIONS.deletedDesc,
}

const filtersSlice = defineStore(store, {
  key: 'documentsFilters',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const { filters, sortBy, deletedSortBy } = likeStart(INITIAL_STATE, stored)
      return {
        filters: soundItems(filters, parseFilter),
        sortBy: parseSort(sortBy, INITIAL_STATE.sortBy),
        deletedSortBy: parseSort(deletedSortBy, INITIAL_STATE.deletedSortBy),
      }
    },
  },
  reach: 'windows',
})

export const setDocumentFilters = filtersSlice.defineSetterAction('setDocumentFilters', 'filters')
export const setDocumentSortBy = filtersSlice.defineSetterAction('setDocumentSortBy', 'sortBy')
const setDeletedDocumentSortBy = filtersSlice.defineSetterAction('setDeletedDocumentSortBy', 'deletedSortBy')

const effectiveFilters = memoizeLast(
  (stored: Filters, hierarchy: TagFolder | null, tags: readonly string[]): Filters => {
    // A tag that no document has any more can't be switched off either.
    const left = stored.filter((filter) => !isTagFilter(filter) || tags.includes(filter.args[0]))
    // A folder says nothing of where its documents are.
    const filters: Filters = left.every(isTagFolderFilter) ? [...left, DOCUMENT_FILTERS.all] : left
    if (hasDeletedFilter(filters)) return filters
    if (!hierarchy) return filters.filter((filter) => !isTagFolderFilter(filter))
    const [folder] = filters.filter(isTagFolderFilter)
    // The folder may have been deleted since, here or elsewhere.
    const path = nearestFolder(hierarchy, folder?.args[0] ?? [])
    return [tagFolderFilter(path), ...filters.filter((filter) => !isTagFolderFilter(filter))]
  },
)

/** Those that hold now: what is kept also knows the folder of a mode that is off. */
export const getDocumentFilters = (state: RootState): Filters =>
  effectiveFilters(
    filtersSlice.getState(state).filters,
    isTagFolderMode(state) ? getTagFolderHierarchy(state) : null,
    getAllTags(state),
  )

export const isTrashView = (state: RootState): boolean => hasDeletedFilter(getDocumentFilters(state))

export const getDocumentSort = (state: RootState): DocumentSort => {
  const { sortBy, deletedSortBy } = filtersSlice.getState(state)
  return isTrashView(state) ? deletedSortBy : sortBy
}

export function setDocumentSortAction(sort: DocumentSort): void {
  if (isTrashView(store.getState())) setDeletedDocumentSortBy(sort)
  else setDocumentSortBy(sort)
}

type Entries = Readonly<Record<string, DocumentRecord>>

const nameOf = ({ key, args }: DocumentsFilter): string => `${key} ${args[0]}`

const PLACES = Object.values(DOCUMENT_FILTERS).filter(({ key }) => key !== 'external')

type Counts = ReadonlyMap<string, number>

/** Every count that the filters show, and all tags, in one pass over the documents */
const countAll = memoizeLast((entries: Entries, currentUserId: string) => {
  const matches = documentMatchesFilter({ currentUserId, tagFolderHierarchy: {} })
  const places = PLACES.map((filter) => ({ name: nameOf(filter), isMatch: matches(filter), count: 0 }))
  const [tags, sources] = [new Map<string, number>(), new Map<string, number>()]
  const count = (counts: Map<string, number>, name: string) => counts.set(name, (counts.get(name) ?? 0) + 1)
  for (const document of Object.values(entries)) {
    for (const place of places) if (place.isMatch(document)) place.count++
    if (document.isVirtual || document.accessRevoked || isDocumentDeleted(document)) continue
    for (const tag of document.tags ?? []) count(tags, tag)
    const source = sourceName(document)
    if (source) count(sources, source)
  }
  return { places: new Map(places.map(({ name, count: total }) => [name, total])), tags, sources }
})

/** For filters that stand by themselves; how much a folder holds depends on what else is chosen. */
export function countMatchingDocuments(filter: DocumentsFilter, entries: Entries, currentUserId: string): number {
  const { places, tags, sources } = countAll(entries, currentUserId)
  const name = String(filter.args[0])
  const find = (counts: Counts, key: string) => counts.get(key) ?? 0
  if (isTagFilter(filter)) return find(tags, name)
  return filter.key === 'external' ? find(sources, name.toLowerCase()) : find(places, nameOf(filter))
}

export const selectMatchingCount =
  (filter: DocumentsFilter) =>
  (state: RootState): number =>
    countMatchingDocuments(filter, getDocumentEntries(state), getCurrentUserId(state))

// ---- folders ----

const NO_PATH: FolderPath = []

/** The folder that is shown; the empty path at home */
export const getFolderPath = (state: RootState): FolderPath =>
  getDocumentFilters(state).find(isTagFolderFilter)?.args[0] ?? NO_PATH

/** Shows a folder: tags that were chosen would hide what is in it. */
export function showFolder(path: FolderPath): void {
  const others = getDocumentFilters(store.getState()).filter(
    (filter) => !isTagFilter(filter) && !isTagFolderFilter(filter) && !isDeletedFilter(filter),
  )
  setDocumentFilters([tagFolderFilter(path), ...others])
}

const countInFolders = memoizeLast(
  (entries: Entries, filters: Filters, currentUserId: string, tagFolderHierarchy: TagFolder) => {
    const others = filters.filter((filter) => !isTagFolderFilter(filter))
    const isMatch = documentMatchesFilters(others, { currentUserId, tagFolderHierarchy })
    return countByFolder(Object.values(entries).filter(isMatch), tagFolderHierarchy)
  },
)

/** What else is chosen holds in folders, too. */
export const selectFolderCount =
  (path: FolderPath) =>
  (state: RootState): number =>
    countInFolders(
      getDocumentEntries(state),
      getDocumentFilters(state),
      getCurrentUserId(state),
      getTagFolderHierarchy(state),
    ).get(joinPath(path)) ?? 0

// ---- tags ----

const TAG_ORDER = new Intl.Collator(undefined, { numeric: true })
const sortTags = (tags: Iterable<string>): string[] => [...tags].sort(TAG_ORDER.compare)

/** The same list as long as the tags are the same */
const allTags = (() => {
  let last: readonly string[] = []
  return memoizeLast((counts: Counts): readonly string[] => {
    const tags = sortTags(counts.keys())
    if (!shallowEqualArrays(tags, last)) last = tags
    return last
  })
})()

/** Of all documents that aren't deleted */
export const getAllTags = (state: RootState): readonly string[] =>
  allTags(countAll(getDocumentEntries(state), getCurrentUserId(state)).tags)

// ---- choosing ----

interface FilterChoice {
  /** Several tags at once */
  readonly isBatch?: boolean
  /** All tags from the last chosen one to this one */
  readonly isShiftSelect?: boolean
}

const without = (filters: Filters, unwanted: Filters): Filters =>
  filters.filter((filter) => !hasFilter(filter)(unwanted))

function tagRange(filters: Filters, clicked: ReturnType<typeof tagFilter>, tags: readonly string[]): Filters {
  const to = tags.indexOf(clicked.args[0])
  const last = filters.findLast(isTagFilter)
  const from = last ? tags.indexOf(last.args[0]) : to
  if (to < 0 || from < 0) return [clicked]
  return tags.slice(Math.min(from, to), Math.max(from, to) + 1).map(tagFilter)
}

/** The filters after one of them was clicked */
export function chooseFilter(
  current: Filters,
  clicked: DocumentsFilter,
  tags: readonly string[],
  { isBatch = false, isShiftSelect = false }: FilterChoice = {},
): Filters {
  const isOn = hasFilter(clicked)(current)
  if (isOn && !isShiftSelect) {
    const isLeft = (filter: DocumentsFilter) => clicked.key !== 'isCloud' || filter.key !== 'sharedByMe'
    const rest = without(current, [clicked]).filter(isLeft)
    return rest.every(isTagFilter) ? [...rest, DOCUMENT_FILTERS.all] : rest
  }
  if (isDeletedFilter(clicked)) return [DOCUMENT_FILTERS.deleted]
  if (isAllFilter(clicked)) return [DOCUMENT_FILTERS.all]
  const filters = current.filter((filter) => !isDeletedFilter(filter))
  if (isTagFilter(clicked)) {
    if (isShiftSelect) {
      const range = tagRange(filters, clicked, tags)
      return isOn ? without(filters, range) : [...filters, ...without(range, filters)]
    }
    return [...filters.filter((filter) => !(isBatch ? isAllFilter(filter) : isTagFilter(filter))), clicked]
  }
  const shared = clicked.key === 'sharedByMe' ? [DOCUMENT_FILTERS.cloud] : []
  return [...filters.filter(isTagFilter), ...shared, clicked]
}

export function selectDocumentFilterAction(filter: DocumentsFilter, choice?: FilterChoice): void {
  const state = store.getState()
  setDocumentFilters(chooseFilter(getDocumentFilters(state), filter, getAllTags(state), choice))
}

/** A tag that is given again later filters nothing by itself. */
export function forgetFiltersOfTags(tags: readonly string[]): void {
  const state = store.getState()
  const gone = tags.filter((tag) => !getAllTags(state).includes(tag)).map(tagFilter)
  const { filters } = filtersSlice.getState(state)
  const left = without(filters, gone)
  if (left.length < filters.length) setDocumentFilters(left)
}

/** For what a filter shows besides the presets: each drive or service that a document came from */
export const selectSourceTypes = memoizeLast((entries: Entries): readonly string[] =>
  uniqueValues(Object.values(entries).flatMap(({ fileSource }) => fileSource?.integrationPlatformType ?? [])),
)

// ---- back to what was deleted ----

declare module '@/core/store/ui-state' {
  interface UiState {
    /** What the list is to select as soon as it shows */
    pendingSelectionIds?: readonly string[] | undefined
    /** What the list of documents shows, while it is on the screen */
    listedIds?: readonly string[] | undefined
  }
}

registerUiValue('pendingSelectionIds', undefined, { persist: false, reach: 'window' })
registerUiValue('listedIds', undefined, { persist: false, reach: 'window' })

/** Leads to the trash, where these documents are selected. */
export function showInTrash(documentIds: readonly string[]): void {
  setDocumentFilters([DOCUMENT_FILTERS.deleted])
  uiSet('pendingSelectionIds', documentIds)
}
