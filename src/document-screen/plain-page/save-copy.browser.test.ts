/*
 * Checks that saveCopy writes the store's markups next to those already in the file, and drops
 * bookmarks whose page is gone. The test keeps a file of two pages, adds a rectangle to each and
 * two bookmarks, and saves. The blob handed to the mocked downloadBlob is then read twice: by
 * showElsewhere for the markups and by openDocumentFromBuffer for the bookmarks.
 */
import { expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { pageKeyOf } from '@/core/document-keys'
import { downloadBlob } from '@/core/downloads'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setAnnotation } from '@/documents/annotations/collection'
import { addBookmark } from '@/documents/bookmarks'
import { getDocumentPageIds, getDocumentPages } from '@/documents/pages/pages-slice'
import { keepFile } from '@/documents/sample-document'
import { setDocument } from '@/documents/store/documents-slice'
import { getDocumentHandle } from '@/documents/worker/document-handle'
import { openDocumentFromBuffer, sdkGetDocumentBookmarks } from '@/documents/worker/pdf-worker-client'
import { showElsewhere } from '@/engine/other-viewer'
import { saveCopy } from './save-copy'

vi.mock('@/core/downloads', () => ({ downloadBlob: vi.fn() }))

test('a copy has the markups of pages that were never in view, and no bookmarks of deleted ones', async () => {
  const documentKey = { documentId: 'plan' }
  const ofFile = '/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 9 9]>>]'
  await keepFile(documentKey.documentId, [{}, { entries: ofFile }])
  setDocument({ id: documentKey.documentId, title: 'Plan.pdf' })
  const document = getDocumentHandle(documentKey)
  // The loop below takes the pages from the store, so the handle has to be ready first.
  await document.initPromise
  for (const page of getDocumentPages(documentKey.documentId)(getState())) {
    // The state is read anew in each round, so the second markup is added to a state that has the
    // first.
    setWholeState(setAnnotation(getState(), pageKeyOf(documentKey, page), normalizeAnnotation({ type: 'rectangle' })))
  }
  // Bookmark 0 points to a page that doesn't exist, bookmark 1 to the second page.
  for (const [index, pageId] of ['deleted', getDocumentPageIds(documentKey)(getState())[1] ?? ''].entries()) {
    addBookmark({ ...documentKey, id: `${index}`, title: `${index}`, pageId, parent: null, index })
  }
  await saveCopy(document)
  expect(downloadBlob).toHaveBeenCalledWith(expect.any(Blob), 'Plan-copy.pdf')
  const [copy] = vi.mocked(downloadBlob).mock.lastCall ?? []
  // The first page has only the added rectangle; the second has the file's square as well.
  expect((await showElsewhere(copy ?? new Blob())).pages.map(({ annotationCount }) => annotationCount)).toEqual([1, 2])
  const opened = await openDocumentFromBuffer(await (copy ?? new Blob()).arrayBuffer())
  expect(await sdkGetDocumentBookmarks(opened)).toMatchObject([{ title: '1', pageNumber: 2 }])
})
