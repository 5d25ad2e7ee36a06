import { expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setAnnotation } from '../annotations/collection'
import { keepFile } from '../opening/sample-document'
import { addDocuments, getDocumentEntries } from '../store/documents-slice'
import { cleanUpEvictedDocumentsAction } from './document-sync'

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
