import { isGuestUserId } from '@/core/user/current-user'
import {
  DOCUMENT_FILTERS,
  type DocumentsFilter,
  hasDeletedFilter,
  hasFilter,
  isTagFilter,
} from '@/documents/store/filter-kinds'

/** Why the list shows no documents */
export type DashboardStatus =
  | 'empty'
  | 'loading'
  | 'guestCloud'
  | 'noCloudDoc'
  | 'noSharedByMe'
  | 'noSharedWithMe'
  | 'noLocalDoc'
  | 'noResults'
  | 'noDeletedDoc'

type Filters = readonly DocumentsFilter[]

const hasPlainFilter = (filters: Filters, ...wanted: DocumentsFilter[]): boolean =>
  !filters.some(isTagFilter) && wanted.some((filter) => hasFilter(filter)(filters))

interface StatusInputs {
  /** Of all documents that could be listed */
  readonly count: number
  readonly isSearching: boolean
  readonly filters: Filters
  readonly fetchStatus: 'inProgress' | 'success' | 'failed' | null
  /** Of the documents that are shown */
  readonly shownCount: number
  readonly currentUserId: string
  /** Nothing is known of the trash yet. */
  readonly isDeletedListPending: boolean
  readonly isAnonymous: boolean
}

/** Nothing, while there are documents to show. */
export function getDashboardStatus({
  count,
  isSearching,
  filters,
  fetchStatus,
  shownCount,
  currentUserId,
  isDeletedListPending,
  isAnonymous,
}: StatusInputs): DashboardStatus | undefined {
  const isEmpty = shownCount === 0
  if (hasDeletedFilter(filters)) {
    if (isAnonymous) return 'guestCloud'
    if (!isEmpty) return undefined
    if (isDeletedListPending) return 'loading'
    return isSearching ? 'noResults' : 'noDeletedDoc'
  }
  const { cloud, local, sharedByMe, sharedWithMe } = DOCUMENT_FILTERS
  const isGuest = isGuestUserId(currentUserId)
  const isCloudView = hasPlainFilter(filters, cloud, sharedByMe, sharedWithMe)
  if (isGuest && isCloudView) return 'guestCloud'
  if (count === 0 && !isGuest && (fetchStatus === null || fetchStatus === 'inProgress')) return 'loading'
  if (count === 0 && !isCloudView && !hasPlainFilter(filters, local)) return 'empty'
  if (!isEmpty) return undefined
  if (isSearching) return 'noResults'
  if (filters.length === 1 && hasPlainFilter(filters, cloud)) return 'noCloudDoc'
  if (hasPlainFilter(filters, sharedByMe)) return 'noSharedByMe'
  if (hasPlainFilter(filters, sharedWithMe)) return 'noSharedWithMe'
  return hasPlainFilter(filters, local) ? 'noLocalDoc' : 'noResults'
}
