import { beforeEach, expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { downloadBlob } from '@/core/files/downloads'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { setAnnotation } from '@/documents/annotations/collection'
import { type DocumentHandle, getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { deletePageAction } from '@/documents/operations/page-operations'
import { addBookmark } from '@/documents/store/bookmarks'
import { setDocument } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { openDocumentFromBuffer, sdkGetDocumentBookmarks } from '@/documents/worker/pdf-worker-client'
import { showElsewhere } from '@/engine/other-viewer'
import { downloadDocuments } from './download'

vi.mock('@/core/files/downloads', () => ({ downloadBlob: vi.fn() }))

const REST = Array<number>(28).fill(1)

let documentKey: DocumentKey
let document: DocumentHandle
let pages: readonly PageKey[]

const draw = (pageKey: PageKey | undefined) =>
  pageKey && setWholeState(setAnnotation(getState(), pageKey, normalizeAnnotation({ type: 'rectangle' })))
const copy = () => vi.mocked(downloadBlob).mock.lastCall?.[0] ?? new Blob()
const countMarkups = async () => (await showElsewhere(copy())).pages.map(({ annotationCount }) => annotationCount)

beforeEach(async () => {
  documentKey = { documentId: newId() }
  // The second page has a markup of its own.
  const square = '/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 9 9]>>]'
  await keepFile(documentKey.documentId, [{}, { entries: square }, ...Array(28).fill({})])
  setDocument({ id: documentKey.documentId, title: 'Plan.pdf' })
  document = getDocumentHandle(documentKey)
  await document.initPromise
  pages = getDocumentPages(documentKey.documentId)(getState()).map((page) => pageKeyOf(documentKey, page))
  for (const page of pages) draw(page)
})

test('a copy has the markups of pages that were never in view, and no bookmarks of deleted ones', async () => {
  for (const [index, pageId] of ['deleted', pages[1]?.pageId ?? ''].entries()) {
    addBookmark({ ...documentKey, id: `${index}`, title: `${index}`, pageId, parent: null, index })
  }
  await downloadDocuments([document.id])
  expect(downloadBlob).toHaveBeenCalledWith(expect.any(Blob), 'Plan.pdf')
  expect(await countMarkups()).toEqual([1, 2, ...REST])
  const opened = await openDocumentFromBuffer(await copy().arrayBuffer())
  expect(await sdkGetDocumentBookmarks(opened)).toMatchObject([{ title: '1', pageNumber: 2 }])
})

test('markups stay with their pages when one is deleted meanwhile', async () => {
  for (let i = 0; i < 3; i++) draw(pages[0])
  const saved = downloadDocuments([document.id])
  if (pages[0]) await dispatch(deletePageAction(pages[0], document))
  await saved
  expect([
    [4, 2, ...REST],
    [2, ...REST],
  ]).toContainEqual(await countMarkups())
})
