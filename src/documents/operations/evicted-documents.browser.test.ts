import { expect, test, vi } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { fetchAllDocuments } from '@/services/document-requests'
import { setAnnotation } from '../annotations/collection'
import { documentDataStore } from '../opening/put-away-data'
import { keepFile } from '../opening/sample-document'
import { hasStoredDocument } from '../storage/browser-storage'
import { addDocuments, getDocumentEntries } from '../store/documents-slice'
import { setDocumentPages } from '../store/pages-slice'
import { fetchDocumentsAction } from './document-fetching'
import { cleanUpEvictedDocumentsAction } from './evicted-documents'
import { bringBackLostDocuments } from './lost-documents'

vi.mock('@/services/document-requests', { spy: true })

test('a document whose file is gone leaves the list, unless something is drawn on it or the file still waits', async () => {
  addDocuments(['kept', 'drawn on', 'waiting', 'lost'].map((id) => ({ id, title: id })))
  addDocuments([{ id: 'cloud', title: 'cloud', isCloud: true }])
  await keepFile('kept', [{}])
  const pageKey = { documentId: 'drawn on', pageId: 'page', page: 1 }
  setWholeState(setAnnotation(getState(), pageKey, normalizeAnnotation({ type: 'rectangle' })))
  setUnsaved('waiting', true)
  await cleanUpEvictedDocumentsAction()
  setUnsaved('waiting', false)
  expect(Object.keys(getDocumentEntries(getState()))).toEqual(['kept', 'drawn on', 'waiting', 'cloud'])
})

test('a document that the list has lost comes back, if it still has its pages and its file', async () => {
  for (const documentId of ['whole', 'put away', 'without a file']) {
    setDocumentPages(documentId, [{ id: `page of ${documentId}`, index: 0, documentKey: { documentId } }])
  }
  await keepFile('whole', [{}])
  await keepFile('put away', [{}])
  await documentDataStore.set('put away', { data: { documentId: 'put away', data: '{}' } })
  await keepFile('without pages', [{}])
  await bringBackLostDocuments()
  expect(getDocumentEntries(getState())).toMatchObject({
    whole: { id: 'whole', title: 'Restored document' },
    'put away': { offloaded: true, dataOffloaded: true },
  })
  expect(getDocumentEntries(getState()).whole).not.toHaveProperty('offloaded')
  expect(getDocumentEntries(getState())).not.toHaveProperty(['without a file'])
  expect(getDocumentEntries(getState())).not.toHaveProperty(['without pages'])
})

test('what somebody no longer shares leaves nothing behind that could come back as a document of this device', async () => {
  addDocuments([{ id: 'shared', title: 'Contract', isCloud: true }])
  setDocumentPages('shared', [{ id: 'page of it', index: 0, documentKey: { documentId: 'shared' } }])
  await keepFile('shared', [{}])
  vi.mocked(fetchAllDocuments).mockResolvedValue([])
  await fetchDocumentsAction({ force: true })
  await expect.poll(() => hasStoredDocument('shared')).toBe(false)
  await bringBackLostDocuments()
  expect(getDocumentEntries(getState())).not.toHaveProperty('shared')
})
