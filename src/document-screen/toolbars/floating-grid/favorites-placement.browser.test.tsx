/*
 * Tests the favourites toolbar in a real browser: dragging, moving by keys, folding and removing a
 * tool. Each test mounts the bar in a box of chosen width and compares what is on screen with what
 * the store holds. The stores outlive a test, so beforeEach sets them up anew.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { addToolbar, addTools, favoriteToolbarsStore, GUEST_TOOLBAR_ID } from '@/canvas/toolbox/favorite-toolbars'
import { getState } from '@/core/store/access'
import { selectUserLocalSetting } from '@/core/user/current-user'
import { addDocument } from '@/documents/store/documents-slice'
import { find, mount, nextFrame } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { FavoritesBar } from '../toolbar-dock/favorites-bar'
import { saveToolbarPlacement, selectToolbarPlacement, setToolbarCollapse } from './toolbar-place'

const names = ['ink', 'line', 'note'] as const
const handle = () => page.getByRole('button', { name: 'Drag toolbar' })
/**
 * The place where the bar is shown now, which during a drag differs from the saved one.
 */
const place = () => find('[data-toolbar-place]').dataset.toolbarPlace
const screen = (width: number) => (
  <div style={{ position: 'relative', width, height: 700 }}>
    <FavoritesBar documentKey={{ documentId: 'plan' }} corner={document.body} />
  </div>
)

beforeEach(async () => {
  await page.viewport(1200, 800)
  addDocument({ id: 'plan', title: 'Plan', role: 'owner' })
  favoriteToolbarsStore.resetToInitialState()
  // The ids must be the same as in toolIds below, as the toolbar refers to its tools by id.
  addTools(names.map((name) => ({ ...TOOL_CATALOGUE[name], id: `my ${name}` })))
  addToolbar({ id: GUEST_TOOLBAR_ID, name: 'Mine', icon: 'star', toolIds: names.map((name) => `my ${name}`) })
  saveToolbarPlacement('right')
  setToolbarCollapse('auto')
})

test('the toolbar is dropped at the top; far from all places it goes back', async () => {
  mount(screen(1200))
  await expect.element(handle()).toBeVisible()
  const { x, y } = handle().element().getBoundingClientRect()
  // Presses and moves but doesn't release, so the moves further down continue the same drag.
  // Waiting a frame after each point lets the page react before the next.
  const moveTo = async (...points: [number, number][]) => {
    await realInput.mouse('down', [x + 9, y + 9])
    for (const point of points) {
      await realInput.mouse('move', point)
      await nextFrame()
    }
  }
  await moveTo([x, y - 20], [600, 30])
  await vi.waitFor(() => expect(place()).toBe('top'))
  // The bar already stands at the top, but nothing is saved until the button is released.
  expect(selectToolbarPlacement(getState())).toBe('right')
  await realInput.mouse('move', [600, 400])
  await vi.waitFor(() => expect(place()).toBe('right'))
  await realInput.mouse('move', [600, 30])
  await vi.waitFor(() => expect(place()).toBe('top'))
  await realInput.mouse('up', [600, 30])
  await vi.waitFor(() => expect(selectToolbarPlacement(getState())).toBe('top'))
  // A drag is no click, which would fold it.
  await expect.element(handle()).toBeVisible()
})

test('keys move it, and a click folds it until it is wanted again', async () => {
  mount(screen(1200))
  await expect.element(handle()).toBeVisible()
  ;(handle().element() as HTMLElement).focus()
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}')
  expect(place()).toBe('left')
  await handle().click()
  await page.getByRole('button', { name: 'Show favorite tools' }).click()
  await expect.element(handle()).toBeVisible()
})

test('a click folds it and brings it back, also when the hand slips a little', async () => {
  mount(screen(1200))
  const folded = page.getByRole('button', { name: 'Show favorite tools' })
  async function clickSlipping(button: typeof folded) {
    await expect.element(button).toBeVisible()
    const { x, y } = button.element().getBoundingClientRect()
    // A slip of 5 pixels across and 1 down, which must still count as a click.
    const to = [x + 14, y + 10] as const
    // All at once: a press that lasts a second begins a drag.
    await Promise.all([realInput.mouse('down', [x + 9, y + 9]), realInput.mouse('move', to), realInput.mouse('up', to)])
  }
  await clickSlipping(handle())
  await clickSlipping(folded)
  await expect.element(handle()).toBeVisible()
  expect(selectToolbarPlacement(getState())).toBe('right')
  // Undefined even though beforeEach saved 'right', so this setting can't be read in place of
  // selectToolbarPlacement.
  expect(selectUserLocalSetting('toolbarPosition')(getState())).toBeUndefined()
})

test('without room at its edge, it folds by itself', async () => {
  saveToolbarPlacement('top')
  // By toolbarFits, with the gap of 10 and size of 38 seen in placement.test.ts, a toolbar at the
  // top needs 7 × 38 + 60 = 326. A room 985 wide leaves just 326, one of 970 only 320. Both are
  // above 960, where shownPlacement would move it to the right instead.
  const redraw = mount(screen(985))
  await expect.element(handle()).toBeVisible()
  redraw(screen(970))
  await expect.element(page.getByRole('button', { name: 'Show favorite tools' })).toBeVisible()
})

test('a tool of other devices tells what it does, and can be removed', async () => {
  mount(screen(1200))
  await page.getByRole('button', { name: 'Favorite Tool Note' }).click()
  // The heading comes from the panel that opens on the click, and the button to remove the tool is
  // looked for only after it.
  await expect.element(page.getByRole('heading', { name: 'Notes' })).toBeVisible()
  await page.getByRole('button', { name: 'Remove tool' }).click()
  await expect.element(page.getByRole('button', { name: 'Favorite Tool Note' })).not.toBeInTheDocument()
})
