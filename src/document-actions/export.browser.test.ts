import { createElement } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { createDeferred } from '@/core/async/calls'
import { downloadBlob } from '@/core/files/downloads'
import { standInPhone } from '@/core/platform/stand-in-hosts'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { setAnnotation } from '@/documents/annotations/collection'
import { type DocumentHandle, getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { deletePageAction } from '@/documents/operations/page-operations'
import { addBookmarks } from '@/documents/store/bookmarks'
import { addDocument } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { changePagesInTurn } from '@/documents/worker/page-turns'
import { openDocumentFromBuffer, sdkGetDocumentBookmarks } from '@/documents/worker/pdf-worker-client'
import { showElsewhere } from '@/engine/other-viewer'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { getMessage, getMessagesList } from '@/ui/toasts/toasts-slice'
import { downloadDocuments, shareDocumentFile } from './download'

vi.mock(import('@/core/files/downloads'), async (load) => ({ ...(await load()), downloadBlob: vi.fn() }))

const REST = Array<number>(28).fill(1)

let documentKey: DocumentKey
let document: DocumentHandle
let pages: readonly PageKey[]

const draw = (pageKey: PageKey | undefined) =>
  pageKey && setWholeState(setAnnotation(getState(), pageKey, normalizeAnnotation({ type: 'rectangle' })))
const copy = () => vi.mocked(downloadBlob).mock.lastCall?.[0] ?? new Blob()
const countMarkups = async () => (await showElsewhere(copy())).pages.map(({ annotationCount }) => annotationCount)
const messages = () => getMessagesList(getState()).map((id) => getMessage(getState(), id)?.children)

beforeEach(async () => {
  documentKey = { documentId: newId() }
  // The second page has a markup of its own.
  const square = '/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 9 9]>>]'
  await keepFile(documentKey.documentId, [{}, { entries: square }, ...Array(28).fill({})])
  addDocument({ id: documentKey.documentId, title: 'Plan.pdf' })
  document = getDocumentHandle(documentKey)
  await document.initPromise
  pages = getDocumentPages(documentKey.documentId)(getState()).map((page) => pageKeyOf(documentKey, page))
  for (const page of pages) draw(page)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a copy has the markups of pages that were never in view, and no bookmarks of deleted ones', async () => {
  for (const [index, pageId] of ['deleted', pages[1]?.pageId ?? ''].entries()) {
    addBookmarks(documentKey.documentId, [
      { ...documentKey, id: `${index}`, title: `${index}`, pageId, parent: null, index },
    ])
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

test('a document without a file fails by name, and the others go on', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const lost = newId()
  addDocument({ id: lost, title: 'Lost.pdf' })
  vi.mocked(downloadBlob).mockClear()
  await downloadDocuments([lost, document.id])
  expect(messages()).toContain(`Failed to export document: Lost.pdf - ${lost}`)
  expect(downloadBlob).toHaveBeenCalledExactlyOnceWith(expect.any(Blob), 'Plan.pdf')
})

test('whoever downloads many documents sees how far it is, and can end it', async () => {
  mount(createElement(Messages))
  const another = createDeferred()
  // The next copy isn't ready yet.
  vi.mocked(downloadBlob)
    .mockReset()
    .mockImplementationOnce(() => {
      void changePagesInTurn(document.id, () => another.promise)
    })
  const saved = downloadDocuments([document.id, document.id, document.id])
  await expect.element(page.getByText('Downloading 2 of 3: "Plan.pdf"')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await saved
  await expect.element(page.getByText('Cancelled: 1 of 3 documents were downloaded.')).toBeVisible()
  another.resolve()
  await changePagesInTurn(document.id, async () => {})
  expect(downloadBlob).toHaveBeenCalledOnce()
})

test('on a phone, a copy counts as saved once the shell has it, and a closed share sheet is no failure', async () => {
  // The original is there already.
  const phone = standInPhone(new Map([['DOCUMENTS/Plan.pdf', 'original']]))
  phone.Share.share.mockRejectedValue(new Error('Share canceled'))
  const failed = `Failed to export document: Plan.pdf - ${document.id}`
  await shareDocumentFile(document.id)
  expect(phone.Share.share).toHaveBeenCalledWith(expect.objectContaining({ url: 'file:///CACHE/Plan.pdf' }))
  expect(messages()).not.toContain(failed)

  vi.spyOn(console, 'error').mockReturnValue()
  phone.Filesystem.writeFile.mockRejectedValueOnce(new Error('No room'))
  await downloadDocuments([document.id])
  expect(messages()).toContain(failed)
  expect(messages()).not.toContain('PDF saved to your Documents')
  await downloadDocuments([document.id])
  expect(messages()).toContain('PDF saved to your Documents')
  expect([...phone.files.keys()]).toEqual(['DOCUMENTS/Plan.pdf', 'CACHE/Plan.pdf', 'DOCUMENTS/Plan (2).pdf'])
  expect(phone.files.get('DOCUMENTS/Plan.pdf')).toBe('original')
})
