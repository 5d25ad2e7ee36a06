import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AnnotationRecord } from '@/annotations/records'
import type { ToolId } from '@/annotations/tool-catalogue'
import { pathToPoints } from '@/core/geometry/polygons'
import { tellLeaving } from '@/core/messaging/leaving'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo } from '@/documents/annotations/history'
import { getPageSelection } from '@/documents/annotations/selection'
import { unfinishedWork } from '@/documents/annotations/unfinished-work'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'
import { takeBackPoint } from './unfinished-shape'

type Point = readonly [x: number, y: number]

setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0 }])
const initialState = getState()
beforeEach(async () => {
  await page.viewport(900, 820)
  setWholeState(initialState)
})

function open(toolId: ToolId, turns = 0) {
  dispatch(setCurrentTool(toolId))
  return mount(
    <div style={{ width: 900, height: 800 }}>
      <SampleToolPage toolId={toolId} turns={turns} />
    </div>,
  )
}

const markups = (): AnnotationRecord[] => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})
const vertices = () => document.querySelectorAll('[data-vertex-index]').length
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function click(...points: Point[]) {
  for (const at of points) {
    await realInput.mouse('move', at)
    await realInput.click(at)
    await wait(30)
  }
}

async function drag(from: Point, to: Point) {
  await realInput.mouse('move', from)
  await realInput.mouse('down', from)
  await realInput.mouse('move', [from[0] + 8, from[1]])
  await realInput.mouse('move', to)
  await realInput.mouse('up', to)
  await wait(50)
}

const A: Point = [300, 200]
const B: Point = [450, 200]
const C: Point = [450, 320]
const D: Point = [300, 320]

test.each<[string, ToolId, Point[], string, number]>([
  ['a double click ends a polyline', 'polyLine', [A, B, C, C], 'polyLine', 3],
  ['a click on its first point closes a polygon', 'polygon', [A, B, C, A], 'polygon', 3],
  ['the buttons leave a small shape room to grow', 'polygon', [A, [330, 200], [330, 170], [300, 170], A], 'polygon', 4],
  ['a polyline that is closed ends where it began', 'polyLength', [A, B, C, A], 'polyLength', 4],
  ['a perimeter is a chain of lengths', 'perimeter', [A, B, C, C], 'polyLength', 3],
  ['a volume is an area with a depth', 'volume', [A, B, C, D, A], 'area', 4],
])('%s', async (_, toolId, points, type, count) => {
  open(toolId)
  await click(...points)
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type }]))
  const [markup] = markups()
  expect(pathToPoints(markup?.geometry ?? [])).toHaveLength(count)
  expect([getPageSelection(getState(), SAMPLE_PAGE), vertices()]).toEqual([[markup?.id], 0])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toEqual([])
})

const box = (x: number, y: number, width: number, height: number): Point[] => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
]

test.each<[ToolId, string, Point[]]>([
  ['polygon', 'at a corner of', box(450, 200, 150, 120)],
  ['area', 'at a corner of', box(450, 200, 150, 120)],
  ['area', 'right beside', box(300, 330, 150, 90)],
  ['area', 'within', box(330, 220, 90, 30)],
])('the next %s may begin %s the last one', async (toolId, _, corners) => {
  open(toolId)
  await click(A, B, C, D, A)
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  await click(...corners)
  await userEvent.keyboard('{Enter}')
  const counts = () => markups().map(({ geometry = [] }) => pathToPoints(geometry).length)
  await vi.waitFor(() => expect(counts()).toEqual([4, 4]))
})

test.each([
  ['dragged', () => drag(A, C)],
  ['set point by point', () => click(A, B, C, D, A)],
])('an area is dragged from the corner of one that was %s', async (_, makeFirst) => {
  open('area')
  await makeFirst()
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const [first] = markups()
  await drag([454, 200], [600, 320])
  await vi.waitFor(() => expect(markups()).toEqual([first, expect.anything()]))
})

test('the corner of an area that was set point by point is corrected by up to half of that', async () => {
  open('area')
  await click(A, B, C, D, A)
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const [first] = markups()
  await drag(C, [510, 360])
  await vi.waitFor(() => expect(markups()).not.toEqual([first]))
  expect(markups()).toMatchObject([{ id: first?.id }])
})

test('the number of a small area is moved as soon as that was dragged', async () => {
  open('area')
  await drag(A, [380, 260])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const { left, top, width, height } = find('[aria-label="Caption Gripper"]').getBoundingClientRect()
  await drag([left + width / 2, top + height / 2], [420, 300])
  expect(markups()).toHaveLength(1)
})

test('a slow click that slips sets a corner on that of a dragged area', async () => {
  open('area')
  await drag(A, C)
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const [first] = markups()
  await realInput.mouse('move', B)
  await realInput.mouse('down', B)
  await wait(200)
  await realInput.mouse('move', [B[0] + 2, B[1]])
  await realInput.mouse('up', [B[0] + 2, B[1]])
  await vi.waitFor(() => expect(vertices()).toBe(1))
  expect(markups()).toEqual([first])
})

test('a slow double click only ends an area', async () => {
  open('area')
  await click(A, B, C, D)
  const start = performance.now()
  for (const time of [start, start + 400]) {
    await realInput.mouse('down', A, { time })
    await realInput.mouse('up', A, { time: time + 50 })
    await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  }
  await wait(50)
  expect(vertices()).toBe(0)
})

test('a right click within a measured perimeter is meant for that', async () => {
  open('perimeter')
  await click(A, B, C, D)
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  await realInput.click([340, 240], { button: 'right' })
  await vi.waitFor(() => expect(getState().documentViewer?.selectionMenu.contextMenuPoint).toBeTruthy())
})

test('a corner that is moved a little begins no area', async () => {
  open('area')
  await click(A, B, C, D, A)
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  const [before] = markups()
  await realInput.mouse('move', C)
  await realInput.mouse('down', C)
  await realInput.mouse('move', [C[0] + 5, C[1]])
  await realInput.mouse('up', [C[0] + 5, C[1]])
  await vi.waitFor(() => expect(markups()).not.toEqual([before]))
  expect(vertices()).toBe(0)
})

test.each<[ToolId, string]>([
  ['polygon', 'rectangle'],
  ['area', 'rectangleArea'],
])('the first drag with the tool %s draws a %s', async (toolId, type) => {
  open(toolId)
  await drag(A, C)
  expect(markups()).toMatchObject([{ type }])
})

test.each<[string, () => unknown]>([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['undo', takeBackPoint],
])('%s takes back one point after the other, Enter keeps what there is', async (_, takeBack) => {
  open('polyLine')
  await drag(A, B)
  await click(C, D)
  await takeBack()
  await vi.waitFor(() => expect([vertices(), markups()]).toEqual([3, []]))
  const enter = vi.fn(({ defaultPrevented }: KeyboardEvent) => defaultPrevented)
  window.addEventListener('keydown', enter, { once: true })
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(pathToPoints(markups()[0]?.geometry ?? [])).toHaveLength(3))
  // Else it would press a button of the question for the page's scale.
  expect(enter).toHaveReturnedWith(true)
})

test('an area that crosses itself says so and waits until it is mended, also while another tool is used', async () => {
  const show = open('area')
  await click(A, C, B, D)
  await userEvent.keyboard('{Enter}')
  expect([markups(), vertices()]).toEqual([[], 4])
  expect(Object.values(getState().messages.collection)).toMatchObject([{ children: 'Cannot self-intersect' }])
  show(null)
  await wait(50)
  open('area')
  await vi.waitFor(() => expect(vertices()).toBe(4))
  // A vertex that is dragged elsewhere mends it.
  await drag(D, [600, 260])
  await drag([600, 260], [380, 150])
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'area' }]))
})

test('a finger sets points, with taps and by drags, and ends with a tap on the first one', async () => {
  open('area')
  const tap = async (at: Point) => {
    await realInput.tap(at)
    await wait(50)
  }
  await tap(A)
  await tap(B)
  await realInput.touch('start', [500, 400])
  await realInput.touch('move', [480, 360])
  await realInput.touch('move', C)
  await realInput.touch('end')
  await wait(50)
  expect([vertices(), markups()]).toEqual([3, []])
  await tap(A)
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'area' }]))
})

test('a finger that keeps a shape clicks on nothing that appears in place of the button', async () => {
  open('polygon')
  for (const at of [A, B, C]) {
    await realInput.tap(at)
    await wait(30)
  }
  const clicked: number[] = []
  const hear = ({ clientX }: MouseEvent) => clicked.push(clientX)
  document.addEventListener('click', hear)
  const { left, top, width } = find('[aria-label="Confirm"]').getBoundingClientRect()
  await realInput.tap([left + width / 2, top + width / 2])
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  const beside = 600
  await realInput.tap([beside, 500])
  await vi.waitFor(() => expect(clicked).toContain(beside))
  expect(clicked).toEqual([beside])
  document.removeEventListener('click', hear)
})

test('buttons above the shape keep it or give it up, also on a turned page', async () => {
  open('polygon', 1)
  await click(A, B, C)
  const { left, top, width } = find('[aria-label="Confirm"]').getBoundingClientRect()
  expect(top).toBeLessThan(A[1])
  await click([left + width / 2, top + width / 2])
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'polygon' }]))
})

const keptWork = async () =>
  (await unfinishedWork.transaction((stored) => stored.getAll())).map(({ val }) => JSON.parse(val))

test('a single point is nothing to keep; a shape that is none yet goes on where it was when the browser has ended the page', async () => {
  const show = open('polygon')
  await click(A)
  tellLeaving()
  await wait(200)
  expect(await keptWork()).toEqual([])
  await click(B)
  const [left] = await vi.waitFor(async () => {
    const works = await keptWork()
    expect(works).toMatchObject([{ shape: { points: [{}, {}] } }])
    return works
  })
  await userEvent.keyboard('{Escape}{Escape}')
  await vi.waitFor(async () => expect(await unfinishedWork.getAllKeys()).toEqual([]))
  show(null)
  await unfinishedWork.set('left behind', JSON.stringify(left))
  open('polygon')
  await vi.waitFor(() => expect(vertices()).toBe(2))
  await click(C)
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'polygon' }]))
  await vi.waitFor(async () => expect(await unfinishedWork.getAllKeys()).toEqual([]))
})

test('a shape is a markup as soon as its page is closed, and grows on while the user only looks elsewhere', async () => {
  open('polygon')
  await click(A, B, C)
  tellLeaving()
  expect([vertices(), markups()]).toEqual([3, []])
  await vi.waitFor(async () => expect(await keptWork()).toMatchObject([{ changes: [{ after: { type: 'polygon' } }] }]))
  dispatchEvent(new Event('pagehide'))
  expect(markups()).toMatchObject([{ type: 'polygon' }])
  await vi.waitFor(async () => expect(await unfinishedWork.getAllKeys()).toEqual([]))
})

test('a shape that ends as another tool is taken has its buttons at once', async () => {
  const show = open('polygon')
  await click(A, B, C)
  show(null)
  open('select')
  await vi.waitFor(() => expect(find('[aria-label="Rotate Gripper"]').ariaHidden).toBe('false'))
})

test('putting the tool away keeps a shape that is one, and drops what is none yet', async () => {
  const show = open('polygon')
  await click(A, B, C)
  show(null)
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  const showAgain = open('polygon')
  await click([600, 500], [650, 500])
  showAgain(null)
  await wait(50)
  expect(markups()).toHaveLength(1)
})
