import { isPlainObject } from '@/core/values/records'

const SORTED_FIELDS = {
  deleted: ['Deleted date', 'old to new', 'new to old'],
  name: ['Name', 'a to z', 'z to a'],
  location: ['Location name', 'a to z', 'z to a'],
  author: ['Author name', 'a to z', 'z to a'],
  lastOpened: ['Last opened date', 'old to new', 'new to old'],
  created: ['Created date', 'old to new', 'new to old'],
  updated: ['Last modified', 'old to new', 'new to old'],
  updatedByMeAt: ['Last modified by me', 'old to new', 'new to old'],
  pages: ['Page count', 'small to large', 'large to small'],
} as const

export type SortedField = keyof typeof SORTED_FIELDS
export type DocumentSortKey = `${SortedField}${'Asc' | 'Desc'}`

export interface DocumentSort {
  readonly sortConfig: 'asc' | 'desc'
  readonly value: DocumentSortKey
}

const FIELDS = Object.keys(SORTED_FIELDS) as SortedField[]

const ALL_SORT_KEYS = FIELDS.flatMap((field) => [`${field}Asc`, `${field}Desc`] as const)
const DOCUMENT_SORT_KEYS = ALL_SORT_KEYS.filter((key) => !key.startsWith('deleted'))
/** In the trash, documents are also sorted by when they came there. */
export const getSortKeys = (isTrash: boolean): readonly DocumentSortKey[] =>
  isTrash ? ALL_SORT_KEYS : DOCUMENT_SORT_KEYS

const byKey = <T>(make: (field: SortedField, isAscending: boolean) => T) =>
  Object.fromEntries(
    FIELDS.flatMap((field) => [
      [`${field}Asc`, make(field, true)],
      [`${field}Desc`, make(field, false)],
    ]),
  ) as Readonly<Record<DocumentSortKey, T>>

export const DOCUMENT_SORT_OPTIONS: Readonly<Record<DocumentSortKey, DocumentSort>> = byKey((field, isAscending) => ({
  sortConfig: isAscending ? 'asc' : 'desc',
  value: `${field}${isAscending ? 'Asc' : 'Desc'}`,
}))

export const SORT_LABELS = byKey((field, isAscending) => {
  const [title, ascending, descending] = SORTED_FIELDS[field]
  return { title, subtitle: isAscending ? ascending : descending }
})

export const parseSort = (stored: unknown, otherwise: DocumentSort): DocumentSort => {
  const value = isPlainObject(stored) ? String(stored.value) : ''
  return Object.hasOwn(DOCUMENT_SORT_OPTIONS, value) ? DOCUMENT_SORT_OPTIONS[value as DocumentSortKey] : otherwise
}
