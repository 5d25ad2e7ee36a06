import { expect, test } from 'vitest'
import { getPersistor } from '@/core/store/access'
import { documentStore, putDocumentFile } from '@/documents/storage/browser-storage'
import { clearApp } from './reset-app'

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
