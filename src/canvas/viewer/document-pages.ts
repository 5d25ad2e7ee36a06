import { UnexpectedError } from '@/core/errors'
import { getState, useStoreSelector } from '@/core/store/access'
import { type DocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getDocumentPageIds, getPageAtIndex } from '@/documents/store/pages-slice'
import { isDataOffloaded } from '@/documents/worker/open-documents'

/** 0 without a document, and while its pages are not in memory */
export const usePageCountOfKey = (documentKey: DocumentKey | null | undefined): number =>
  useStoreSelector((state) =>
    documentKey && !isDataOffloaded(documentKey)(state) ? getDocumentPageIds(documentKey)(state).length : 0,
  )

declare global {
  interface Window {
    /** Of the document on the screen */
    currentDocumentKey?: DocumentKey
  }
}

/** For the browser's console: the markups of a page of the document on the screen */
function getCurrentDocumentPageAnnotations(index: number) {
  const documentKey = window.currentDocumentKey
  const page = documentKey && getPageAtIndex(documentKey.documentId, index)(getState())
  UnexpectedError.assert(page, 'There is no such page', { index })
  return getPageAnnotationMap(getState(), pageKeyOf(documentKey, page))
}

export function showDocumentToConsole(documentKey: DocumentKey): void {
  window.currentDocumentKey = documentKey
  Object.assign(window, { _getCurrentDocumentPageAnnotations: getCurrentDocumentPageAnnotations })
}
