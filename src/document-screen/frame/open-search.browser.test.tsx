import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { DocumentKey } from '@/core/values/document-keys'
import { pageWithText } from '@/documents/opening/sample-document'
import { canvasPanelLayoutStore } from '../panels/panel-layout'
import { openBesidePages } from '../sample-screen'
import { SearchDrawer, SearchPanel } from '../search/search-panel'
import { useOpenSearch } from './open-search'

interface ScreenProps {
  readonly documentKey: DocumentKey
  readonly isMobile: boolean
}

function Screen({ documentKey, isMobile }: ScreenProps) {
  // The drawer follows the hook's return value, while the panel follows the layout store, which
  // the hook's effect changes.
  const hasDrawer = useOpenSearch(isMobile)
  const hasPanel = canvasPanelLayoutStore.useSelector(({ slots }) => slots.left.activePanels.includes('search'))
  return (
    <>
      {hasPanel && <SearchPanel documentKey={documentKey} />}
      {hasDrawer && <SearchDrawer documentKey={documentKey} />}
    </>
  )
}

test.each([false, true])('a key opens the search, and Escape ends it (on a phone: %s)', async (isMobile) => {
  await openBesidePages([pageWithText('Oak')], (documentKey) => <Screen {...{ documentKey, isMobile }} />)
  const field = page.getByRole('textbox', { name: 'Keyword search' })
  // No click comes before this, so the key has to work without focus in the search field.
  await userEvent.keyboard('{Control>}f{/Control}')
  await expect.element(field).toHaveFocus()
  expect(document.querySelector('[data-search-drawer]') !== null).toBe(isMobile)
  // Typed without choosing the field first: the text arrives only if opening has moved the focus
  // there.
  await userEvent.keyboard('oak')
  await expect.element(page.getByRole('status').first()).toHaveTextContent('1/1 match found')
  await userEvent.keyboard('{Escape}')
  await expect.element(field).not.toBeInTheDocument()
})
