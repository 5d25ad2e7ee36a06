import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocuments, getDocumentById } from '@/documents/store/documents-slice'
import { answerRequests, refusal } from '@/services/fake-server'
import { setAppDialogs } from '@/ui/app-dialogs'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { DocumentPanel } from './document-panel'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const own: DocumentRecord = { id: 'own', title: 'Own', isCloud: true, ownerId: 'me', role: 'owner', tags: ['a', 'b'] }
const shared: DocumentRecord = { ...own, id: 'shared', ownerId: 'ada', role: 'reader', tags: [] }
const local: DocumentRecord = { id: 'local', title: 'Local', role: 'owner' }
const deleted: DocumentRecord = { ...own, id: 'deleted', deletedAt: Date.now() }

beforeEach(async () => {
  await page.viewport(1280, 900)
  setCurrentUser({ id: 'me', email: 'me@mail.test' })
  setAppDialogs({ openShareModal: vi.fn() })
  answerRequests(() => refusal(404))
})

const show = (documents: readonly DocumentRecord[], onUnselect = () => {}) =>
  mount(
    <>
      <Messages />
      <DocumentPanel documents={documents} onUnselect={onUnselect} />
    </>,
  )

test.each([
  [
    'an own one',
    [own],
    ['Open document', 'Share with others', 'Combine/Merge', 'Download to device', 'Rename', 'Delete', 'Tags (2)'],
  ],
  ['one to read', [shared], ['Open document', 'Combine/Merge', 'Download to device', 'Delete', 'Add tags']],
  [
    'one of this device',
    [local],
    ['Open document', 'Upload document', 'Combine/Merge', 'Download to device', 'Rename', 'Delete'],
  ],
  ['two of the cloud', [own, shared], ['Open documents', 'Combine/Merge', 'Download to device', 'Delete', 'Add tags']],
  ['one of each', [own, local], ['Open documents', 'Combine/Merge', 'Download to device', 'Delete']],
  ['a deleted one', [deleted], ['Restore', 'Delete permanently']],
  ['a deleted one and another', [deleted, own], ['Open documents', 'Combine/Merge', 'Download to device', 'Delete']],
])('%s offers what can be done with it', (_, documents, names) => {
  show(documents)
  const buttons = [...document.querySelectorAll('section button')].filter((button) => !button.ariaLabel)
  expect(buttons.map(({ textContent }) => textContent)).toEqual(names)
})

test('what was deleted elsewhere stays until the user takes it from the list', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  addDocuments([own])
  show([own])
  await expect.element(page.getByText('Own has been deleted from another device.')).toBeVisible()
  expect(getDocumentById('own')(getState())).not.toBeNull()
  await page.getByRole('button', { name: 'Remove from the list' }).click()
  await expect.poll(() => getDocumentById('own')(getState())).toBeNull()
})
