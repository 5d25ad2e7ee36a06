import { useEffect, useMemo } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { memoizeLast } from '@/core/async/calls'
import { useWindowEvent } from '@/core/hooks/effects'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId, isGuestUserId } from '@/core/user/current-user'
import { shallowEqualArrays } from '@/core/values/lists'
import { usePageViewAnalytics } from '@/document-actions/page-views'
import { fetchDocumentsAction } from '@/documents/operations/document-fetching'
import { fetchDeletedDocumentsAction } from '@/documents/operations/trash'
import { getDocumentFilters, getDocumentSort, isTrashView } from '@/documents/store/document-filters'
import { type DocumentRecord, isListable } from '@/documents/store/document-records'
import { matchesSearch } from '@/documents/store/document-search'
import type { DocumentSortKey } from '@/documents/store/document-sorting'
import {
  countListedDocuments,
  getDocumentEntries,
  getDocumentsFetchStatus,
  isDeletedListPending,
} from '@/documents/store/documents-slice'
import { type DocumentsFilter, documentMatchesFilters, hasDeletedFilter } from '@/documents/store/filter-kinds'
import { getTagFolderHierarchy, type TagFolder } from '@/documents/store/tag-folders'
import { forgetMessage, messageError } from '@/ui/toasts/toasts-slice'
import { type DashboardStatus, getDashboardStatus } from '../empty-states/dashboard-status'
import { sortDocuments } from './document-order'

/** What the user looks at: the trash or all others */
export const refreshDocumentListAction = (): Promise<void> =>
  isTrashView(getState()) ? fetchDeletedDocumentsAction({ force: true }) : fetchDocumentsAction({ force: true })

type Entries = Readonly<Record<string, DocumentRecord>>

interface ListChoice {
  readonly entries: Entries
  readonly order: DocumentSortKey
  readonly text: string
  readonly filters: readonly DocumentsFilter[]
  readonly currentUserId: string
  readonly tagFolderHierarchy: TagFolder
}

/** Sorting takes longest, so it isn't done again for each letter that is typed. */
function createDocumentListSelector() {
  const sorted = memoizeLast((entries: Entries, order: DocumentSortKey) =>
    sortDocuments(Object.values(entries).filter(isListable), order),
  )
  let last: readonly string[] = []
  return ({ entries, order, text, filters, ...context }: ListChoice): readonly string[] => {
    const wanted = sorted(entries, order).filter(documentMatchesFilters(filters, context))
    const found = text ? wanted.filter(matchesSearch(text)) : wanted
    const ids = found.map(({ id }) => id)
    if (!shallowEqualArrays(ids, last)) last = ids
    return last
  }
}

const NOT_FETCHED = 'list of documents'

function useFetchedLists(filters: readonly DocumentsFilter[]): void {
  const currentUserId = useStoreSelector(getCurrentUserId)
  const fetchStatus = useStoreSelector(getDocumentsFetchStatus)
  useEffect(() => {
    if (!isGuestUserId(currentUserId)) void fetchDocumentsAction()
  }, [currentUserId])
  useEffect(() => {
    if (!isGuestUserId(currentUserId)) void fetchDeletedDocumentsAction({ force: hasDeletedFilter(filters) })
  }, [currentUserId, filters])
  useEffect(() => {
    if (fetchStatus === 'failed') messageError('Could not retrieve cloud documents', { messageId: NOT_FETCHED })
    if (fetchStatus === 'success') forgetMessage(NOT_FETCHED)
  }, [fetchStatus])
  useWindowEvent('online', () => {
    if (getDocumentsFetchStatus(getState()) === 'failed') void fetchDocumentsAction({ force: true })
  })
}

export interface DocumentListModel {
  /** In their order, as the search and the filters leave them */
  readonly documentIds: readonly string[]
  readonly documentsStatus: DashboardStatus | undefined
  readonly filters: readonly DocumentsFilter[]
  readonly currentUserId: string
}

const selectSortKey = (state: RootState) => getDocumentSort(state).value

/** The documents that match a search, in the view that is chosen */
export function useDocumentList(text: string): DocumentListModel {
  const entries = useStoreSelector(getDocumentEntries)
  const order = useStoreSelector(selectSortKey)
  const filters = useStoreSelector(getDocumentFilters)
  const currentUserId = useStoreSelector(getCurrentUserId)
  const tagFolderHierarchy = useStoreSelector(getTagFolderHierarchy)
  const fetchStatus = useStoreSelector(getDocumentsFetchStatus)
  const isTrashPending = useStoreSelector(isDeletedListPending)
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  const select = useMemo(createDocumentListSelector, [])
  const documentIds = useMemo(
    () => select({ entries, order, text, filters, currentUserId, tagFolderHierarchy }),
    [select, entries, order, text, filters, currentUserId, tagFolderHierarchy],
  )
  useFetchedLists(filters)
  usePageViewAnalytics('QuilloryPDF.PageView.Dashboard')
  const documentsStatus = getDashboardStatus({
    count: countListedDocuments(entries).all,
    isSearching: text !== '',
    filters,
    fetchStatus,
    shownCount: documentIds.length,
    currentUserId,
    isDeletedListPending: isTrashPending,
    isAnonymous,
  })
  return { documentIds, documentsStatus, filters, currentUserId }
}
