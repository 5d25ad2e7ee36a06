import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getState } from '@/core/store/access'
import { removeBookmarks, selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { changeDocument } from '@/documents/store/documents-slice'
import { deletePages, getDocumentPageIds } from '@/documents/store/pages-slice'
import { openBesidePages } from '../sample-screen'
import { BookmarkActions } from './bookmark-header'
import { BookmarksPanel } from './bookmarks-panel'

/** Two chapters; the second one has a section that begins half way down the third page. */
const OUTLINE = {
  catalog: '/Outlines 1000 0 R',
  objects: {
    1000: '<</Type/Outlines/First 1001 0 R/Last 1002 0 R/Count 2>>',
    1001: '<</Title(Doors \\(oak\\))/Parent 1000 0 R/Next 1002 0 R/Dest[100000 0 R/Fit]>>',
    1002: '<</Title(Walls)/Parent 1000 0 R/Prev 1001 0 R/First 1003 0 R/Last 1003 0 R/Count -1/Dest[100002 0 R/Fit]>>',
    1003: '<</Title(Bricks)/Parent 1002 0 R/Dest[100004 0 R/XYZ 0 150 null]>>',
  },
}

const open = () =>
  openBesidePages(
    [{}, {}, {}, {}],
    (documentKey) => (
      <>
        <header className="flex h-10">
          <BookmarkActions documentKey={documentKey} />
        </header>
        <div className="h-[500px]">
          <BookmarksPanel documentKey={documentKey} />
        </div>
      </>
    ),
    OUTLINE,
  )

const row = (name: string | RegExp) => page.getByRole('treeitem', { name })
const field = () => page.getByRole('textbox', { name: 'Keyword search' })

test('a search opens the way to what it finds, and a press goes there', async () => {
  const { viewer } = await open()
  await expect.element(row(/Walls/)).toHaveAttribute('aria-expanded', 'false')
  await field().fill('brick')
  await row(/Bricks/).click()
  await expect.poll(() => viewer.viewport?.getVisibleArea().top).toBeGreaterThan(700)
  await field().fill('(')
  await expect.element(row(/Doors/)).toBeVisible()
  await field().fill('')
  // What was opened stays open.
  await expect.element(row(/Bricks/)).toHaveAttribute('aria-selected', 'true')
})

test('the keys walk through the tree', async () => {
  const { viewer } = await open()
  await expect.element(row(/Walls/)).toBeVisible()
  page.getByRole('tree', { name: 'Bookmarks' }).element().focus()
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{ArrowRight}{Enter}')
  await expect.element(row(/Bricks/)).toHaveAttribute('aria-selected', 'true')
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Enter}')
  await expect.element(row(/Walls/)).toHaveAttribute('aria-expanded', 'false')
  await expect.poll(() => viewer.getCurrentPage()).toBe(1)
})

test('a new bookmark stands where it was wanted, and is deleted with what lies below it', async () => {
  const { documentKey } = await open()
  const titles = () =>
    selectDocumentBookmarks(getState(), documentKey.documentId)
      .toSorted((a, b) => a.index - b.index)
      .map(({ title, parent }) => (parent ? `- ${title}` : title))
  await row(/Walls/).click()
  await page.getByRole('button', { name: 'Add new bookmark' }).first().click()
  await page.getByRole('menuitem', { name: 'Child of selected bookmark' }).click()
  await page.getByRole('textbox', { name: 'Bookmark title' }).fill('Plaster')
  await userEvent.keyboard('{Enter}')
  await expect.element(row(/Plaster/)).toHaveAttribute('aria-selected', 'true')
  expect(titles()).toEqual(['- Plaster', 'Doors (oak)', 'Walls', '- Bricks'])
  await row(/Walls/).click()
  await page.getByRole('button', { name: 'Delete bookmark' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await vi.waitFor(() => expect(titles()).toEqual(['Doors (oak)']))
})

test('a bookmark whose parent is deleted while it is written stands where it is seen', async () => {
  const { documentKey } = await open()
  await row(/Doors/).click()
  await page.getByRole('button', { name: 'Add new bookmark' }).first().click()
  await page.getByRole('menuitem', { name: 'Child of selected bookmark' }).click()
  const doors = selectDocumentBookmarks(getState(), documentKey.documentId).find(({ title }) => /Doors/.test(title))
  removeBookmarks(documentKey.documentId, [doors?.id ?? ''])
  await page.getByRole('textbox', { name: 'Bookmark title' }).fill('Plaster')
  await userEvent.keyboard('{Enter}')
  await expect.element(row(/Plaster/)).toBeVisible()
})

test('what is typed takes the place of the title that the form proposes', async () => {
  await open()
  await row(/Walls/).click()
  await page.getByRole('button', { name: 'Edit bookmark' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Bookmark title' })).toHaveFocus()
  await userEvent.keyboard('Roofs{Enter}')
  await expect.element(row(/^Roofs/)).toBeVisible()
})

test('a bookmark whose page is deleted gets the page that its form shows', async () => {
  const { documentKey } = await open()
  const { documentId } = documentKey
  const pageOf = () => selectDocumentBookmarks(getState(), documentId).find(({ title }) => title === 'Walls')?.pageId
  await row(/Walls/).click()
  deletePages(documentId, [pageOf() ?? ''])
  await page.getByRole('button', { name: 'Edit bookmark' }).click()
  await page.getByRole('button', { name: 'Update' }).click()
  await vi.waitFor(() => expect(getDocumentPageIds(documentKey)(getState())).toContain(pageOf()))
})

test('who may only read sees no way to change bookmarks', async () => {
  const { documentKey } = await open()
  changeDocument(documentKey.documentId, { role: 'reader' })
  await expect.element(row(/Walls/)).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Add new bookmark' })).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Delete bookmark' })).not.toBeInTheDocument()
})
