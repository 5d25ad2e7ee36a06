import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { getState } from '@/core/store/access'
import { uiSet } from '@/core/store/ui-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { pageWithText } from '@/documents/opening/sample-document'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { openBesidePages } from '../sample-screen'
import { SearchPanel } from './search-panel'

const field = () => page.getByRole('textbox', { name: 'Keyword search' })
const status = () => page.getByRole('status').first()
const TOOLS = [TOOL_COMMANDS.snapshot]

function Screen({ documentKey }: { readonly documentKey: DocumentKey }) {
  useCommandKeys(TOOLS, { documentKey })
  return <SearchPanel documentKey={documentKey} />
}

async function open() {
  const opened = await openBesidePages(
    Array.from({ length: 30 }, (_, index) => pageWithText(index < 20 ? 'A wall' : `Oak door ${index + 1}`)),
    (documentKey) => <Screen documentKey={documentKey} />,
  )
  // It takes the focus when the panel has slid in, which a fast search would be done before.
  await expect.element(field()).toHaveFocus()
  return opened
}

beforeEach(() => {
  uiSet('canvasSearch', undefined)
  uiSet('canvasSearchParams', undefined)
})

test('the first hit comes into view, and the keys go from one to the next, in a circle', async () => {
  const { viewer } = await open()
  await field().fill('door')
  await expect.poll(() => viewer.getCurrentPage()).toBe(20)
  await expect.element(status()).toHaveTextContent('1/10 matches found')
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}')
  await expect.poll(() => viewer.getCurrentPage()).toBe(29)
  await expect.element(page.getByRole('option', { name: 'Oak door 30' })).toBeInViewport()
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(status()).toHaveTextContent('2/10')
  await page.getByRole('option', { name: 'Oak door 23' }).click()
  await expect.poll(() => viewer.getCurrentPage()).toBe(22)
  const scale = viewer.viewport?.getScale() ?? 0
  await page.getByRole('option', { name: 'Oak door 23' }).click()
  await expect.poll(() => viewer.viewport?.getScale()).toBeGreaterThan(scale * 1.5)
})

test('Enter leaves the zoom as it is, also when there is only one hit', async () => {
  const { viewer } = await open()
  await field().fill('door 23')
  await expect.poll(() => viewer.getCurrentPage()).toBe(22)
  const scale = viewer.viewport?.getTargetScale()
  await userEvent.keyboard('{Enter}')
  expect(viewer.viewport?.getTargetScale()).toBe(scale)
})

test('while somebody searches, the key for the next hit takes no tool', async () => {
  await open()
  await field().fill('door')
  await expect.element(status()).toHaveTextContent('1/10')
  const tool = selectCurrentToolRecord(getState())?.id
  ;(document.activeElement as HTMLElement).blur()
  await userEvent.keyboard('{Control>}g{/Control}')
  await expect.element(status()).toHaveTextContent('2/10')
  expect(selectCurrentToolRecord(getState())?.id).toBe(tool)
  await userEvent.keyboard('{Control>}f{/Control}')
  await expect.element(field()).toHaveFocus()
})

test('Escape ends the search and keeps the words', async () => {
  await open()
  await field().fill('door')
  await expect.element(status()).toHaveTextContent('1/10')
  await userEvent.keyboard('{Escape}')
  expect(getState().ui).toMatchObject({ canvasSearching: false, canvasSearchResults: null, canvasSearch: 'door' })
})

test('what is not there is said, and how to search can be chosen', async () => {
  await open()
  await field().fill('DOOR')
  await expect.element(status()).toHaveTextContent('1/10')
  await page.getByRole('button', { name: 'Search options' }).click()
  await page.getByRole('switch', { name: 'Case-sensitive' }).click()
  await expect.element(page.getByText('Please try a different term')).toBeVisible()
})

test('who searches a scan hears that it has no text', async () => {
  await openBesidePages([{ content: '0 0 50 50 re f' }], (documentKey) => <Screen documentKey={documentKey} />)
  await field().fill('door')
  await expect.element(page.getByText('has no text')).toBeVisible()
})

test('the menu key marks the sentence of a hit', async () => {
  const { documentKey } = await open()
  await field().fill('door')
  // While it still searches, the first hit is gone to anew.
  await expect.element(status()).toHaveTextContent('1/10 matches found')
  ;(page.getByRole('listbox', { name: 'Matches' }).element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowDown}{ContextMenu}')
  await page.getByRole('menuitem', { name: 'Text Highlight' }).click()
  const [pageId = ''] = getDocumentPageIds(documentKey)(getState()).slice(21)
  await expect
    .poll(() => Object.values(getPageAnnotationMap(getState(), { ...documentKey, pageId }) ?? {}))
    .toMatchObject([{ type: 'textHighlight', content: 'Oak door 22' }])
})
