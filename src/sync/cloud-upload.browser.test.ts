import { expect, test, vi } from 'vitest'
import { dispatch, getState } from '@/core/store/access'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { uploadResource } from '@/documents/annotations/resources'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { insertBlankPageAction } from '@/documents/operations/new-pages'
import type { PageCommand } from '@/documents/operations/page-commands'
import { deletePageAction } from '@/documents/operations/page-operations'
import { findStoredFile } from '@/documents/storage/browser-storage'
import { changeDocument, findDocument } from '@/documents/store/documents-slice'
import type { PageApiRecord } from '@/documents/store/page-records'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { sdkGetPageCount } from '@/documents/worker/pdf-worker-client'
import { samplePdf } from '@/engine/sample-pdf'
import { createDocumentRequest } from '@/services/document-requests'
import { answerRequests, refusal } from '@/services/fake-server'
import { explainTooLarge, fileUploadCreate } from '@/services/uploads'
import { uploadDocument } from './cloud-upload'
import { createLocalDocument } from './local-documents'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock('@/documents/storage/browser-storage', { spy: true })
vi.mock('@/documents/annotations/resources', { spy: true })
vi.mock('@/services/document-requests', { spy: true })
vi.mock(import('@/services/uploads'), async (load) => ({ ...(await load()), fileUploadCreate: vi.fn() }))

async function newDocument(pages = 1): Promise<string> {
  const file = new File([samplePdf(Array(pages).fill({}))], 'plan.pdf', { type: 'application/pdf' })
  const { id } = await createLocalDocument({ file }, { withoutNavigation: true })
  changeDocument(id, { isUploading: true })
  return id
}

test('a file that is too large for the server is called so, and none of it is read or sent', async () => {
  const id = await newDocument()
  vi.mocked(fileUploadCreate).mockImplementationOnce(async ({ file }) => void (await file))
  vi.mocked(findStoredFile).mockResolvedValueOnce({ size: 2 ** 30 + 1 } as Blob)
  const failure = await uploadDocument(id).catch((reason) => reason)
  expect(explainTooLarge(failure)).toContain('1GB')
  expect(fileUploadCreate).toHaveBeenCalledOnce()
  expect(findDocument(id)).toMatchObject({ isCloud: false })
  expect(findDocument(id)).not.toHaveProperty('isUploading')
})

test('pages that come and go while a document is on its way leave its file alone, and are sent as changes', async () => {
  const id = await newDocument(2)
  const handle = getDocumentHandle({ documentId: id })
  await handle.init()
  const pageKeys = () => getDocumentPages(id)(getState()).map((page) => pageKeyOf({ documentId: id }, page))
  const [first, second] = pageKeys() as [PageKey, PageKey]
  /** As the server has them */
  let pages: readonly PageApiRecord[] = []
  vi.mocked(uploadResource).mockResolvedValue(undefined)
  vi.mocked(createDocumentRequest).mockImplementation(async (body) => {
    pages = (body as { pages: PageApiRecord[] }).pages
    await dispatch(insertBlankPageAction(first, 0, handle))
    await dispatch(deletePageAction(first, handle))
    return { documentId: id }
  })
  answerRequests((request, body) => {
    if (request.startsWith('GET resources')) return refusal(404)
    if (request === `GET documents/${id}`)
      return {
        document: { id, title: 'plan.pdf', apv: 3, version: 1, pages: pages.map((page) => ({ ...page, revision: 1 })) },
      }
    if (request === `POST documents/${id}/pages`) {
      const { commands } = body as { commands: readonly PageCommand[] }
      for (const command of commands) {
        if (command.CommandType === 'AddPage') pages = [...pages, command.Page]
        if (command.CommandType === 'DeletePage') pages = pages.filter((page) => page.id !== command.PageId)
      }
      return { pages: commands.map(() => ({ success: true })) }
    }
    return { layers: [], bookmarks: [], calibrations: {}, annotations: [] }
  })
  await uploadDocument(id)
  expect(findDocument(id)).toMatchObject({ isCloud: true, pageCount: 2 })
  const [added, left] = getDocumentPages(id)(getState())
  expect(left).toMatchObject({ id: second.pageId, resourceReference: { id, pageNumber: 2 } })
  expect(added?.resourceReference).toMatchObject({ pageNumber: 1 })
  expect(vi.mocked(uploadResource).mock.calls.map(([file]) => file)).toEqual([added?.resourceReference?.id])
  expect(await handle.withResourceKey(id, (file) => sdkGetPageCount(file))).toBe(2)
})
