import { expect, test, vi } from 'vitest'
import { HttpError, NetworkRequestError } from '@/core/errors'
import { samplePdf } from '@/engine/sample-pdf'
import { fileUploadCreate } from '@/services/uploads'
import { findInterruptedUploads, uploadDocumentAction } from './cloud-upload'
import { createLocalDocument, createLocalDocumentHandle } from './local-documents'

vi.mock(import('@/services/uploads'), async (load) => ({ ...(await load()), fileUploadCreate: vi.fn() }))

test('an upload goes on by itself after a lost connection, not after a refusal', async () => {
  const { id } = await createLocalDocument(
    { file: new File([samplePdf([{}])], 'plan.pdf', { type: 'application/pdf' }) },
    { withoutNavigation: true },
  )
  const document = createLocalDocumentHandle({ documentKey: { documentId: id } })
  for (const [failure, interrupted] of [
    [new NetworkRequestError('NETWORK_ERROR'), [id]],
    [new HttpError(413, 'Too large', ''), []],
  ] as const) {
    vi.mocked(fileUploadCreate).mockRejectedValueOnce(failure)
    await expect(uploadDocumentAction({ id, document })).rejects.toBe(failure)
    expect(findInterruptedUploads().map((known) => known.id)).toEqual(interrupted)
  }
})
