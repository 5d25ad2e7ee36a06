import { beforeEach, expect, test } from 'vitest'
import { updateUserSettingsAction } from '@/account/settings-changes'
import { dispatch, getState } from '@/core/store/access'
import { uiSet } from '@/core/store/ui-state'
import { setFeatureFlag } from '@/core/user/feature-flags'
import {
  getDocumentFilters,
  getFolderPath,
  selectDocumentFilterAction,
  selectFolderCount,
  setDocumentFilters,
  showFolder,
} from './document-filters'
import { addDocuments } from './documents-slice'
import { DOCUMENT_FILTERS, documentMatchesFilters, hasFilter } from './filter-kinds'
import { removeTagFolderAction, restoreTagFolderAction } from './tag-folders'

const DOCUMENTS = [
  { id: 'home', tags: ['c'] },
  { id: 'outer', tags: ['a'] },
  { id: 'inner', tags: ['a', 'b'] },
  { id: 'untagged' },
]

beforeEach(async () => {
  addDocuments(DOCUMENTS)
  setFeatureFlag({ flagKey: 'tagFolders', value: true })
  uiSet('dashboardMode', 'tag-group')
  await dispatch(updateUserSettingsAction({ tagFolderHierarchy: {} }))
  restoreTagFolderAction(['a', 'b'])
})
const shown = () => {
  const context = { currentUserId: 'me', tagFolderHierarchy: { a: { b: {} } } }
  return DOCUMENTS.filter(documentMatchesFilters(getDocumentFilters(getState()), context)).map(({ id }) => id)
}

test('a folder shows what is in none further down, and counts that, too', () => {
  expect(shown()).toEqual(['home', 'untagged'])
  showFolder(['a'])
  expect(shown()).toEqual(['outer'])
  expect(selectFolderCount(['a'])(getState())).toBe(2)
  showFolder(['a', 'b'])
  expect(shown()).toEqual(['inner'])
})

test('a deleted folder leads to the one that it was in, and comes back with all that it had', () => {
  showFolder(['a', 'b'])
  const folder = removeTagFolderAction(['a'])
  expect(getFolderPath(getState())).toEqual([])
  restoreTagFolderAction(['a'], folder)
  expect(getFolderPath(getState())).toEqual(['a', 'b'])
})

test('tags as they are know no folder', () => {
  showFolder(['a'])
  uiSet('dashboardMode', 'tag')
  expect(getDocumentFilters(getState())).toEqual([DOCUMENT_FILTERS.all])
})

test.each([
  ['after a second click on it', () => selectDocumentFilterAction(DOCUMENT_FILTERS.all)],
  ['coming from the trash', () => setDocumentFilters([DOCUMENT_FILTERS.deleted])],
])('a folder shows files of all places, %s', (_, leave) => {
  addDocuments([
    { id: 'gone', deletedAt: 1 },
    { id: 'combined', isVirtual: true },
    { id: 'revoked', accessRevoked: true },
  ])
  showFolder([])
  leave()
  showFolder([])
  expect(hasFilter(DOCUMENT_FILTERS.all)(getDocumentFilters(getState()))).toBe(true)
  expect(selectFolderCount([])(getState())).toBe(DOCUMENTS.length)
})
