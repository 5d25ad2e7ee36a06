import { useLocation } from 'react-router'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getHistory, HistoryRouter, pushLocation } from '@/core/navigation/browser-history'
import { matchPathParams } from '@/core/navigation/routes'
import { addDocuments } from '@/documents/store/documents-slice'
import { setTabs } from '@/documents/store/tabs'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { Tabs } from './tab-strip'

const shownDocument = () => matchPathParams(getHistory().location, '/documents/:documentId').documentId

function Strip() {
  useLocation()
  return <Tabs documentId={shownDocument()} />
}

const titles = () =>
  page
    .getByRole('link')
    .elements()
    .map((link) => link.ariaLabel)
    .join(' ')
const tab = (name: string) => page.getByRole('link', { name, exact: true })

beforeEach(() => {
  addDocuments(['a', 'b', 'c'].map((id) => ({ id, title: id })))
  setTabs(['a', 'b', 'gone', 'c'].map((id) => ({ id: `tab ${id}`, documentId: id })))
  pushLocation('/documents/a')
  mount(
    <HistoryRouter>
      <Strip />
    </HistoryRouter>,
  )
})

test('keys lead from one document to the next, and around', async () => {
  await expect.poll(titles).toBe('a b c')
  for (const expected of ['c', 'b']) {
    await userEvent.keyboard('{Shift>}{Alt>}[BracketLeft]{/Alt}{/Shift}')
    await expect.poll(shownDocument).toBe(expected)
  }
  await userEvent.keyboard('{Shift>}{Alt>}[BracketRight][BracketRight]{/Alt}{/Shift}')
  await expect.poll(shownDocument).toBe('a')
  // For the keyboard, all tabs are one stop.
  tab('a').element().focus()
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.element(tab('b')).toHaveFocus()
})

test('whichever tab is closed, its neighbour is shown; the last one leads home', async () => {
  await tab('b').hover()
  await page.getByRole('button', { name: 'Close tab' }).nth(1).click()
  await expect.poll(titles).toBe('a c')
  expect(shownDocument()).toBe('c')
  await tab('c').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Close other tabs' }).click()
  await expect.poll(titles).toBe('c')
  await page.getByRole('button', { name: 'Close tab' }).click()
  await expect.poll(titles).toBe('')
  expect(shownDocument()).toBeUndefined()
})

test('the middle button closes a tab, and opens no window with it', async () => {
  const opened: boolean[] = []
  const note = ({ defaultPrevented }: Event) => opened.push(!defaultPrevented)
  window.addEventListener('auxclick', note, { once: true })
  await tab('b').click({ button: 'middle' })
  await expect.poll(titles).toBe('a c')
  expect(opened).toEqual([false])
})

test('a finger that rests on a tab opens its menu, and no document', async () => {
  const { left, top } = tab('b').element().getBoundingClientRect()
  await realInput.touch('start', [left + 20, top + 10])
  await expect.element(page.getByRole('menuitem', { name: 'Close tab' })).toBeVisible()
  await realInput.touch('end')
  await expect.element(page.getByRole('menuitem', { name: 'Close tab' })).toBeVisible()
  expect(shownDocument()).toBe('a')
})

test('the tab on the screen stays in view when what stands beside the strip leaves it less room', async () => {
  await tab('c').click()
  await expect.poll(shownDocument).toBe('c')
  const strip = find('[data-tabs]')
  for (const width of [600, 300]) {
    strip.style.width = `${width}px`
    const rightOf = (element: Element) => element.getBoundingClientRect().right
    await expect.poll(() => rightOf(tab('c').element()) <= rightOf(strip)).toBe(true)
  }
})
