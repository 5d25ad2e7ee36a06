import { expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { setDocument } from '@/documents/store/documents-slice'
import { getPresence } from './presence'
import { joinDocument } from './presence-news'

/** Nobody is heard who speaks before somebody listens. */
vi.mock('./live-hub', () => {
  let hear: ((message: object) => void) | undefined
  const quiet = () => () => undefined
  return {
    onHubConnectionStart(start: (connection: object) => void) {
      start({ connectionId: 'mine' })
      return () => undefined
    },
    onHubConnect(handler: typeof hear) {
      hear = handler
      return () => undefined
    },
    onPresent: quiet,
    onFollow: quiet,
    listenToDocument() {
      hear?.({ connected: true, userId: 'ben', connectionId: 'other' })
      return () => undefined
    },
  }
})

vi.mock('@/documents/operations/document-fetching')

test('whoever comes into a document sees those who were there before', () => {
  const leave = joinDocument('plan', 'ada')
  const viewers = () => getPresence(getState()).canvasActiveUsers
  expect(viewers()).toEqual([{ userId: 'ben', connectionId: 'other' }])
  leave()
  expect(viewers()).toEqual([])
})

test('the document is asked who somebody is that came in while it was opened', async () => {
  vi.mocked(fetchDocumentAction).mockResolvedValue({ document: { id: 'plan', title: 'Plan' }, pages: [] })
  setDocument({ id: 'plan', title: 'Plan', users: { ada: { id: 'ada' } } })
  const leave = joinDocument('plan', 'ada')
  await vi.waitFor(() => expect(fetchDocumentAction).toHaveBeenCalledExactlyOnceWith({ documentId: 'plan' }))
  leave()
})
