import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { normalizeAnnotation } from '@/annotations/records'
import { isPutAside, setLastDrawn } from '@/canvas/interaction/aside'
import { CanvasContextMenuRoot, useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { pointsToPath } from '@/core/geometry/path-commands'
import { rectToQuad } from '@/core/geometry/quads'
import { makeRect, rectCorners } from '@/core/geometry/rectangles'
import { appConfig } from '@/core/platform/environment'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { setFeatureFlag } from '@/core/user/feature-flags'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo } from '@/documents/annotations/history'
import { setPageSelection } from '@/documents/annotations/selection'
import { addDocument } from '@/documents/store/documents-slice'
import { addLayer } from '@/documents/store/layers'
import { parseHyperlinkUrl } from '@/documents/store/page-links'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { setSelectionMenuPlacement, setTextSelect } from '@/documents/store/viewer-state'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { TextHighlights } from '../page-content/text-highlights'
import { SelectionMenu } from './menu/selection-menu'
import { SelectionDataProvider } from './selection-data'

const box = (id: string, left: number, draft: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({
    type: 'rectangle',
    id,
    userId: 'guest',
    geometry: pointsToPath(rectCorners({ left, top: 100, right: left + 50, bottom: 150 }), true),
    ...draft,
  })

function Page() {
  const menu = useCanvasContextMenu()
  return <SampleToolPage toolId="select" openContextMenu={menu?.open} closeContextMenu={menu?.close} />
}

const DIMENSIONS = pageDimensionsFromCrop([0, 800, 600, 0], 0)

/** The words lie on the page beside its markups. */
function PageWithWords() {
  return (
    <>
      <Page />
      <div data-page={0}>
        <TextHighlights pageKey={SAMPLE_PAGE} pageIndex={0} dimensions={DIMENSIONS} />
      </div>
    </>
  )
}

const asItIs = (bar: ReactNode) => bar

async function open(markups: readonly AnnotationRecord[], selection: readonly string[] = [], dock = asItIs) {
  await page.viewport(900, 900)
  const map = Object.fromEntries(markups.map((markup) => [markup.id, markup]))
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, selection))
  addDocument({ id: SAMPLE_PAGE.documentId, title: '', role: 'owner' })
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0, dimensions: DIMENSIONS }])
  mount(
    <CanvasContextMenuRoot>
      <div style={{ width: 800, height: 800 }}>
        <PageWithWords />
      </div>
      <SelectionDataProvider documentKey={SAMPLE_PAGE} canMarkup>
        <SelectionMenu dock={dock} />
      </SelectionDataProvider>
    </CanvasContextMenuRoot>,
  )
  await expect.poll(() => document.querySelector('[data-playground]')).not.toBeNull()
}

const item = (name: string | RegExp) => page.getByRole('menuitem', { name, exact: typeof name === 'string' })
const markups = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})

test('the menu key asks about the selection: it is locked, and then only what needs no change is left', async () => {
  await open([box('a', 100), box('b', 200)], ['a', 'b'])
  await userEvent.keyboard('{ContextMenu}')
  await item(/^Lock/).click()
  await vi.waitFor(() => expect(markups().every(({ isLocked }) => isLocked)).toBe(true))
  await expect.poll(() => document.querySelector('[role=menu]')).toBeNull()
  await userEvent.keyboard('{ContextMenu}')
  await expect.element(item(/^Unlock/)).toBeVisible()
  await expect.element(item('Delete')).toHaveAttribute('aria-disabled', 'true')
  await item('Duplicate').click()
  await vi.waitFor(() => expect(markups()).toHaveLength(4))
})

test('the menu key marks the words that are selected', async () => {
  await open([])
  const word = { ...rectToQuad(makeRect(100, 700, 200, 720)), text: 'Walls' }
  setTextSelect({ [SAMPLE_PAGE.pageId]: [word] })
  await expect.poll(() => document.querySelector('[data-selected-text]')).not.toBeNull()
  await userEvent.keyboard('{ContextMenu}')
  await item('Text Highlight').click()
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'textHighlight', content: 'Walls' }]))
  setTextSelect(null)
  await userEvent.keyboard('{ContextMenu}')
  await expect.element(page.getByRole('menu', { name: 'Page context menu' })).toBeVisible()
})

test('the subject is edited where the menu was', async () => {
  await open([box('a', 100), box('b', 200)], ['a', 'b'])
  await userEvent.keyboard('{ContextMenu}')
  await item('Edit subject').click()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  await userEvent.keyboard('Doors{Enter}')
  await vi.waitFor(() => expect(markups().map(({ subject }) => subject)).toEqual(['Doors', 'Doors']))
})

test('the bar at the bottom shows the selection in its own colour, and its windows open at the bar', async () => {
  setSelectionMenuPlacement('docked')
  const atBottom = (bar: ReactNode) => <div className="fixed bottom-0 left-0">{bar}</div>
  await open([box('a', 100, { stroke: '#0066D4' })], ['a'], atBottom)
  const bar = page.getByRole('toolbar', { name: 'Selection' })
  await expect.poll(() => bar.element().querySelector('svg')?.outerHTML).toContain('#0066D4')
  await bar.getByRole('button', { name: 'More' }).click()
  await item('Edit subject').click()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  const below = (element: Element) => window.innerHeight - element.getBoundingClientRect().bottom
  await expect.poll(() => below(page.getByRole('dialog').element())).toBeLessThan(60)
  setSelectionMenuPlacement('insitu')
})

test('markups go to another layer, in one step; the menu says where they are', async () => {
  addLayer(SAMPLE_PAGE.documentId, { id: 'walls', label: 'Walls', isStatic: false, isPrivate: false })
  await open([box('a', 100), box('b', 200, { layerId: 'walls' })], ['a', 'b'])
  await userEvent.keyboard('{ContextMenu}')
  await item('Change layer').click()
  const layer = (name: RegExp) => page.getByRole('menuitemcheckbox', { name })
  await expect.element(layer(/^General/)).toHaveTextContent('General(1)')
  await layer(/^Walls/).click()
  await vi.waitFor(() => expect(markups().map(({ layerId }) => layerId)).toEqual(['walls', 'walls']))
  canvasHistoryBookUndo(SAMPLE_PAGE)
  await vi.waitFor(() => expect(markups().map(({ layerId }) => layerId)).toEqual([undefined, 'walls']))
})

test('a note is kept when the user goes on elsewhere, and not when its window is cancelled', async () => {
  await open([box('a', 100, { content: 'Old' })], ['a'])
  const note = () => page.getByRole('textbox', { name: 'Note' })
  const openNote = async () => {
    await page.getByRole('button', { name: 'Note', exact: true }).click()
    await expect.element(note()).toHaveFocus()
  }
  await openNote()
  await note().fill('Never mind')
  await userEvent.keyboard('{Escape}')
  await expect.element(note()).not.toBeInTheDocument()
  await openNote()
  await note().fill('New')
  await realInput.mouse('move', [600, 600])
  await realInput.click([600, 600])
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'New' }]))
})

test('a comment on marked words begins below them, and goes on where it ended', async () => {
  await open([box('a', 100, { type: 'textHighlight', content: 'work schedule.' })], ['a'])
  const note = () => page.getByRole('textbox', { name: 'Note' })
  const write = async (keys: string) => {
    await page.getByRole('button', { name: 'Note', exact: true }).click()
    await expect.element(note()).toHaveFocus()
    await userEvent.keyboard(keys)
    await page.getByRole('button', { name: 'Save' }).click()
    await expect.element(note()).not.toBeInTheDocument()
    return markups()[0]?.content
  }
  expect(await write('x{Backspace}')).toBe('work schedule.')
  expect(await write('Please')).toBe('work schedule.\nPlease')
  expect(await write(' check')).toBe('work schedule.\nPlease check')
})

test('a bar that is out of the way takes no press from what lies below it', async () => {
  dispatch(setCurrentTool('rectangle'))
  await open([box('a', 100)], ['a'])
  const bar = page.getByRole('toolbar', { name: 'Selection' })
  const takesPresses = () => getComputedStyle(bar.element()).pointerEvents
  await expect.poll(takesPresses).toBe('auto')
  setLastDrawn('a')
  await expect.poll(takesPresses).toBe('none')
  // A measurement that was pasted comes only after its page has a scale.
  dispatch(setCurrentTool('select'))
  await expect.poll(takesPresses).toBe('auto')
  setLastDrawn('a')
  await expect.poll(() => isPutAside('a')(getState())).toBe(false)
})

test('the arrows walk along the bar, past its lines', async () => {
  await open([box('a', 100)], ['a'])
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await expect.element(button('Line style')).toBeVisible()
  button('Line style').element().focus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(button('Duplicate')).toHaveFocus()
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.element(button('Fill')).toHaveFocus()
})

test('in a low window, what has no room in a window of the bar can be scrolled to', async () => {
  await open([box('a', 100)], ['a'])
  await page.viewport(900, 200)
  await page.getByRole('button', { name: 'Stroke' }).click()
  const [dialog, last] = [page.getByRole('dialog'), page.getByRole('slider').last()]
  const bottom = (locator: Locator) => locator.element().getBoundingClientRect().bottom
  await expect.poll(() => bottom(last)).toBeGreaterThan(bottom(dialog))
  last.element().scrollIntoView()
  await expect.poll(() => bottom(last)).toBeLessThan(bottom(dialog))
})

test('a colour is taken back with the window of all colours still open', async () => {
  await open([box('a', 100, { stroke: '#0066D4' })], ['a'])
  await page.getByRole('button', { name: 'Stroke' }).click()
  await page.getByRole('button', { name: 'More colors' }).click()
  const other = page.getByRole('radiogroup', { name: 'Colors 1' }).getByRole('radio').last()
  await other.click()
  await vi.waitFor(() => expect(markups()).not.toMatchObject([{ stroke: '#0066D4' }]))
  await userEvent.keyboard('{Control>}z{/Control}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ stroke: '#0066D4' }]))
  await expect.element(other).toBeVisible()
})

test('a link that is to lead to a page leads to the one that is shown', async () => {
  await open([box('a', 100, { type: 'hyperlink', uri: 'https://example.com/' })], ['a'])
  await page.getByRole('button', { name: 'Link', exact: true }).click()
  await page.getByRole('radio', { name: 'Page' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Page number' })).toHaveValue('1')
  await vi.waitFor(() =>
    expect(parseHyperlinkUrl(markups()[0]?.uri ?? '')).toMatchObject({ type: 'page', pageId: SAMPLE_PAGE.pageId }),
  )
})

test('a menu opens for a selection with a damaged markup', async () => {
  const damaged = { ...box('damaged', 100), type: 'length', geometry: 'nonsense' } as unknown as AnnotationRecord
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await open([damaged, box('b', 200)], ['damaged', 'b'])
  await userEvent.keyboard('{ContextMenu}')
  await item('Delete').click()
  await vi.waitFor(() => expect(markups()).toEqual([]))
  log.mockRestore()
})

test('staff who look into a damaged markup get its record, and that of its neighbour', async () => {
  const damaged = { ...box('damaged', 100), type: 'length', geometry: 'nonsense' } as unknown as AnnotationRecord
  vi.spyOn(appConfig, 'staffEmailDomain', 'get').mockReturnValue('maker.test')
  setCurrentUser({ id: 'guest', email: 'ada@maker.test' })
  setFeatureFlag({ flagKey: 'debugAnnotationIds', value: true })
  const log = vi.spyOn(console, 'info').mockImplementation(() => {})
  await open([damaged, box('b', 200)], ['damaged', 'b'])
  await userEvent.keyboard('{ContextMenu}')
  await item('Debug').click()
  await item('Log annotations to console').click()
  const sound = { annotation: { id: 'b' }, geometry: { boundingBox: { top: 100 } } }
  await vi.waitFor(() => expect(log.mock.lastCall?.[1]).toMatchObject({ damaged: { annotation: damaged }, b: sound }))
})

test('a right click beside all markups asks about the page', async () => {
  await open([box('a', 100, { isLocked: true })])
  const target = document.querySelector('[data-playground]')
  const { right, bottom } = target?.getBoundingClientRect() ?? new DOMRect()
  const at = { clientX: right - 5, clientY: bottom - 5 }
  target?.dispatchEvent(new MouseEvent('contextmenu', { ...at, button: 2, bubbles: true, cancelable: true }))
  await expect.element(page.getByRole('menu', { name: 'Page context menu' })).toBeVisible()
  await item('Unlock all').click()
  await vi.waitFor(() => expect(markups()[0]?.isLocked).toBe(false))
})
