import { expect, test } from 'vitest'
import { DOCUMENT_FILTERS, tagFilter } from '@/documents/store/filter-kinds'
import { getDashboardStatus } from './dashboard-status'

const { all, cloud, local, sharedByMe, deleted } = DOCUMENT_FILTERS
const READY = {
  count: 0,
  isSearching: false,
  filters: [all],
  fetchStatus: 'success',
  shownCount: 0,
  currentUserId: 'me',
  isDeletedListPending: false,
  isAnonymous: false,
} as const

test.each([
  ['empty', {}],
  ['loading', { fetchStatus: null }],
  ['empty', { fetchStatus: null, currentUserId: 'guest' }],
  ['guestCloud', { filters: [cloud], currentUserId: 'guest', count: 2 }],
  ['noCloudDoc', { filters: [cloud] }],
  ['noSharedByMe', { filters: [cloud, sharedByMe] }],
  ['noLocalDoc', { filters: [local], count: 2 }],
  ['noResults', { filters: [cloud, tagFilter('a')], count: 2 }],
  ['noResults', { count: 2, isSearching: true }],
  ['noDeletedDoc', { filters: [deleted] }],
  ['loading', { filters: [deleted], isDeletedListPending: true }],
  ['guestCloud', { filters: [deleted], isAnonymous: true }],
  [undefined, { count: 2, shownCount: 1 }],
] as const)('%s for %j', (expected, inputs) => {
  expect(getDashboardStatus({ ...READY, ...inputs })).toBe(expected)
})
