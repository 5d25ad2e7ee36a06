import { useEffect, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { fetchWholeIfCloud, wholeDocuments } from '@/documents/operations/cloud-documents'
import { catchUpWhenConnected } from '@/sync/live-hub'
import { Loading } from '@/ui/kit/loading'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** Further markups will come into the list. */
    isMarkupListLoading?: boolean
  }
}

registerUiValue('isMarkupListLoading', false, { persist: false, reach: 'window' })

/** Beside the panel's title, which stands outside of the list */
export const ListProgress = () =>
  useStoreSelector(selectUiValue('isMarkupListLoading')) && (
    <Loading role="status" aria-label="Loading markups" width={14} className="text-fore-200" />
  )

export function useShownProgress(isLoading: boolean): void {
  useEffect(() => {
    uiSet('isMarkupListLoading', isLoading)
    return () => uiSet('isMarkupListLoading', false)
  }, [isLoading])
}

/** Fetches what others drew, also on pages that were never shown here. Answers what has become of that. */
export function useWholeDocument(documentId: string): 'loading' | 'whole' | 'incomplete' {
  const [fetched, setFetched] = useState(wholeDocuments.has(documentId) ? { documentId, isWhole: true } : undefined)
  useEffect(() => {
    let isWanted = true
    const end = (isWhole: boolean) => isWanted && setFetched({ documentId, isWhole })
    const stop = catchUpWhenConnected(() => {
      if (wholeDocuments.has(documentId)) return end(true)
      fetchWholeIfCloud(documentId).then(
        () => end(true),
        (failure) => {
          console.warn('Fetching the markups of a document failed', failure)
          end(false)
        },
      )
    })
    return () => {
      isWanted = false
      stop()
    }
  }, [documentId])
  if (fetched?.documentId !== documentId) return 'loading'
  return fetched.isWhole ? 'whole' : 'incomplete'
}
