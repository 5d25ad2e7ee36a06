/*
 * Runs the side panel slots in a real browser, inside a canvas grid with stand-alone buttons for
 * the tools, the selection menu and the utility bar. Tests drive the shared layout store or real
 * pointer and key input, then check the measured geometry, the accessible regions and the store.
 * Since layout changes reach the page with a delay, most expectations are polled. The store
 * outlives each test, so the setup before each one closes the slots and resets the size that the
 * numbers build on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { lazyPart } from '@/core/async/load-part'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { CanvasGrid, CanvasGridArea } from '../grid/canvas-grid'
import { canvasPanelLayoutStore as layout } from '../panel-layout'
import { toggleOnlyPanel } from '../panel-toggles'
import { PanelSearchInput } from '../side-panel/panel-search-input'
import { SIDE_PANELS } from '../side-panel-table'
import { SidePanelSlot } from './side-panel-slot'

const Contents = lazyPart(async () => () => <p>Contents</p>)
/**
 * The field asks for the focus itself, which the last test observes.
 */
const WithField = lazyPart(async () => () => (
  <>
    <p>Contents</p>
    <PanelSearchInput isAskedFor value="" onValueChange={() => {}} />
  </>
))
const { layers, search, annotationsHistory } = SIDE_PANELS
/**
 * The real definitions stay, apart from contents that are simple and known. The subtitle of
 * `search` is made to fail, to show that its panel survives that.
 */
const PANELS = {
  layers: { ...layers, Contents },
  search: { ...search, Contents: WithField, Subtitle: lazyPart(() => Promise.reject(new Error('No connection')), 1) },
  annotationsHistory: { ...annotationsHistory, Contents: WithField },
}
/**
 * Without a header, a banner or a sidebar, the canvas begins at x = 0, so its left edge directly
 * shows the room a panel takes.
 */
const FURNITURE = {
  headerHeight: 0,
  sidebarWidth: 0,
  toolbarHeight: 38,
  utilityBarHeight: 36,
  bannerHeight: 0,
  rightDockInset: 0,
  mobileFooterHeight: 0,
}
const documentKey = { documentId: 'plan' }
/**
 * One spy serves all the buttons, so tests clear it first and count calls.
 */
const press = vi.fn()

const slots = (isMobile: boolean) => (
  <CanvasGrid panelRegistry={PANELS} isMobile={isMobile} furniture={FURNITURE}>
    <CanvasGridArea name="canvas">
      <button
        type="button"
        data-selection-menu=""
        className="pointer-events-auto absolute top-0 right-0"
        onClick={press}
      >
        Duplicate
      </button>
      <button type="button" data-floating-grid="" className="pointer-events-auto w-40 self-end" onClick={press}>
        Pen
      </button>
    </CanvasGridArea>
    <CanvasGridArea name="utility">
      <button type="button" data-utility-bar="" className="size-full" onClick={press}>
        Undo
      </button>
    </CanvasGridArea>
    <SidePanelSlot name="left" documentKey={documentKey} />
    <SidePanelSlot name="bottom" documentKey={documentKey} />
  </CanvasGrid>
)
let draw: ReturnType<typeof mount>

beforeEach(async () => {
  await page.viewport(1200, 700)
  // The right slot isn't drawn here, but its state is in the same store.
  for (const slot of ['left', 'bottom', 'right'] as const) layout.closeSlot(slot)
  // 340 is the starting width for the sums in the tests below.
  layout.setPanelSize({ panelId: 'layers', size: { width: 340 } })
  draw = mount(slots(false))
})

const width = () => find('[data-panel-container]').getBoundingClientRect().width
const canvasLeft = () => find('[data-canvas-grid-area=canvas]').getBoundingClientRect().left
const edge = (name = 'Resize Layers') => page.getByRole('separator', { name })
/**
 * The edge is found by its accessible name, which changes to "Open Layers" when the panel is
 * folded.
 */
const isOpen = (label: string) => page.getByRole('region', { name: label }).query() !== null

// Dragging from 340 to 440 has to widen the panel and shift the canvas by the same 100 pixels,
// with a mouse and with a finger.
test.each(['mouse', 'touch'] as const)('an edge is dragged by %s, and pushes the pages at once', async (pointer) => {
  layout.openPanel({ slot: 'left', panelId: 'layers', pinned: true })
  await expect.element(edge()).toBeVisible()
  // The press below aims at x = 340, so the panel must have reached its full width first.
  await vi.waitFor(() => expect(canvasLeft()).toBe(340))
  const move = (x: number) =>
    pointer === 'mouse' ? realInput.mouse('move', [x, 300]) : realInput.touch('move', [x, 300])
  await (pointer === 'mouse' ? realInput.mouse('down', [340, 300]) : realInput.touch('start', [340, 300]))
  await move(400)
  await move(440)
  await vi.waitFor(() => expect([width(), canvasLeft()]).toEqual([440, 440]))
  // Nobody else needs to know before it is let go.
  expect(layout.getState().panelSizes.layers?.width).toBe(340)
  // Letting go is what writes the new width to the store.
  await (pointer === 'mouse' ? realInput.mouse('up', [440, 300]) : realInput.touch('end'))
  await vi.waitFor(() => expect(layout.getState().panelSizes.layers?.width).toBe(440))
})

test('keys move an edge too; two clicks give the first size back, and one closes the panel', async () => {
  layout.openPanel({ slot: 'left', panelId: 'layers', pinned: true })
  await expect.element(edge()).toBeVisible()
  find('[data-slot-resize-handle]').focus()
  // 340 + 10 + 10 - 50 = 310: two plain steps outwards and one with Shift back.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Shift>}{ArrowLeft}{/Shift}')
  await vi.waitFor(() => expect(width()).toBe(310))
  await edge().dblClick()
  await vi.waitFor(() => expect(width()).toBe(340))
  await edge().click()
  await vi.waitFor(() => expect(isOpen('Layers')).toBe(false))
})

test('a panel over the pages folds to its edge, unfolds, and closes with a press beside it', async () => {
  // Without `pinned` the panel lies over the pages, and the canvas keeps its left edge at 0.
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  await edge().click()
  // Folded, the panel leaves an edge of 4 pixels, and the canvas starts beside it.
  await vi.waitFor(() => expect([isOpen('Layers'), canvasLeft()]).toEqual([false, 4]))
  await edge('Open Layers').click()
  await vi.waitFor(() => expect([isOpen('Layers'), canvasLeft()]).toEqual([true, 0]))
  // x = 800 is well outside the panel, which ends at 340.
  await realInput.mouse('down', [800, 300])
  await realInput.mouse('up', [800, 300])
  await vi.waitFor(() => expect(isOpen('Layers')).toBe(false))
})

test('on a phone, a press on the edge of a panel closes it; one that was folded in a wider window unfolds', async () => {
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  // The slot is folded while the wide layout is drawn, and the store keeps that when the phone
  // layout replaces it.
  layout.collapseSlot({ slot: 'left', collapsed: true })
  draw(slots(true))
  // Opening from a toggle has to undo the folding too, or the panel would stay hidden.
  toggleOnlyPanel('layers')
  await vi.waitFor(() => expect(isOpen('Layers')).toBe(true))
  await edge().click()
  // The empty list tells closing from folding, which would also make the region vanish.
  await vi.waitFor(() => expect(layout.getState().slots.left.activePanels).toEqual([]))
})

test.each([
  ['left', 'layers', 'Layers'],
  ['bottom', 'annotationsHistory', 'Annotation History'],
] as const)(
  'the bars below the pages and beside a selection can be used while a panel at the %s lies over the pages',
  async (slot, panelId, label) => {
    layout.openPanel({ slot, panelId })
    await vi.waitFor(() => expect(isOpen(label)).toBe(true))
    press.mockClear()
    // The button fills the whole bar, so the click is placed away from the panel: far to the right
    // of one at the left, near the left corner for one at the bottom.
    await page
      .getByRole('button', { name: 'Undo' })
      .click({ position: slot === 'left' ? { x: 1100, y: 10 } : { x: 9, y: 9 } })
    await page.getByRole('button', { name: 'Duplicate' }).click()
    // Two calls mean that both clicks reached their buttons, and neither closed the panel.
    expect([press.mock.calls.length, isOpen(label)]).toEqual([2, true])
  },
)

test('a favourite tool is chosen before the panel over the pages closes, for the tools move then', async () => {
  layout.openPanel({ slot: 'bottom', panelId: 'annotationsHistory' })
  await vi.waitFor(() => expect(isOpen('Annotation History')).toBe(true))
  press.mockClear()
  // The press is split into down and up because the order matters: closing on the way down would
  // move the tool from under the pointer before its click.
  await realInput.mouse('down', [1100, 50])
  expect(isOpen('Annotation History')).toBe(true)
  await realInput.mouse('up', [1100, 50])
  // The click has arrived once, and the panel has closed after it.
  await vi.waitFor(() => expect([press.mock.calls.length, isOpen('Annotation History')]).toEqual([1, false]))
})

test('two panels over the pages lie beside each other', async () => {
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  layout.openPanel({ slot: 'bottom', panelId: 'annotationsHistory' })
  // The bottom panel begins where the left one, 340 wide, ends.
  await vi.waitFor(() => expect(find('[data-panel-container=bottom]').getBoundingClientRect().left).toBe(340))
})

test('a panel goes to another side by its menu, and two share a slot', async () => {
  layout.openPanel({ slot: 'left', panelId: 'annotationsHistory', pinned: true })
  await page.getByRole('button', { name: 'Panel settings' }).click()
  // The single move that is possible stands directly in the menu, with the whole sentence as its
  // name.
  await page.getByRole('menuitem', { name: 'Move to Bottom' }).click()
  await vi.waitFor(() => expect(find('[data-panel-container]').dataset.panelContainer).toBe('bottom'))
  // The left slot is free again after the move, so it can take two other panels while the first
  // stays at the bottom.
  layout.openPanel({ slot: 'left', panelId: 'layers' })
  layout.splitSlot({ slot: 'left', panelIdB: 'search' })
  // Of the three panels now open, the two that share the left slot show one pin between them and
  // the bottom one has its own, which makes two. The pattern matches "Pin panel" and "Unpin panel"
  // alike.
  await vi.waitFor(() => expect([isOpen('Layers'), isOpen('Search')]).toEqual([true, true]))
  // One pin for both
  expect(page.getByRole('button', { name: /pin panel/i }).elements()).toHaveLength(2)
})

test('a panel shows without what can’t be fetched for its header', async () => {
  layout.openPanel({ slot: 'left', panelId: 'search', pinned: true })
  await expect.element(page.getByText('Contents')).toBeVisible()
  // The pin stands in the same header as the subtitle that failed, so the failure has taken
  // nothing else with it.
  await expect.element(page.getByRole('button', { name: 'Unpin panel' })).toBeVisible()
})

test('the field of a panel takes the keys when somebody opens it, not when it comes with a document or gets a neighbour', async () => {
  const focused: (string | null | undefined)[] = []
  // Notes the label of the panel around whatever gets the focus, or undefined outside of one.
  const note = ({ target }: Event) => focused.push((target as Element).closest('section')?.ariaLabel)
  document.addEventListener('focusin', note)
  const open = async (slot: 'left' | 'bottom', panelId: string, label: string) => {
    // Emptied before opening, so the list must then hold this panel's focus and nothing else. A
    // field that wrongly took the focus after an earlier step would come first in the list and
    // keep it from matching.
    focused.length = 0
    layout.openPanel({ slot, panelId, pinned: true })
    await vi.waitFor(() => expect(focused).toEqual([label]))
  }
  await open('left', 'search', 'Search')
  // Another document
  draw(null)
  // The search panel is mounted anew from the stored layout, without anybody having opened it.
  draw(slots(false))
  await open('bottom', 'annotationsHistory', 'Annotation History')
  layout.openPanel({ slot: 'bottom', panelId: null })
  await vi.waitFor(() => expect(isOpen('Annotation History')).toBe(false))
  // The search panel gets a neighbour, which must not make its field take the focus again.
  layout.splitSlot({ slot: 'left', panelIdB: 'layers' })
  await open('bottom', 'annotationsHistory', 'Annotation History')
  // The listener sits on the document, which outlives the test.
  document.removeEventListener('focusin', note)
})
