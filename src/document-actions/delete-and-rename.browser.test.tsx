import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocuments, changeDocument, getDocumentById, removeDocument } from '@/documents/store/documents-slice'
import { answerRequests, refusal } from '@/services/fake-server'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { mount } from '@/ui/kit/mount'
import { Messages } from '@/ui/toasts/toast-banners'
import { askToDelete, askToRename, getDeleteWarning } from './delete-and-rename'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const own = (id: string): DocumentRecord => ({ id, title: `Plan ${id}`, isCloud: true, ownerId: 'me', role: 'owner' })
const shared = (id: string): DocumentRecord => ({ ...own(id), ownerId: 'ada' })
const local = (id: string): DocumentRecord => ({ id, title: `Plan ${id}`, role: 'owner' })

beforeEach(() => {
  setCurrentUser({ id: 'me', email: 'me@mail.test' })
  mount(
    <>
      <ShownDialogs />
      <Messages />
    </>,
  )
})

test.each([
  ['own ones', [own('a'), own('b')], undefined],
  ['one of this device', [local('a')], 'This document will be deleted permanently.'],
  ['two of this device', [local('a'), local('b')], 'All 2 documents will be deleted permanently.'],
  ['an own one and one of this device', [own('a'), local('b')], "1 of these can't be restored."],
  ['one of somebody else', [shared('a')], "You'll lose access to this document."],
  ['two of somebody else', [shared('a'), shared('b')], "You'll lose access to all 2 documents."],
  ['one of this device and one of others', [local('a'), shared('b')], 'None of these 2 documents can be restored.'],
])('before %s go, the user hears what is lost', (_, documents, warning) =>
  expect(getDeleteWarning(documents, 'me')).toBe(warning),
)

test('own documents go at once and can be taken back; what the server refuses to delete stays, and is told', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const requests: string[] = []
  answerRequests((request) => {
    requests.push(request)
    return /DELETE documents\/[ab]$/.test(request) ? refusal(403) : null
  })
  const documents = [own('a'), own('b'), own('c')]
  addDocuments(documents)
  const deletedIds = () => documents.filter(({ id }) => getDocumentById(id)(getState())?.deletedAt).map(({ id }) => id)
  expect(await askToDelete(documents)).toBe(true)
  expect(deletedIds()).toEqual(['a', 'b', 'c'])
  await expect.element(page.getByText('Plan c moved to Recently deleted')).toBeVisible()
  expect(deletedIds()).toEqual(['c'])
  await expect.element(page.getByText(/went wrong while deleting documents/)).toBeVisible()
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => requests).toContain('POST documents/c/restore')
  expect(deletedIds()).toEqual([])

  await askToDelete([own('c')])
  removeDocument('c')
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.element(page.getByText(/permanently deleted and can no longer be restored/)).toBeVisible()
})

test('a document of this device goes only after a yes', async () => {
  addDocuments([local('d')])
  const first = askToDelete([local('d')])
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(await first).toBe(false)
  expect(getDocumentById('d')(getState())).not.toBeNull()
  const second = askToDelete([local('d')])
  await page.getByRole('button', { name: 'Delete' }).click()
  expect(await second).toBe(true)
  await expect.poll(() => getDocumentById('d')(getState())).toBeNull()
})

test('a document gets a new name by keys alone, but no empty one', async () => {
  addDocuments([local('e')])
  // What is being split shows the name of its file.
  askToRename({ ...local('e'), title: 'Its file' })
  await expect.element(page.getByLabelText('Title')).toHaveFocus()
  await userEvent.keyboard(' {Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Required')
  await userEvent.keyboard('Roof{Enter}')
  await expect.element(page.getByText('Document renamed')).toBeVisible()
  expect(getDocumentById('e')(getState())?.title).toBe('Roof')
  expect(page.getByText(/Somebody else/).length).toBe(0)
})

test('nobody is asked any longer for the name of a document that was deleted elsewhere', async () => {
  addDocuments([own('g')])
  askToRename(own('g'))
  await expect.element(page.getByLabelText('Title')).toBeVisible()
  changeDocument('g', { deletedAt: Date.now() })
  await expect.poll(() => page.getByRole('dialog').elements()).toEqual([])
})

test('a name that could not be sent stays in its field, and is joined with what somebody else made of it', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  let isOffline = true
  const titles: unknown[] = []
  answerRequests((request, body) => {
    if (isOffline) throw new TypeError('Failed to fetch')
    if (request.startsWith('PATCH')) titles.push(body)
  })
  addDocuments([own('f')])
  askToRename(own('f'))
  await page.getByLabelText('Title').fill('Plan f, east')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText(/no connection while renaming/)).toBeVisible()
  await expect.element(page.getByLabelText('Title')).toHaveValue('Plan f, east')
  isOffline = false
  changeDocument('f', { title: 'Final plan f' })
  await page.getByRole('button', { name: 'Update' }).click()
  await expect.element(page.getByText('Document renamed')).toBeVisible()
  expect(titles).toEqual([{ title: 'Final plan f, east' }])
})
