import { beforeEach, expect, test } from 'vitest'
import { getState } from '@/core/store/access'
import {
  chooseFilter,
  countMatchingDocuments,
  forgetFiltersOfTags,
  getDocumentFilters,
  getDocumentSort,
  setDocumentFilters,
  setDocumentSortAction,
} from './document-filters'
import type { DocumentRecord } from './document-records'
import { DOCUMENT_SORT_OPTIONS } from './document-sorting'
import { addDocuments, changeDocuments, documentsSlice, getDocumentEntries } from './documents-slice'
import { DOCUMENT_FILTERS, type DocumentsFilter, documentMatchesFilters, tagFilter } from './filter-kinds'

const { all, cloud, local, sharedByMe, sharedWithMe, googledrive, deleted } = DOCUMENT_FILTERS
const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(tagFilter) as [
  DocumentsFilter,
  DocumentsFilter,
  DocumentsFilter,
  DocumentsFilter,
]
const TAGS = ['a', 'b', 'c', 'd']

test.each<[string, readonly DocumentsFilter[], DocumentsFilter, object, readonly DocumentsFilter[]]>([
  ['shared ones are in the cloud', [a, all], sharedByMe, {}, [a, cloud, sharedByMe]],
  ['a place takes the place of another', [a, cloud, sharedByMe], local, {}, [a, local]],
  ['without the cloud nothing is shared', [cloud, sharedByMe], cloud, {}, [all]],
  ['the trash stands alone', [a, cloud], deleted, {}, [deleted]],
  ['and is left by any other', [deleted], b, {}, [b]],
  ['a tag takes the place of another', [all, a], b, {}, [all, b]],
  ['keys choose several', [all, a], b, { isBatch: true }, [a, b]],
  ['a range begins at the last tag', [b], d, { isShiftSelect: true }, [b, c, d]],
  ['and is taken back from there', [b, c, d], d, { isShiftSelect: true }, [b, c]],
])('%s', (_, current, clicked, choice, expected) => {
  expect(chooseFilter(current, clicked, TAGS, choice)).toEqual(expected)
})

const record = (id: string, fields: Partial<DocumentRecord> = {}): DocumentRecord => ({ id, title: id, ...fields })
const DOCUMENTS = [
  record('local'),
  record('mine', { isCloud: true, ownerId: 'me', userCount: 2, tags: ['a'] }),
  record('theirs', { isCloud: true, ownerId: 'you', userCount: 2, tags: ['b'] }),
  record('drive', {
    isCloud: true,
    ownerId: 'me',
    userCount: 1,
    fileSource: { name: 'googleDrive' },
    tags: ['a', 'b'],
  }),
  record('gone', { isCloud: true, ownerId: 'me', deletedAt: 1, tags: ['a'] }),
  record('combined', { isVirtual: true }),
]

beforeEach(() => {
  documentsSlice.resetToInitialState()
  addDocuments(DOCUMENTS)
  setDocumentFilters([])
})

test.each([
  [[all], 'local mine theirs drive'],
  [[local], 'local'],
  [[cloud, sharedByMe], 'mine'],
  [[cloud, sharedWithMe], 'theirs'],
  [[googledrive], 'drive'],
  [[deleted], 'gone'],
  [[a, b, cloud], 'mine theirs drive'],
  [[a, sharedByMe], 'mine'],
])('%j shows %s', (filters: readonly DocumentsFilter[], expected) => {
  const isMatch = documentMatchesFilters(filters, { currentUserId: 'me', tagFolderHierarchy: {} })
  expect(
    DOCUMENTS.filter(isMatch)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(expected)
  const [single] = filters
  if (filters.length > 1 || !single) return
  expect(countMatchingDocuments(single, getDocumentEntries(getState()), 'me')).toBe(expected.split(' ').length)
})

test('a tag that no document has any more filters nothing', () => {
  setDocumentFilters([cloud, b])
  const tagged = DOCUMENTS.filter(({ tags }) => tags?.includes('b'))
  changeDocuments(Object.fromEntries(tagged.map(({ id }) => [id, { tags: [] }])))
  expect(getDocumentFilters(getState())).toEqual([cloud])
  forgetFiltersOfTags(['b'])
  changeDocuments(Object.fromEntries(tagged.map(({ id, tags }) => [id, { tags }])))
  expect(getDocumentFilters(getState())).toEqual([cloud])
})

test('the trash has an order of its own', () => {
  setDocumentFilters([deleted])
  setDocumentSortAction(DOCUMENT_SORT_OPTIONS.nameAsc)
  expect(getDocumentSort(getState()).value).toBe('nameAsc')
  setDocumentFilters([])
  expect(getDocumentSort(getState()).value).toBe('lastOpenedDesc')
})
