import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { selectCurrentToolRecord, setCurrentTool } from '@/canvas/toolbox/current-tool'
import {
  addToolbar,
  addTools,
  favoriteToolbarsStore,
  GUEST_TOOLBAR_ID,
  selectCurrentFavoriteToolbar,
} from '@/canvas/toolbox/favorite-toolbars'
import { setFavoriteMenu } from '@/canvas/toolbox/tool-menu'
import { dispatch, getState } from '@/core/store/access'
import { addDocument } from '@/documents/store/documents-slice'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setToolbarCollapse } from '../floating-grid/toolbar-place'
import { FavoritesBar } from './favorites-bar'

const documentKey = { documentId: 'plan' }
const names = ['ink', 'line', 'cloud', 'eraser'] as const

const order = () =>
  selectCurrentFavoriteToolbar(getState())
    ?.toolIds.map((id) => favoriteToolbarsStore.getState().tools[id]?.name)
    .join(' ')
const inHand = () => selectCurrentToolRecord(getState())?.id
const button = (id: string) => find(`[data-favorite-tool="${id}"]`)

function middleOf(element: Element): [number, number] {
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

async function drag(from: Element, to: readonly [number, number]) {
  const [x, y] = middleOf(from)
  await realInput.mouse('down', [x, y])
  await realInput.mouse('move', [x, y - 6])
  for (const part of [0.3, 0.6, 0.9, 1]) {
    await realInput.mouse('move', [x + (to[0] - x) * part, y + (to[1] - y) * part])
    await new Promise(requestAnimationFrame)
  }
}

beforeEach(async () => {
  await page.viewport(1200, 800)
  addDocument({ id: 'plan', title: 'Plan', role: 'owner' })
  favoriteToolbarsStore.resetToInitialState()
  setFavoriteMenu(null)
  setToolbarCollapse('auto')
  addTools(names.map((name) => ({ ...TOOL_CATALOGUE[name], id: `my ${name}` })))
  addToolbar({ id: GUEST_TOOLBAR_ID, name: 'Mine', icon: 'star', toolIds: names.map((name) => `my ${name}`) })
  dispatch(setCurrentTool('pan'))
  mount(
    <div style={{ position: 'relative', width: 1200, height: 800 }}>
      <FavoritesBar documentKey={documentKey} corner={document.body} />
    </div>,
  )
  await vi.waitFor(() => button('my ink'))
})

test('a digit or a click takes a tool in hand, another one opens its properties', async () => {
  await userEvent.keyboard('2')
  expect(inHand()).toBe('my line')
  await userEvent.keyboard('0')
  expect(inHand()).toBe('my eraser')
  await userEvent.keyboard('7')
  expect(inHand()).toBe('my eraser')
  await userEvent.click(button('my cloud'))
  expect([inHand(), document.querySelector('[data-tool-editor]')]).toEqual(['my cloud', null])
  await userEvent.click(button('my cloud'))
  await vi.waitFor(() => find('[data-tool-editor]'))
  await userEvent.keyboard('1')
  expect(inHand()).toBe('my ink')
  await vi.waitFor(() => expect(document.querySelector('[data-tool-editor]')).toBeNull())
  await userEvent.click(button('my ink'))
  await vi.waitFor(() => find('[data-tool-editor]'))
  await userEvent.keyboard('1')
  await vi.waitFor(() => expect(document.querySelector('[data-tool-editor]')).toBeNull())
})

test('folds with the properties that are open beside it', async () => {
  await userEvent.keyboard('11')
  await vi.waitFor(() => find('[data-tool-editor]'))
  await userEvent.click(find('[data-toolbar-handle]'))
  await expect.element(page.getByRole('button', { name: 'Show favorite tools' })).toBeVisible()
  expect(document.querySelector('[data-tool-editor]')).toBeNull()
})

test('the tool in hand is dragged to another place, or into the trash', async () => {
  await userEvent.click(button('my cloud'))
  await drag(button('my cloud'), middleOf(button('my ink')))
  // The pointer is on no tool, so none of them tells its name.
  expect(document.elementFromPoint(...middleOf(button('my ink')))?.closest('[data-favorite-tool]')).toBeNull()
  await vi.waitFor(() =>
    expect(button('my ink').getBoundingClientRect().y).toBeGreaterThan(middleOf(button('my cloud'))[1]),
  )
  await realInput.mouse('up', middleOf(button('my cloud')))
  await vi.waitFor(() => expect(order()).toBe('cloud ink line eraser'))

  const [x, y] = middleOf(find('[role=toolbar]'))
  const above = y - find('[role=toolbar]').offsetHeight / 2 - 41
  await drag(button('my cloud'), [x, above])
  await vi.waitFor(() => find('[role=toolbar] .scale-125'))
  await realInput.mouse('up', [x, above])
  await vi.waitFor(() => expect(order()).toBe('ink line eraser'))
})

test('more tools than there is room for are scrolled', async () => {
  const toolIds = Array.from({ length: 25 }, (_, index) => `tool ${index}`)
  addTools(toolIds.map((id) => ({ ...TOOL_CATALOGUE.ink, id })))
  addToolbar({ id: GUEST_TOOLBAR_ID, name: 'Mine', icon: 'star', toolIds })
  const first = await vi.waitFor(() => button('tool 0'))
  const { y } = first.getBoundingClientRect()
  await realInput.wheel(middleOf(first), [0, 200])
  await vi.waitFor(() => expect(first.getBoundingClientRect().y).toBeLessThan(y - 100))
})

test('a tile of the picker is found by its name, and comes to the end or where it is dropped', async () => {
  await userEvent.click(page.getByRole('button', { name: 'Add tool', exact: true }))
  await userEvent.fill(page.getByPlaceholder('Search tools...'), 'sqare')
  await drag(find('[data-tool=rectangle]'), [middleOf(button('my line'))[0], middleOf(button('my line'))[1] - 12])
  await realInput.mouse('up', [middleOf(button('my line'))[0], middleOf(button('my line'))[1] - 30])
  await vi.waitFor(() => expect(order()).toBe('ink rectangle line cloud eraser'))
  // The new tool's properties stand open.
  await vi.waitFor(() => find('[data-tool-editor]'))
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[data-tool-editor]')).toBeNull())
  await userEvent.click(page.getByRole('button', { name: 'Add tool', exact: true }))
  await userEvent.click(find('[data-tool=arrow]'))
  await vi.waitFor(() => expect(order()).toBe('ink rectangle line cloud eraser arrow'))
})

test('tools are moved and removed by keys, and the focus stays on the toolbar', async () => {
  button('my line').focus()
  await userEvent.keyboard('{ArrowDown}')
  expect(document.activeElement).toBe(button('my cloud'))
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}')
  expect(order()).toBe('ink cloud line eraser')
  await vi.waitFor(() => expect(document.activeElement).toBe(button('my cloud')))
  await userEvent.keyboard('{Delete}')
  expect(order()).toBe('ink line eraser')
  await vi.waitFor(() => expect(document.activeElement).toBe(button('my line')))
})
