import { expect, test, vi } from 'vitest'
import { getPersistor, getState } from '@/core/store/access'
import { documentStore, putDocumentFile } from '@/documents/storage/browser-storage'
import { addDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { fetchAllDocuments } from '@/services/document-requests'
import { clearApp, installResetHooks } from './reset-app'

vi.mock('@/services/document-requests', { spy: true })

test('a document that support clears loses what is here, and comes back as the server has it', async () => {
  await putDocumentFile('plan', 'application/pdf', new Blob(['file']), 'plan')
  addDocument({ id: 'plan', title: 'Damaged', isCloud: true, hasRemoteResources: true })
  vi.mocked(fetchAllDocuments).mockResolvedValue([{ id: 'plan', title: 'Plan' }])
  installResetHooks()
  await window.clearDocument?.('plan')
  await vi.waitFor(async () => expect(await documentStore.has('plan')).toBe(false))
  const known = getDocumentEntries(getState()).plan
  expect([known?.title, known?.hasRemoteResources]).toEqual(['Plan', undefined])
})

test('nothing is left of what was stored, also while another window has the databases open', async () => {
  await getPersistor()?.start()
  await putDocumentFile('plan', 'application/pdf', new Blob(['file']), 'plan')
  expect(await documentStore.has('plan')).toBe(true)
  localStorage.setItem('kept', 'yes')
  await clearApp()
  expect(await documentStore.has('plan')).toBe(false)
  expect(localStorage.getItem('kept')).toBe('yes')
  await clearApp({ clearStorage: true })
  expect(localStorage.length).toBe(0)
})
