import { expect, onTestFinished, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { HttpError, NetworkRequestError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { setWholeState, store } from '@/core/store/store'
import { pageKeyOf } from '@/core/values/document-keys'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { postBookmarkActions } from '@/documents/operations/bookmark-requests'
import { findStoredFile } from '@/documents/storage/browser-storage'
import { addBookmarks } from '@/documents/store/bookmarks'
import { findDocument } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { samplePdf } from '@/engine/sample-pdf'
import { createDocumentRequest } from '@/services/document-requests'
import { explainTooLarge, fileUploadCreate } from '@/services/uploads'
import { findInterruptedUploads, uploadDocumentAction } from './cloud-upload'
import { createLocalDocument, createLocalDocumentHandle } from './local-documents'
import { postBulkAnnotationCommands } from './markup-requests'

vi.mock('./markup-requests', { spy: true })
vi.mock('@/documents/operations/bookmark-requests', { spy: true })
vi.mock('@/documents/storage/browser-storage', { spy: true })
vi.mock('@/services/document-requests', { spy: true })
vi.mock(import('@/services/uploads'), async (load) => ({ ...(await load()), fileUploadCreate: vi.fn() }))

async function newDocument() {
  const file = new File([samplePdf([{}])], 'plan.pdf', { type: 'application/pdf' })
  const { id } = await createLocalDocument({ file }, { withoutNavigation: true })
  return { id, document: createLocalDocumentHandle({ documentKey: { documentId: id } }) }
}

test('whoever draws while a document becomes one of the cloud keeps the pages under the pen', async () => {
  const { id, document } = await newDocument()
  vi.mocked(createDocumentRequest).mockResolvedValue({ documentId: id })
  const seen = new Set<string>()
  const stop = store.subscribe(() => {
    const { isCloud, hasRemoteResources } = findDocument(id) ?? {}
    seen.add(isCloud ? `cloud, with its pages: ${hasRemoteResources}` : 'local')
  })
  await uploadDocumentAction({ id, document })
  stop()
  expect([...seen]).toEqual(['local', 'cloud, with its pages: true'])
})

test('what is drawn, deleted or bookmarked while a document is sent reaches the server, too', async () => {
  const { id, document } = await newDocument()
  vi.mocked(createDocumentRequest).mockResolvedValue({ documentId: id })
  await document.init()
  const [page] = getDocumentPages(id)(getState())
  if (!page) throw new Error('No page')
  const leaveMarkup = (name: string) => {
    const markup = normalizeAnnotation({ id: name, type: 'line', userId: 'me' })
    setWholeState(setPageAnnotations(getState(), pageKeyOf({ documentId: id }, page), { [name]: markup }))
  }
  const leaveBookmark = (name: string) =>
    addBookmarks(id, [{ id: name, documentId: id, pageId: page.id, title: name, parent: null, index: 0 }])

  const sent: string[] = []
  vi.mocked(postBulkAnnotationCommands).mockImplementation(async (_, batches) => {
    const commands = Object.values(batches).flatMap((batch) => batch.commands)
    sent.push(...commands.map(({ commandType, annotId }) => `${commandType} ${annotId}`))
    if (sent.length === 1) leaveMarkup('later line')
    return {}
  })
  vi.mocked(postBookmarkActions).mockImplementation(async (_, bookmarks, action) => {
    sent.push(...bookmarks.map(({ title }) => `${action} ${title}`))
    if (sent.at(-1) === 'Add place') leaveBookmark('later place')
  })
  leaveMarkup('line')
  leaveBookmark('place')
  // The server takes only so much at once.
  vi.mocked(postBulkAnnotationCommands).mockRejectedValueOnce(new HttpError(429, 'Too Many Requests', ''))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }).setTimerTickMode('nextTimerAsync')
  onTestFinished(() => void vi.useRealTimers())
  await uploadDocumentAction({ id, document })
  expect(sent).toEqual([
    'AddAnnot line',
    'AddAnnot later line',
    'DeleteAnnot line',
    'Add place',
    'Delete place',
    'Add later place',
  ])
})

test('an upload goes on by itself after a lost connection, not after a refusal', async () => {
  const { id, document } = await newDocument()
  for (const [failure, interrupted] of [
    [new NetworkRequestError('NETWORK_ERROR'), [id]],
    [new HttpError(413, 'Too large', ''), []],
  ] as const) {
    vi.mocked(fileUploadCreate).mockRejectedValueOnce(failure)
    await expect(uploadDocumentAction({ id, document })).rejects.toBe(failure)
    expect(findInterruptedUploads().map((known) => known.id)).toEqual(interrupted)
  }
})

test('a file that is too large for the server is called so, and none of it is read or sent', async () => {
  const { id, document } = await newDocument()
  vi.mocked(fileUploadCreate).mockClear()
  vi.mocked(fileUploadCreate).mockImplementationOnce(async ({ file }) => void (await file))
  vi.mocked(findStoredFile).mockResolvedValueOnce({ size: 2 ** 30 + 1 } as Blob)
  const failure = await uploadDocumentAction({ id, document }).catch((reason) => reason)
  expect(explainTooLarge(failure)).toContain('1GB')
  expect(fileUploadCreate).toHaveBeenCalledOnce()
  expect(findDocument(id)).toMatchObject({ isCloud: false, isUploading: false })
})
