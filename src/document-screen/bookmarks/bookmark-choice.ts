import { callIfFunction } from '@/core/hooks/callbacks'
import { setSetter } from '@/core/hooks/state'
import { getState, useStoreSelector } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { type BookmarkRecord, getBookmark } from '@/documents/store/bookmarks'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import type { BookmarkPlace } from './bookmark-tree'

/** What the dialog is asked for: a new bookmark in a place, or changes to one */
export type BookmarkRequest = BookmarkPlace | { readonly bookmarkId: string }

declare module '@/core/store/ui-state' {
  interface UiState {
    /** The one that was gone to last. The panel's header and its list share it. */
    selectedBookmarkId?: string | null
    bookmarkRequest?: BookmarkRequest | null
    /** Whose children are shown. On phones, the panel closes whenever somebody goes back to reading. */
    openBookmarkIds?: readonly string[]
  }
}

registerUiValue('selectedBookmarkId', null, { persist: false, reach: 'window' })
registerUiValue('bookmarkRequest', null, { persist: false, reach: 'window' })
registerUiValue('openBookmarkIds', [], { persist: false, reach: 'window' })

export const selectBookmark = (id: string | null): void => uiSet('selectedBookmarkId', id)
export const requestBookmark = (request: BookmarkRequest | null): void => uiSet('bookmarkRequest', request)

export const setOpenBookmarks = setSetter<string>((change) => {
  const open = new Set(selectUiValue('openBookmarkIds')(getState()))
  uiSet('openBookmarkIds', [...callIfFunction(change, open)])
})

export function useSelectedBookmark({ documentId }: DocumentKey): BookmarkRecord | undefined {
  const id = useStoreSelector(selectUiValue('selectedBookmarkId')) ?? ''
  return useStoreSelector(getBookmark(documentId, id))
}

export const useCanEditBookmarks = (documentKey: DocumentKey): boolean =>
  can('document/markup', useStoreSelector(getDocumentRole(documentKey)))
