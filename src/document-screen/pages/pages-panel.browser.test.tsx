import { type ReactNode, useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openBesidePages } from '../sample-screen'
import { PagesPanel } from './pages-panel'

const open = (count: number) =>
  openBesidePages(
    Array.from({ length: count }, () => ({})),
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
