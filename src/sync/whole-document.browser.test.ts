import { expect, test, vi } from 'vitest'
import { createDeferred } from '@/core/async/calls'
import { NetworkRequestError } from '@/core/errors'
import { syncDocumentAnnotations } from './page-sync'
import { keepDocumentWhole } from './whole-document'

vi.mock('./page-sync')
vi.mock('@/documents/operations/document-fetching', () => ({ fetchDocumentIfStaleAction: async () => undefined }))
vi.mock('@/documents/operations/layer-operations', () => ({ fetchLayersAction: () => () => undefined }))
vi.mock('@/documents/operations/bookmark-operations', () => ({ ensureDocumentBookmarks: () => () => undefined }))
vi.mock('@/documents/operations/page-scale-requests', () => ({ ensureDocumentCalibrations: () => () => undefined }))

test('markups that were asked for before the server began to tell of new ones are asked for again', async () => {
  const first = createDeferred()
  vi.mocked(syncDocumentAnnotations).mockReturnValueOnce(first.promise).mockResolvedValue()
  const whole = keepDocumentWhole('plan')
  whole.catchUp()
  await vi.waitFor(() => expect(syncDocumentAnnotations).toHaveBeenCalledOnce())
  whole.catchUp()
  first.resolve()
  await vi.waitFor(() => expect(syncDocumentAnnotations).toHaveBeenCalledTimes(2))
  whole.stop()
})

test('a document of which one request has failed is asked for again, though the live connection stands', async () => {
  vi.useFakeTimers()
  vi.mocked(syncDocumentAnnotations).mockClear().mockRejectedValueOnce(new NetworkRequestError('FAILED_TO_FETCH'))
  const whole = keepDocumentWhole('plan')
  whole.catchUp()
  await vi.advanceTimersByTimeAsync(5000)
  expect(syncDocumentAnnotations).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(syncDocumentAnnotations).toHaveBeenCalledTimes(2)
  whole.stop()
  vi.useRealTimers()
})
