import { expect, test, vi } from 'vitest'
import { HttpError, NetworkRequestError } from '@/core/errors'
import { store } from '@/core/store/store'
import { findStoredFile } from '@/documents/storage/browser-storage'
import { findDocument } from '@/documents/store/documents-slice'
import { samplePdf } from '@/engine/sample-pdf'
import { createDocumentRequest } from '@/services/document-requests'
import { explainTooLarge, fileUploadCreate } from '@/services/uploads'
import { findInterruptedUploads, uploadDocumentAction } from './cloud-upload'
import { createLocalDocument, createLocalDocumentHandle } from './local-documents'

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
