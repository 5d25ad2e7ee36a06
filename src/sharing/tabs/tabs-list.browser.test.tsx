import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getHistory, HistoryRouter, pushLocation } from '@/core/navigation/browser-history'
import { getState } from '@/core/store/access'
import { addDocuments } from '@/documents/store/documents-slice'
import { getTabs, setActiveTab, setTabs } from '@/documents/store/tabs'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { mount } from '@/ui/kit/mount'
import { TabsList } from './tabs-list'

const order = () =>
  getTabs(getState())
    .map(({ id }) => id)
    .join('')
const onClose = vi.fn()

beforeEach(() => {
  onClose.mockReset()
  addDocuments(['a', 'b', 'c'].map((id) => ({ id: `doc-${id}`, title: id })))
  // The second one belongs to a document that is gone.
  setTabs(['a', 'x', 'b', 'c'].map((id) => ({ id, documentId: `doc-${id}` })))
  setActiveTab('b')
  pushLocation('/documents/doc-b')
  mount(
    <HistoryRouter>
      <TabsList isCanvas onClose={onClose} />
      <ShownDialogs />
    </HistoryRouter>,
  )
})

test('tabs change places by keys, and those that are not shown stay where they are', async () => {
  await expect.element(page.getByText('3 PDFs')).toBeVisible()
  page.getByRole('link', { name: /^a/ }).element().focus()
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}')
  expect(order()).toBe('bxac')
  await expect.element(page.getByRole('link', { name: /^a/ })).toHaveFocus()
  await userEvent.keyboard('{Alt>}{ArrowDown}{ArrowDown}{/Alt}')
  expect(order()).toBe('bxca')
})

test('closing the tab on the screen leads to its neighbour; closing another one leads nowhere', async () => {
  const path = () => getHistory().location.pathname
  await page.getByRole('button', { name: 'Close "a"' }).click()
  expect([order(), path()]).toEqual(['xbc', '/documents/doc-b'])
  await page.getByRole('button', { name: 'Close "b"' }).click()
  expect([order(), path()]).toEqual(['xc', '/documents/doc-c'])
  expect(onClose).not.toHaveBeenCalled()
  await page.getByRole('button', { name: 'Close "c"' }).click()
  expect([path(), onClose.mock.calls.length]).toEqual(['/', 1])
})

test('all are closed only after a yes', async () => {
  await page.getByRole('button', { name: 'Close all' }).click()
  const question = page.getByRole('alertdialog', { name: 'Close all open documents (3)?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  expect(order()).toBe('axbc')
  await page.getByRole('button', { name: 'Close all' }).click()
  await question.getByRole('button', { name: 'Close all' }).click()
  await expect.poll(order).toBe('')
})
