import { type ReactNode, useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getState } from '@/core/store/access'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { sdkGetAllPagesDimensions } from '@/documents/worker/pdf-worker-client'
import { nextFrame } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { openBesidePages } from '../sample-screen'
import { PagesPanel } from './pages-panel'

const open = (count: number) =>
  openBesidePages(
    // The first page is narrower than the others.
    Array.from({ length: count }, (_, index) => (index === 0 ? { entries: '/MediaBox[0 0 100 300]' } : {})),
    (documentKey) => <PagesPanel documentKey={documentKey} />,
  )

const tile = (number: number) => page.getByRole('option', { name: `Page ${number} thumbnail`, exact: true })

test('a press goes to the page, which is marked; only thumbnails near the view are drawn', async () => {
  const { viewer } = await open(400)
  await expect.element(tile(1)).toHaveAttribute('aria-current', 'page')
  expect(document.querySelectorAll('[data-page-index]').length).toBeLessThan(40)
  await tile(5).click()
  await expect.element(tile(5)).toHaveAttribute('aria-current', 'page')
  expect(viewer.getCurrentPage()).toBe(4)
  await expect.element(tile(1)).not.toHaveAttribute('aria-current')
})

test('the keys walk through all pages, also those that were not drawn, and ask what can be done with one', async () => {
  const { viewer } = await open(400)
  await expect.element(tile(1)).toBeVisible()
  page.getByRole('listbox', { name: 'Pages' }).element().focus()
  await userEvent.keyboard('{End}{ArrowLeft}{Enter}')
  await expect.poll(() => viewer.getCurrentPage()).toBe(398)
  await expect.element(tile(399)).toBeInViewport()
  await userEvent.keyboard('{ContextMenu}')
  await expect.element(page.getByRole('menuitem', { name: 'Delete page 399' })).toBeVisible()
})

test('a page that is dragged elsewhere stays there, in the file as well', async () => {
  const { documentKey } = await open(12)
  const ids = () => getDocumentPageIds(documentKey)(getState())
  const before = ids()
  await expect.element(tile(1)).toBeVisible()
  const middleOf = (number: number) => {
    const { x, y, width, height } = tile(number).element().getBoundingClientRect()
    return [x + width / 2, y + height / 2] as const
  }
  const [from, to] = [middleOf(1), middleOf(4)]
  await realInput.mouse('down', from)
  await realInput.mouse('move', middleOf(3))
  await realInput.mouse('move', to)
  // The others have made room.
  await expect.poll(() => document.querySelectorAll('[data-dragging] [data-page-index="3"]').length).toBe(1)
  await realInput.mouse('up', to)
  await expect.poll(ids).toEqual([before[1], before[2], before[3], before[0], ...before.slice(4)])
  const [dragged] = await sdkGetAllPagesDimensions(getDocumentHandle(documentKey)).then((pages) => pages.slice(3))
  expect(dragged?.width).toBe(100)
})

test('the first page that is held at the lower edge takes the list along', async () => {
  await open(40)
  await expect.element(tile(1)).toBeVisible()
  const list = page.getByRole('listbox', { name: 'Pages' }).element()
  const { x, y } = tile(1).element().getBoundingClientRect()
  const edge = [x + 20, list.getBoundingClientRect().bottom - 5] as const
  await realInput.mouse('down', [x + 20, y + 20])
  await realInput.mouse('move', edge)
  for (let frame = 0; frame < 30; frame++) await nextFrame()
  await realInput.mouse('up', edge)
  expect(list.scrollTop).toBeGreaterThan(20)
})

function Later({ children }: { readonly children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return isOpen ? (
    children
  ) : (
    <button type="button" onClick={() => setIsOpen(true)}>
      Show
    </button>
  )
}

test('the list begins at the page in view, however far down that is', async () => {
  const { viewer } = await openBesidePages(
    Array.from({ length: 400 }, () => ({})),
    (documentKey) => (
      <Later>
        <PagesPanel documentKey={documentKey} />
      </Later>
    ),
  )
  viewer.go(350, { duration: 0 })
  await page.getByRole('button', { name: 'Show' }).click()
  await expect.element(tile(351)).toBeInViewport()
  await expect.element(tile(351)).toHaveAttribute('aria-current', 'page')
})
