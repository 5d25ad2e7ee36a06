import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getHistory, HistoryRouter, pushLocation } from '@/core/navigation/browser-history'
import { uiSet } from '@/core/store/ui-state'
import { setCurrentUser } from '@/core/user/current-user'
import { setFeatureFlag } from '@/core/user/feature-flags'
import { setDocumentFilters, setDocumentSortBy } from '@/documents/store/document-filters'
import { DOCUMENT_SORT_OPTIONS } from '@/documents/store/document-sorting'
import {
  addDocuments,
  changeDocument,
  documentsSlice,
  removeDocument,
  setDocumentsFetchStatus,
} from '@/documents/store/documents-slice'
import { restoreTagFolderAction } from '@/documents/store/tag-folders'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { mount } from '@/ui/kit/mount'
import { DashboardPage } from './dashboard-page'

const DOCUMENTS = ['Plan 2', 'Plan 10', 'Lease', 'Minutes'].map((title, index) => ({
  id: `${index}`,
  title,
  isCloud: true,
  openedAt: 10 - index,
  tags: index === 2 ? ['Planning'] : [],
}))

let draw: ReturnType<typeof mount>

const rows = () => page.getByRole('option')
const titles = () =>
  rows()
    .elements()
    .map((row) => row.ariaLabel?.slice('Document "'.length, -1))
const selected = () => page.getByRole('option', { selected: true }).elements().length

beforeEach(async () => {
  await page.viewport(1300, 800)
  setCurrentUser({ id: 'guest' })
  documentsSlice.resetToInitialState()
  setDocumentsFetchStatus('success')
  setDocumentFilters([])
  setDocumentSortBy(DOCUMENT_SORT_OPTIONS.lastOpenedDesc)
  addDocuments(DOCUMENTS)
  pushLocation('/')
  draw = mount(
    <HistoryRouter>
      <div style={{ position: 'fixed', inset: 0 }}>
        <DashboardPage />
      </div>
      <ShownDialogs />
    </HistoryRouter>,
  )
  await expect.element(rows().first()).toBeVisible()
})

test('documents are found by title and tag, and stand in the order that is asked for', async () => {
  await page.getByLabelText('Search documents').fill('plan')
  await expect.poll(titles).toEqual(['Plan 2', 'Plan 10', 'Lease'])
  await expect.element(page.getByText('3 results')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'Document Name' }).click()
  await expect.poll(titles).toEqual(['Lease', 'Minutes', 'Plan 2', 'Plan 10'])
})

test('what was chosen before a search is deleted along only after a yes', async () => {
  await rows().nth(0).click()
  await page.getByLabelText('Search documents').fill('e')
  await rows()
    .nth(0)
    .click({ modifiers: ['Control'] })
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect.element(page.getByText("The list doesn't show 1 of these 2.")).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
})

test('a double click on a section shows it, also one that was shown already', async () => {
  const section = page.getByTitle('Temporary')
  for (const _time of [1, 2]) {
    await section.dblClick()
    await expect.element(section).toHaveAttribute('aria-pressed', 'true')
  }
  await expect.poll(titles).toEqual([])
})

test('the browser leads back to where the list was left', async () => {
  addDocuments(
    Array.from({ length: 50 }, (_, index) => ({ id: `sheet ${index}`, title: `Sheet ${index}`, isCloud: true })),
  )
  const list = () => page.getByRole('listbox').element()
  const visit = () =>
    draw(
      <HistoryRouter>
        <div style={{ position: 'fixed', inset: 0 }}>
          <DashboardPage />
        </div>
      </HistoryRouter>,
    )
  async function readAndReturn() {
    draw(null)
    pushLocation('/documents/0')
    window.history.back()
    await vi.waitFor(() => expect(getHistory().location.pathname).toBe('/'))
    visit()
  }
  await vi.waitFor(() => {
    list().scrollTop = 900
    expect(list().scrollTop).toBe(900)
  })
  await expect.element(page.getByTitle('Sheet 30')).toBeVisible()
  await readAndReturn()
  await expect.poll(() => list().scrollTop).toBe(900)
  // The next visit begins at the top, and is left there.
  draw(null)
  pushLocation('/')
  visit()
  await expect.element(rows().first()).toBeVisible()
  await readAndReturn()
  await expect.element(rows().first()).toBeVisible()
  expect(list().scrollTop).toBe(0)
})

test('keys choose and open documents; one that is deleted elsewhere is no longer chosen', async () => {
  await rows().nth(0).click()
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{/Shift}')
  await expect.poll(selected).toBe(3)
  removeDocument('1')
  await expect.poll(selected).toBe(2)
  addDocuments(DOCUMENTS)
  await expect.poll(() => rows().elements().length).toBe(4)
  expect(selected()).toBe(2)
  await userEvent.keyboard('{Home}{Enter}')
  await vi.waitFor(() => expect(getHistory().location.pathname).toBe('/documents/0'))
})

test('under a finger, a tap opens; after a long press, taps choose', async () => {
  await page.viewport(390, 800)
  await expect.element(page.getByRole('navigation', { name: 'Documents' })).toBeVisible()
  await rows().nth(1).click({ button: 'right' })
  await rows().nth(2).click()
  await expect.element(page.getByText('2 selected')).toBeVisible()
  await page.getByRole('button', { name: 'Unselect' }).click()
  await rows().nth(2).click()
  await vi.waitFor(() => expect(getHistory().location.pathname).toBe('/documents/2'))
})

test('on a phone, whoever has deleted their last document finds it in the trash', async () => {
  await page.viewport(390, 800)
  setCurrentUser({ id: 'ada', email: 'ada@x.example' })
  documentsSlice.resetToInitialState()
  setDocumentsFetchStatus('success')
  addDocuments([{ id: '1', title: 'Plan', isCloud: true, ownerId: 'ada', deletedAt: 1 }])
  await page.getByRole('button', { name: 'Recently deleted (1)' }).click()
  await expect.poll(titles).toEqual(['Plan'])
})

test('a double click on a folder opens it, and nothing of what is in it', async () => {
  setFeatureFlag({ flagKey: 'tagFolders', value: true })
  uiSet('dashboardMode', 'tag-group')
  restoreTagFolderAction(['Planning', 'Old'])
  await page.getByRole('option', { name: 'Folder "Planning"' }).dblClick()
  await expect.element(page.getByRole('option', { name: 'Folder "Old"' })).toBeVisible()
  await page.getByRole('option', { name: 'Folder "Back to home"' }).click()
  await expect.element(page.getByRole('option', { name: 'Folder "Planning"' })).toBeVisible()
  setFeatureFlag({ flagKey: 'tagFolders', value: false })
})

test('names have the room that no tag needs', async () => {
  await page.viewport(1024, 800)
  const room = () => page.getByTitle('Plan 2').element().parentElement?.clientWidth ?? 0
  const widest = room()
  changeDocument('3', { tags: ['Harbour House', 'Fire protection'] })
  await expect.poll(room).toBeLessThan(widest)
})
