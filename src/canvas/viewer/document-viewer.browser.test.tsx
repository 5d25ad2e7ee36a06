/*
 * Runs the viewer in a real browser and checks it by what is painted, by its scene and by the
 * address. Most tests go through one helper, which puts a small file, a document and an active tab
 * into the store, mounts the viewer and waits for its scene. Store, address and history outlive a
 * single test, so document ids are counted up, the hash is emptied before each test, and what a
 * test lays over the pages it takes away again. Painting and motion end later, so most
 * expectations are retried; those that are not check what must hold at once.
 */
import { useLayoutEffect } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { computePageDimensions } from '@/annotations/page-dimensions'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect, rectHeight, ZERO_INSETS } from '@/core/geometry/rectangles'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { dispatch, getState } from '@/core/store/access'
import { type DocumentKey, withBookDocumentId } from '@/core/values/document-keys'
import { historySteps } from '@/documents/annotations/history'
import { canvasPageSelectionSet } from '@/documents/annotations/selection'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { keepFile } from '@/documents/opening/sample-document'
import { rotatePagesAction } from '@/documents/operations/page-operations'
import { addDocument } from '@/documents/store/documents-slice'
import { deletePages, getPageAtIndex, setDocumentPages } from '@/documents/store/pages-slice'
import { addActiveTab, updateActiveTab, type ViewSettings } from '@/documents/store/tabs'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { screenColors } from '@/ui/kit/screen-colors'
import { setToolsAnnotation } from '../toolbox/edited-annotation'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { DocumentViewer } from './document-viewer'
import { canvasOverlayInitialize, canvasOverlaySet } from './overlay'
import { turnToPage } from './viewer-commands'

/**
 * A plain page here measures 200 by 300 points, so fitted into this view it has a scale of exactly
 * 2 in both directions and leaves no margin.
 */
const WIDTH = 400
const HEIGHT = 600

beforeEach(async () => {
  await page.viewport(WIDTH, HEIGHT)
  // The viewer opens at the page that the hash names, so a hash left by the test before would move
  // the start of the next one.
  replaceLocation((location) => ({ ...location, hash: '' }))
})

/** A red square of 20 points in the lower left corner of a white page */
const RED_CORNER = '1 0 0 rg 0 0 20 20 re f'

/**
 * Gives each document an id of its own, so that pages, tabs and kept places of one test don't turn
 * up in another.
 */
let count = 0

/**
 * Puts a document on the screen and resolves once its scene is laid out, which doesn't mean that
 * its pages are painted. A test that opens the same document again passes its own key.
 */
async function open(
  pages: Parameters<typeof keepFile>[1],
  settings: Partial<ViewSettings> = {},
  documentKey: DocumentKey = { documentId: `viewer-${++count}` },
) {
  const { documentId } = documentKey
  // The order counts: the file must be there before anything opens it, and the tab must be active
  // before the settings, which go to whichever tab is active.
  await keepFile(documentId, pages)
  addDocument({ id: documentId, title: 'Plan' })
  addActiveTab({ id: documentId, documentId })
  updateActiveTab({ pageFit: 'page', pageLayout: 'single', continuousMode: true, ...settings })
  const ref: { current: DocumentViewerInstance | null } = { current: null }
  const draw = mount(
    <div style={{ width: WIDTH, height: HEIGHT }}>
      <DocumentViewer documentKey={documentKey} viewerRef={ref} noViewportPadding />
    </div>,
  )
  const viewer = await vi.waitFor(() => {
    // Outside of continuous mode the scene holds one page, otherwise all of them. With two pages
    // to a spread and continuous mode off, this would wait in vain.
    expect(ref.current?.viewport?.getScene()?.items).toHaveLength(settings.continuousMode === false ? 1 : pages.length)
    return ref.current as DocumentViewerInstance
  })
  const { viewport } = viewer
  if (!viewport) throw new Error('No viewport')
  return { documentId, viewer, viewport, close: () => draw(null) }
}

/**
 * Takes a new picture of the screen with each call; the function it resolves to looks up colours
 * in that one picture. A retried expectation must therefore call it again.
 */
const readScreen = () => screenColors(document.body)

const RED = '#ff0000'
const WHITE = '#ffffff'

// The square lies at the lower left of the unturned page, and a quarter turn clockwise brings it
// to the top left. The last case cuts 10 points off the bottom: the page of 100 by 100 points is
// shown at scale 4, which leaves 80 by 40 pixels of red.
it.each([
  ['upright', '', 'bottom left'],
  ['on its side', '/Rotate 90', 'top left'],
  ['on its head', '/Rotate 180', 'top right'],
  ['on its other side', '/Rotate 270', 'bottom right'],
  ['in part', '/CropBox[0 10 100 110]', 'bottom left'],
])('shows a page %s', async (_, entries, corner) => {
  const { viewport } = await open([{ content: RED_CORNER, entries }])
  const box = viewport.getSceneItemAbsoluteLayout(0) ?? { left: 0, top: 0, right: 0, bottom: 0 }
  // Five pixels inwards is clear of the blurred edge of the page and still well within the red
  // square in every case.
  const corners = {
    'top left': [box.left + 5, box.top + 5],
    'top right': [box.right - 5, box.top + 5],
    'bottom left': [box.left + 5, box.bottom - 5],
    'bottom right': [box.right - 5, box.bottom - 5],
  }
  await vi.waitFor(async () => {
    const colorAt = await readScreen()
    const colors = Object.entries(corners).map(([name, [x = 0, y = 0]]) => [name, colorAt(x, y)])
    // All four corners are compared, so red in the right place is not enough: the other three must
    // be white.
    expect(colors).toEqual(Object.keys(corners).map((name) => [name, name === corner ? RED : WHITE]))
  })
})

it('shows a page on the larger sheet that it was put on', async () => {
  const { documentId, viewport, viewer } = await open([{ content: RED_CORNER }])
  const page = getPageAtIndex(documentId, 0)(getState())
  if (!page) throw new Error('No page')
  // Left, top, right and bottom, counted upwards from the page's lower left corner. The sheet adds
  // 100 points on the left and 50 below, so it measures 300 by 350.
  const [cropBounds, extendedCropBounds] = [[0, 300, 200, 0] as const, [-100, 300, 200, -50] as const]
  setDocumentPages(documentId, [
    {
      ...page,
      extendedBackground: { color: '#0000ff', standardTemplate: 'Blank' },
      dimensions: computePageDimensions({ rotation: 0, cropBounds, extendedCropBounds }),
    },
  ])
  // The scene takes the new sizes in with a later render. Measured before that, the page would
  // still be 200 wide.
  await vi.waitFor(() => expect(viewport.getScene()?.width).toBe(300))
  viewer.go(0, { duration: 0 })
  const { left = 0, bottom = 0 } = viewport.getSceneItemAbsoluteLayout(0) ?? {}
  const scale = viewport.getScale()
  await vi.waitFor(async () => {
    const colorAt = await readScreen()
    // 60 points above the sheet's bottom is 10 above the page's, at the height of the red square.
    // Across, 50 is on the added strip, 110 is 10 points into the page and so red, and 150 is 50
    // points into it, past the square.
    const colors = [50, 110, 150].map((x) => colorAt(left + x * scale, bottom - 60 * scale))
    expect(colors).toEqual(['#0000ff', RED, WHITE])
  })
})

it('turns the old picture of a page that is turned, until there is a new one', async () => {
  const { documentId, viewer, viewport } = await open([{ content: RED_CORNER }, {}])
  // The old picture must be there before the page is turned, or there would be nothing to turn.
  await vi.waitFor(() => expect(document.querySelector('[data-page-number="1"] img')).not.toBeNull())
  const handle = getDocumentHandle({ documentId })
  const pageId = getPageAtIndex(documentId, 0)(getState())?.id ?? ''
  await dispatch(rotatePagesAction(documentId, [pageId], 1, handle))
  viewer.go(0, { duration: 0 })
  const { left = 0, top = 0 } = viewport.getSceneItemAbsoluteLayout(0) ?? {}
  const isRight = async () => expect((await readScreen())(left + 5, top + 5)).toBe(RED)
  // Not retried: right after the turn, the old picture must already have its red corner at the top
  // left. The second check is for the newly drawn canvas, which must not be turned once more.
  await isRight()
  await vi.waitFor(() => expect(document.querySelector('[data-page-number="1"] canvas')).not.toBeNull())
  await isRight()
})

it('is exactly sharp wherever the view rests', async () => {
  // Lines as wide as a pixel of the screen at this zoom
  const lines = Array.from({ length: 20 }, (_, index) => `${100 + index * 0.5} 100 0.25 20 re f`)
  const { viewport } = await open([{ content: lines.join(' ') }])
  // The y here counts downwards: the lines reach from 100 to 120 above the bottom, so their middle
  // is at 300 - 110 = 190. At scale 4 a line of 0.25 points is one pixel wide, and the step of 0.5
  // points is two.
  viewport.goToPointAtScale({ x: 105, y: 190 }, 4, { duration: 0 })
  // Leaves the view between two pixels on purpose, which the viewer has to make up for once it
  // rests.
  viewport.translate(-0.4, 0)
  await vi.waitFor(async () => {
    const colorAt = await readScreen()
    const row = Array.from({ length: 12 }, (_, index) => colorAt(WIDTH / 2 + index, HEIGHT / 2))
    // Lines and gaps of one pixel each take turns, so every second pixel has one colour, and the
    // whole row has two.
    expect(new Set(row.filter((_, index) => index % 2 === 0)).size).toBe(1)
    expect(new Set(row).size).toBe(2)
  })
})

it.each([
  ['among all', true],
  ['one by one', false],
])('opens at the page of the address, and keeps the address up to date: pages %s', async (_, continuousMode) => {
  // The address counts pages from 1 and the viewer from 0, so #3 stands for index 2. It is set
  // before opening, since the start page is taken from it.
  replaceLocation((location) => ({ ...location, hash: '#3' }))
  const { viewer } = await open([{}, {}, {}, {}], { continuousMode })
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(2))
  viewer.go(1)
  await vi.waitFor(() => expect(getHistory().location.hash).toBe('#2'))
  viewer.goNext()
  await vi.waitFor(() => expect(getHistory().location.hash).toBe('#3'))
  // The other direction: a change of the address alone, while the document is open, moves the
  // view.
  replaceLocation((location) => ({ ...location, hash: '#4' }))
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(3))
})

interface RouteProps {
  readonly documentId: string
  readonly viewerRef: { current: DocumentViewerInstance | null }
}

/** Its tab is shown only once the pages are there. */
function Route({ documentId, viewerRef }: RouteProps) {
  // Effects of children run before those of their parent, so the viewer is mounted while the tab
  // of the previous document is still the active one.
  useLayoutEffect(() => addActiveTab({ id: documentId, documentId }), [documentId])
  return (
    <div style={{ width: WIDTH, height: HEIGHT }}>
      <DocumentViewer documentKey={{ documentId }} viewerRef={viewerRef} noViewportPadding />
    </div>
  )
}

// The page of 200 by 600 points tells the fits apart: as a whole it has scale 1, by its width 400
// / 200 = 2. If the setting of the first tab leaked into the second document, that would open at
// 2.
it('fits the next document as its own tab says, which is shown only once the pages are there', async () => {
  const ids = ['left-behind', 'gone-to']
  for (const id of ids) {
    await keepFile(id, [{ entries: '/MediaBox[0 0 200 600]' }])
    addDocument({ id, title: 'Notes' })
    // Opened beforehand, so that the pages are in the store when the viewer first renders.
    await getDocumentHandle({ documentId: id }).init()
  }
  const viewerRef: { current: DocumentViewerInstance | null } = { current: null }
  const scale = () => viewerRef.current?.viewport?.getScale()
  const draw = mount(<Route documentId="left-behind" viewerRef={viewerRef} />)
  await expect.poll(scale).toBeCloseTo(1)
  updateActiveTab({ pageFit: 'width' })
  await vi.waitFor(() => {
    // Repeated with each try, because the viewer goes by the fit of its last render, and the new
    // setting may not have reached it yet.
    viewerRef.current?.go(0, { duration: 0 })
    expect(scale()).toBeCloseTo(2)
  })
  draw(<Route documentId="gone-to" viewerRef={viewerRef} />)
  await expect.poll(scale).toBeCloseTo(1)
})

it('comes back to the exact place after a reload or from another document, but not for a link to the same page', async () => {
  const documentKey = { documentId: 'reloaded' }
  const first = await open([{}, {}, {}, {}], {}, documentKey)
  first.viewer.go(2, { duration: 0 })
  first.viewport.zoomBy(3, { x: 50, y: 80 })
  const place = first.viewport.getTransformation()
  // The place is written into the history entry with some delay. Closing earlier could leave
  // nothing to come back to.
  await vi.waitFor(() => expect(window.history.state.place).toBeDefined())
  first.close()
  const again = await open([{}, {}, {}, {}], {}, documentKey)
  expect(again.viewport.getTransformation()).toEqual(place.map((value) => expect.closeTo(value, 3)))
  again.close()
  const other = await open([{}])
  other.close()
  // Without a page in the address, the kept place decides, even though another document was open
  // in between.
  replaceLocation((location) => ({ ...location, hash: '' }))
  const back = await open([{}, {}, {}, {}], {}, documentKey)
  expect(back.viewport.getTransformation()).toEqual(place.map((value) => expect.closeTo(value, 3)))
  back.close()
  // Names the page that the kept place is on, yet as a link it must show that page afresh, at a
  // smaller scale than the one zoomed in to. The first number of the transformation is that scale.
  replaceLocation((location) => ({ ...location, hash: '#3' }))
  const linked = await open([{}, {}, {}, {}], {}, documentKey)
  expect(linked.viewport.getScale()).toBeLessThan(place[0])
})

it('never shows an empty desk, however far the view leaps', async () => {
  const { viewport } = await open(Array.from({ length: 40 }, () => ({})))
  // Pages are about as high as the view, so this leaps some 30 pages on, far past what was drawn
  // at the start.
  viewport.translate(0, -30 * HEIGHT)
  // What is painted next
  await Promise.resolve()
  const { first, last } = viewport.getVisibleItemsRange()
  const shown = [first, last].map((index) => document.querySelector(`[data-page-number="${index + 1}"]`))
  // That the first index is above 20 proves that the leap took place; without it, the pages of the
  // start would pass as well.
  expect([first > 20, ...shown]).toEqual([true, expect.any(Element), expect.any(Element)])
})

it('turns one page for a burst of the wheel where pages are shown one by one', async () => {
  const { viewer } = await open([{}, {}, {}, {}], { continuousMode: false })
  // Six pixels are below the 8 that it takes to turn a page, so this must do nothing.
  await realInput.wheel([200, 300], [0, 6])
  // The first of the two turns the page and locks the wheel for 400 milliseconds; the second falls
  // into that pause.
  await Promise.all([realInput.wheel([200, 300], [0, 60]), realInput.wheel([200, 300], [0, 60])])
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(1))
  // Longer than the pause, so that a turn that came late would show, and the next wheel event is
  // no longer held back.
  await new Promise((resolve) => setTimeout(resolve, 450))
  expect(viewer.getCurrentPage()).toBe(1)
  await realInput.wheel([200, 300], [0, -60])
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(0))
  viewer.go(3)
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(3))
  expect([viewer.isPageInScene(3), viewer.isPageInScene(0), viewer.canGoNext()]).toEqual([true, false, false])
})

it('stays at its page where pages are shown one by one, whichever others are deleted', async () => {
  const { viewer, documentId } = await open([{}, {}, {}, {}], { continuousMode: false })
  const [first = '', second = '', third = '', last = ''] = viewer.getPages()
  const shown = () => viewer.viewport?.getScene()?.items.map(({ key }) => key)
  viewer.go(3)
  await vi.waitFor(() => expect(shown()).toEqual([last]))
  deletePages(documentId, [first])
  await vi.waitFor(() => expect(viewer.getPages()).toHaveLength(3))
  // The page shown has moved from index 3 to 2, but the viewer follows its id, not its index.
  expect(shown()).toEqual([last])
  // Its own place is taken by the one before it.
  deletePages(documentId, [last])
  // Index 2 is past the end of the two pages left, so it is lowered to 1, where the third page now
  // is.
  await vi.waitFor(() => expect(shown()).toEqual([third]))
  deletePages(documentId, [second])
  await vi.waitFor(() => expect(viewer.getPages()).toEqual([third]))
  expect(shown()).toEqual([third])
})

// The second page is 400 by 900 points and needs a scale of 2/3 to be 600 pixels high. At the
// first page's scale of 2 it would be 1800.
it('fits each page into the view where pages are shown one by one, unless the reader has zoomed in', async () => {
  const { viewer, viewport } = await open([{}, { entries: '/MediaBox[0 0 400 900]' }, {}], { continuousMode: false })
  // One page at a time is in the scene, so index 0 is whichever page is shown.
  const height = () => Math.round(rectHeight(viewport.getSceneItemAbsoluteLayout(0) ?? ZERO_INSETS))
  expect(height()).toBe(HEIGHT)
  viewer.goNext()
  await vi.waitFor(() => expect([viewer.getCurrentPage(), height()]).toEqual([1, HEIGHT]))
  turnToPage(viewer, 0)
  await vi.waitFor(() => expect([viewer.getCurrentPage(), height()]).toEqual([0, HEIGHT]))
  turnToPage(viewer, 1)
  await vi.waitFor(() => expect([viewer.getCurrentPage(), height()]).toEqual([1, HEIGHT]))
  // After this the page no longer counts as fitted, so the next one is gone to with the scale
  // preserved, to the last digit.
  viewport.zoomBy(3)
  const scale = viewport.getScale()
  viewer.goNext()
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(2))
  expect(viewport.getScale()).toBe(scale)
})

it('has the next page ready where pages are shown one by one', async () => {
  const { viewer } = await open([{}, {}, {}], { continuousMode: false })
  const pictures = (place: string) => [...document.querySelectorAll<HTMLImageElement>(`${place} img`)]
  // From page 0 the viewer prepares up to four pages from the start on, which here are all three,
  // the shown one included.
  await vi.waitFor(() => expect(pictures('[hidden]').filter(({ src }) => src)).toHaveLength(3))
  const next = pictures('[hidden]')[1]?.src
  viewer.go(1)
  await vi.waitFor(() => expect(pictures('[data-page-number="2"]')[0]?.src).toBeTruthy())
  // Another one would have been read anew, while the page was white.
  expect(pictures('[data-page-number="2"]')[0]?.src).toBe(next)
})

it('turns pages with the keys, unless these move what is selected', async () => {
  const { viewer, viewport, documentId } = await open([{}, {}, {}])
  viewport.zoomBy(1.3)
  const scale = viewport.getTargetScale()
  await userEvent.keyboard('{ArrowRight}')
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(1))
  const pageId = getPageAtIndex(documentId, 0)(getState())?.id ?? ''
  // With a markup selected, the arrow keys belong to it, so the next press must leave the page
  // alone. PageDown turns pages all the same.
  canvasPageSelectionSet({ documentId, pageId, page: 1 }, ['markup'])
  await userEvent.keyboard('{ArrowRight}')
  expect(viewer.getCurrentPage()).toBe(1)
  await userEvent.keyboard('{PageDown}')
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(2))
  await userEvent.keyboard('{Home}')
  await vi.waitFor(() => expect(viewer.getCurrentPage()).toBe(0))
  // None of the turns by key may have changed the zoom that the reader chose.
  expect(viewport.getTargetScale()).toBeCloseTo(scale)
})

it('goes on by whole rows as long as they are in view', async () => {
  const { viewer, viewport } = await open([{}, {}, {}, {}, {}, {}], { pageLayout: 'double' })
  // The whole row of two is in view, so the step is a row: from index 0 to 0 + 2. The index is
  // returned at once, before the motion ends.
  expect(viewer.goNext()).toBe(2)
  // Whether a row is in view is judged by the visible area of the moment, so the motion has to end
  // before the next step is tried.
  await vi.waitFor(() => expect(viewport.isAnimating).toBe(false))
  viewport.zoomBy(4)
  const current = viewer.getCurrentPage()
  // Zoomed in, the row reaches beyond the view, and the step shrinks to a single page.
  expect(viewer.goNext()).toBe(current + 1)
})

it('lays another document over the pages, each in its own colour', async () => {
  const key = (bookId: string) => withBookDocumentId({ projectId: 'p', kind: 'drawing', bookId, rev: 1 })
  // Both squares are drawn in black, so any colour seen comes from the overlay. One covers 0 to
  // 100 across, the other 50 to 150.
  const square = (x: number) => ({ content: `${x} 0 100 100 re f` })
  const over = key('over')
  await keepFile(over.documentId, [square(50)])
  addDocument({ id: over.documentId, title: 'Over' })
  const { viewport } = await open([square(0)], {}, key('under'))
  canvasOverlayInitialize(key('under'), [['over', 1, 'layer']])
  const { left = 0, bottom = 0 } = viewport.getSceneItemAbsoluteLayout(0) ?? {}
  const scale = viewport.getScale()
  await vi.waitFor(async () => {
    const colorAt = await readScreen()
    // At 25 there is just the lower document, at 75 both, whose red and blue darken to black, at
    // 125 just the upper one, and at 175 neither.
    const colors = [25, 75, 125, 175].map((x) => colorAt(left + x * scale, bottom - 50 * scale))
    expect(colors).toEqual([RED, '#000000', '#0000ff', WHITE])
  })
  // The overlay is in the shared store and would otherwise last into the next test.
  canvasOverlaySet()
})

it('lays a page over the next one while something is made on it, whose buttons reach there', async () => {
  const { documentId } = await open([{}, {}])
  const pageId = getPageAtIndex(documentId, 0)(getState())?.id
  const levels = () => [1, 2].map((number) => getComputedStyle(find(`[data-page-number="${number}"]`)).zIndex)
  setToolsAnnotation(normalizeAnnotation({ type: 'text', pageId }))
  await vi.waitFor(() => expect(levels()).toEqual(['2', '1']))
  setToolsAnnotation(null)
  await vi.waitFor(() => expect(levels()).toEqual(['1', '1']))
})

it('goes to what is undone on another page, and stays where that can be seen', async () => {
  const { documentId, viewer, viewport } = await open(Array.from({ length: 9 }, () => ({})))
  const annotation = normalizeAnnotation({ type: 'rectangle', geometry: rectToPath(makeRect(10, 10, 50, 50)) })
  // Acts as if a markup on that page had been undone, without a real change: the viewer listens to
  // the step alone.
  const undoOn = (index: number) => {
    const pageKey = { documentId, pageId: viewer.getPages()[index] ?? '', page: index + 1 }
    const changes = [{ before: { pageKey, annotation } }]
    historySteps.trigger({ documentKey: { documentId }, changes, createdAt: 0, action: 'undo' })
  }
  undoOn(8)
  await expect.poll(() => viewport.getSceneItemVisibleBox(8)).not.toBeNull()
  // The target, not the present position, is compared, so a motion still under way doesn't matter.
  // A second undo in the same place must set no new target.
  const place = viewport.getTargetTransformation()
  undoOn(8)
  expect(viewport.getTargetTransformation()).toEqual(place)
})

it('reads the pages to a screen reader, whose cursor the view follows', async () => {
  // The word is split by a hyphen at the end of a line; it must be read in one piece, with the
  // line break after it.
  const { viewer } = await open([{ content: "BT /F1 12 Tf 20 TL 9 200 Td (with run-) ' (ning water) ' ET" }, {}])
  const heard = (name: string) => {
    const lines = document.querySelector(`[aria-label="${name}"] > :first-child`)
    // The words are in the content of a pseudo-element, not in the document's text, which is why
    // they are read from the computed style and textContent must lack them.
    return { lines, words: lines && getComputedStyle(lines, '::before').content }
  }
  await expect.poll(() => heard('Page 1 of 2').words).toBe(String.raw`"with running\a water\a "`)
  await expect.poll(() => heard('Page 2 of 2').words).toBe('"This page has no text. It may be a picture."')
  expect(document.body.textContent).not.toContain('water')
  expect(viewer.getCurrentPage()).toBe(0)
  // Stands in for the cursor of a screen reader, which moves the selection as it reads.
  getSelection()?.collapse(heard('Page 2 of 2').lines)
  await expect.poll(() => viewer.getCurrentPage()).toBe(1)
})
