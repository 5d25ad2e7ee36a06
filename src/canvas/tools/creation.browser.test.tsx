import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AnnotationRecord } from '@/annotations/records'
import type { ToolId } from '@/annotations/tool-catalogue'
import { pathToPoints } from '@/core/geometry/polygons'
import { quadEdges, rectToQuad } from '@/core/geometry/quads'
import { makeRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasPageSelectionSet, getPageSelection } from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getTextSelect, setTextSelect } from '@/documents/store/viewer-state'
import { sdkGetPageText, sdkSnapToPagePoints } from '@/documents/worker/pdf-worker-client'
import type { PageTextResult } from '@/pdf-worker/contract'
import { openPopovers } from '@/ui/kit/annotation-blocks'
import { find, mount } from '@/ui/kit/mount'
import { Popover } from '@/ui/kit/popover'
import { realInput } from '@/ui/kit/real-input'
import { setLastDrawn } from '../interaction/aside'
import { setCachedPageText } from '../pages/rasters/page-text'
import { selectCurrentTool, setCurrentTool, setToolProperties } from '../toolbox/current-tool'
import { getToolsAnnotation } from '../toolbox/edited-annotation'
import { tellPageToolStart } from '../viewport/tool-events'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'
import { TOOL_COMMANDS } from './tool-commands'

vi.mock(import('@/documents/worker/pdf-worker-client'), async (load) => ({
  ...(await load()),
  sdkSnapToPagePoints: vi.fn(),
  sdkGetPageText: vi.fn(),
  sdkFindPageCorners: async () => ({ corners: [], lines: [] }),
}))

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
})

function open(toolId: ToolId, document?: DocumentHandle) {
  dispatch(setCurrentTool(toolId))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId={toolId} document={document} />
    </div>,
  )
}

const markups = (): AnnotationRecord[] => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** The page's upper left corner lies at 100, 0. */
async function drag(
  [from, ...path]: readonly [Point, ...Point[]],
  { modifiers = [] as 'shift'[], release = true } = {},
) {
  await realInput.mouse('down', from, { modifiers })
  for (const point of path) await realInput.mouse('move', point, { modifiers })
  if (release) await realInput.mouse('up', path.at(-1) ?? from, { modifiers })
  await wait(50)
}

const FIRST: Point = [200, 100]

async function openPopover() {
  mount(
    <Popover.Root defaultOpen>
      <Popover.Content>Thickness</Popover.Content>
    </Popover.Root>,
  )
  await vi.waitFor(() => expect(openPopovers.isBlocked()).toBe(true))
  // The primitives listen a moment later.
  await wait(20)
}

test('beside an open popover, a tool draws at once; a click only closes that', async () => {
  open('rectangle')
  for (const [path, count] of [
    [[FIRST], 0],
    [[FIRST, [300, 200]], 1],
  ] as const) {
    await openPopover()
    await drag(path)
    await vi.waitFor(() => expect(openPopovers.isBlocked()).toBe(false))
    expect(markups()).toHaveLength(count)
  }
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  await openPopover()
  await realInput.click([250, 150])
  await wait(50)
  expect([openPopovers.isBlocked(), getPageSelection(getState(), SAMPLE_PAGE)]).toEqual([false, [markups()[0]?.id]])
})

test.each<ToolId>(['text', 'area'])('a click beside it begins a new %s', async (toolId) => {
  open(toolId)
  await openPopover()
  await realInput.click(FIRST)
  await vi.waitFor(() =>
    expect([openPopovers.isBlocked(), getToolsAnnotation()]).toMatchObject([false, { type: toolId }]),
  )
})

test.each<[ToolId, string, Point, Point, Point]>([
  ['rectangle', 'close beside', [290, 122], [200, 128], [290, 150]],
  ['rectangle', 'at a corner of', [290, 190], [200, 191], [290, 230]],
  ['rectangle', 'where the hand has ended', [290, 190], [290, 190], [400, 130]],
  ['area', 'where the hand has ended', [290, 190], [290, 190], [390, 130]],
  ['line', 'between the ends of', [300, 200], [270, 120], [340, 130]],
  ['length', 'on the number of', [230, 100], [215, 90], [255, 90]],
  ['length', 'at the end of', [218, 100], [218, 100], [236, 100]],
])('the next %s may begin %s the last one, which stays as it was', async (toolId, _, end, ...next) => {
  open(toolId)
  await drag([FIRST, end])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const [first] = markups()
  await drag(next)
  expect(markups()).toEqual([first, expect.anything()])
})

test.each([
  ['drawn', 107],
  ['chosen', 112],
])('a finger that misses the line it has just %s by a little moves that', async (by, y) => {
  const coarse = Object.assign(new EventTarget(), { matches: true }) as MediaQueryList
  const asked = vi.spyOn(window, 'matchMedia').mockReturnValue(coarse)
  open('line')
  await drag([FIRST, [300, 100]])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  if (by === 'chosen') {
    canvasPageSelectionSet(SAMPLE_PAGE, [])
    setLastDrawn(undefined)
    canvasPageSelectionSet(SAMPLE_PAGE, [markups()[0]?.id ?? ''])
    await vi.waitFor(() => expect(find('[data-selection-outline]')).toBeTruthy())
  }
  await drag([
    [250, y],
    [250, 150],
  ])
  asked.mockRestore()
  expect(markups()).toHaveLength(1)
})

test.each<[ToolId, string, Point, Point, object]>([
  ['rectangle', 'moved by its line', [200, 135], [60, 12], { left: 60, top: 12 }],
  ['rectangle', 'made larger by its last corner', [299, 199], [60, 12], { width: 60, height: 12 }],
  ['rectangle', 'made wider and lower by its last corner', [299, 199], [40, -20], { width: 40, height: -20 }],
  // No hand pulls quite straight.
  ['rectangle', 'made wider by the line of a side', [299, 150], [60, 12], { width: 60 }],
  ['area', 'made wider by the line of a side', [299, 150], [60, 12], { width: 60 }],
])('the last %s is %s', async (toolId, _, [x, y], [toX, toY], expected) => {
  open(toolId)
  await drag([FIRST, [250, 150], [300, 200]])
  await vi.waitFor(() => expect(find('[aria-label="Right Scale Gripper"]').ariaHidden).toBe('false'))
  const frame = () => find('[data-selection-outline]').getBoundingClientRect()
  const before = frame()
  await realInput.mouse('down', [x, y], { time: performance.now() - 200 })
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) await realInput.mouse('move', [x + toX * part, y + toY * part])
  await realInput.mouse('up', [x + toX, y + toY])
  const changes = () => {
    const { left, top, width, height } = frame()
    return {
      left: left - before.left,
      top: top - before.top,
      width: width - before.width,
      height: height - before.height,
    }
  }
  await vi.waitFor(() => expect(changes()).toEqual({ left: 0, top: 0, width: 0, height: 0, ...expected }))
  expect(markups()).toHaveLength(1)
})

test.each<[string, ToolId, Point, 'shift'[], object[]]>([
  [
    'a rectangle, whose corners begin at the same one wherever the drag began',
    'rectangle',
    [150, 60],
    [],
    [
      { type: 'M', x: 50, y: 700 },
      { type: 'L', x: 50, y: 740 },
      { type: 'L', x: 100, y: 740 },
      { type: 'L', x: 100, y: 700 },
      { type: 'Z' },
    ],
  ],
  [
    'a level arrow with Shift',
    'arrow',
    [300, 105],
    ['shift'],
    [
      { type: 'M', x: 100, y: 700 },
      { type: 'L', x: 200.12, y: 700 },
    ],
  ],
  [
    'a line that keeps to steps of 30 degrees with Shift, and its length',
    'snaplessLine',
    [260, 40],
    ['shift'],
    [
      { type: 'M', x: 100, y: 700 },
      { type: 'L', x: 142.43, y: 773.48 },
    ],
  ],
])('draws %s', async (_, toolId, to, modifiers, geometry) => {
  open(toolId)
  await drag([FIRST, [FIRST[0] + 3, FIRST[1]], to], { modifiers })
  const [markup] = markups()
  expect(markup).toMatchObject({ geometry, userId: 'guest', pageId: SAMPLE_PAGE.pageId, stroke: '#E11D2E' })
  expect(getPageSelection(getState(), SAMPLE_PAGE)).toEqual([markup?.id])
})

test('a length stands clear of what it measures by as much as its caption needs, or as the tool says', async () => {
  open('length')
  await drag([FIRST, [300, 100]])
  dispatch(setToolProperties('length', { hasDefaultLeaderLength: true }))
  await drag([
    [200, 300],
    [300, 300],
  ])
  expect(markups().map(({ type, lengthOffset }) => [type, lengthOffset])).toEqual([
    ['length', 0],
    ['length', 15.3125],
  ])
})

test('shows the markup while it is drawn, and stores nothing when Escape takes it back', async () => {
  open('ellipse')
  await drag([FIRST, [300, 200]], { release: false })
  expect(getToolsAnnotation()).toMatchObject({ id: 'toolCreation-ellipse-0' })
  expect(find('[data-playground] path[stroke="#E11D2E"]').getBoundingClientRect().width).toBeCloseTo(100, -1)
  expect(markups()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await realInput.mouse('up', [300, 200])
  await wait(50)
  expect([markups(), getToolsAnnotation(), selectCurrentTool(getState())]).toEqual([[], null, 'ellipse'])
})

test.each<[ToolId, release: boolean]>([
  ['line', false],
  ['callout', true],
  ['hyperlink', true],
])('no guides come back when a %s has ended before the drawing was searched', async (toolId, release) => {
  let answer = (_found: { x: number; y: number }[]) => {}
  const search = vi.mocked(sdkSnapToPagePoints).mockReset()
  search.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  open(toolId, { id: 'sample', getPage: async () => null } as unknown as DocumentHandle)
  const guides = () => document.querySelectorAll('#selection-snap-lines line').length
  await drag([FIRST, [300, 200]], { release: false })
  await vi.waitFor(() => expect(search).toHaveBeenCalled())
  if (release) await realInput.mouse('up', [300, 200])
  else await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(guides()).toBe(0))
  answer([{ x: 201, y: 601 }])
  await wait(50)
  expect(guides()).toBe(0)
})

const quad = rectToQuad(makeRect(90, 690, 150, 710))
const letter = { ...quad, segments: quadEdges(quad), text: 'a' }
const ONE_LETTER = {
  rects: [{ ...letter, lineIndex: 0, level: 0 }],
  lines: [{ ...letter, startIndex: 0, endIndex: 0 }],
}

test.each([
  ['marked', 'once they are, in several places, too', 'textHighlight', [185, 100], undefined, ['a', 'a']],
  ['marked', 'once, however often that was tried', 'textHighlight', [203, 102], undefined, ['a']],
  ['marked', 'never after Escape', 'textHighlight', FIRST, '{Escape}', []],
  ['selected', 'once they are', 'textSelect', FIRST, undefined, ['a']],
  ['selected', 'never after Escape', 'textSelect', FIRST, '{Escape}', []],
  ['selected', 'never after a press on another page', 'textSelect', FIRST, 'elsewhere', []],
] as const)('words that were not read yet are %s %s', async (_how, _when, toolId, second, then, expected) => {
  let answer = (_read: PageTextResult) => {}
  vi.mocked(sdkGetPageText).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  open(toolId, { id: 'sample' } as unknown as DocumentHandle)
  for (const start of [FIRST, second]) {
    await drag([start, [230, 100]], { release: false })
    // Less is a click.
    await wait(150)
    await realInput.mouse('up', [230, 100])
  }
  if (then === 'elsewhere') tellPageToolStart()
  else if (then) await userEvent.keyboard(then)
  answer(ONE_LETTER)
  await wait(50)
  const selected = Object.values(getTextSelect(getState()) ?? {}).flat() as { text: string }[]
  expect([...markups().map(({ content }) => content), ...selected.map(({ text }) => text)]).toEqual(expected)
  expect(getToolsAnnotation()).toBeNull()
})

test('a new mark leaves nothing selected, on another page either: what is written next isn’t meant for that', async () => {
  vi.mocked(sdkGetPageText).mockResolvedValue(ONE_LETTER)
  open('textHighlight', { id: 'sample' } as unknown as DocumentHandle)
  const otherPage = { ...SAMPLE_PAGE, pageId: 'other-page', page: 2 }
  canvasPageSelectionSet(otherPage, ['mark'])
  await drag([[185, 100], FIRST], { release: false })
  // Less would be a click.
  await wait(150)
  await realInput.mouse('up', FIRST)
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  expect(getPageSelection(getState(), otherPage) ?? []).toEqual([])
})

test('a slow click marks no letter when the hand slips', async () => {
  vi.mocked(sdkGetPageText).mockResolvedValue(ONE_LETTER)
  open('textHighlight', { id: 'sample' } as unknown as DocumentHandle)
  await drag([FIRST, [202, 100]], { release: false })
  await wait(150)
  await realInput.mouse('up', [202, 100])
  await wait(50)
  expect(markups()).toEqual([])
})

test('Escape clears the selection first, and then puts the tool away', async () => {
  open('rectangle')
  await drag([FIRST, [300, 200]])
  await userEvent.keyboard('{Escape}')
  expect([getPageSelection(getState(), SAMPLE_PAGE) ?? [], selectCurrentTool(getState())]).toEqual([[], 'rectangle'])
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(selectCurrentTool(getState())).toBe('pan'))
})

test('Escape unselects words with the hand, too, which nothing puts away', async () => {
  open('pan')
  const place = rectToQuad({ left: 20, top: 90, right: 60, bottom: 80 })
  setTextSelect({ [SAMPLE_PAGE.pageId]: [{ ...place, text: 'words' }] })
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(getTextSelect(getState())).toBeNull())
})

test('a tool that draws leaves nothing selected, whose handles would catch its strokes', async () => {
  open('rectangle')
  await drag([FIRST, [300, 200]])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  TOOL_COMMANDS.select.run({ documentKey: SAMPLE_PAGE })
  expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1)
  TOOL_COMMANDS.ink.run({ documentKey: SAMPLE_PAGE })
  expect(getPageSelection(getState(), SAMPLE_PAGE) ?? []).toEqual([])
})

test('the hand selects words also from a little before the first letter', async () => {
  const quad = rectToQuad(makeRect(90, 690, 150, 710))
  const letter = { ...quad, segments: quadEdges(quad), text: 'a', lineIndex: 0, level: 0 }
  setCachedPageText(SAMPLE_PAGE.pageId, { rects: [letter], lines: [{ ...letter, startIndex: 0, endIndex: 0 }] })
  open('pan')
  await wait(50)
  await realInput.mouse('move', [185, 100])
  // It rests there.
  await wait(250)
  await drag([[185, 100], FIRST], { release: false })
  await vi.waitFor(() => expect(getTextSelect(getState())).toMatchObject({ [SAMPLE_PAGE.pageId]: [{ text: 'a' }] }))
  await realInput.mouse('up', FIRST)
  setCachedPageText(SAMPLE_PAGE.pageId, null)
})

test.each<ToolId>(['length', 'line'])(
  'each %s may begin at the end of the last one; an end that is moved a little, or back, is corrected',
  async (toolId) => {
    open(toolId)
    const row: readonly Point[] = [200, 280, 360, 440].map((x) => [x, 300])
    const lengths = () =>
      markups().map(({ geometry = [] }) => {
        const [a, b] = pathToPoints(geometry)
        return Math.round(Math.abs((a?.x ?? 0) - (b?.x ?? 0)))
      })
    for (const [index, to] of row.slice(1).entries()) {
      await drag([row[index] ?? to, [to[0] - 20, to[1]], to])
      await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toEqual([markups().at(-1)?.id]))
    }
    expect(lengths()).toEqual([80, 80, 80])
    await drag([
      [440, 300],
      [445, 300],
      [455, 300],
    ])
    await vi.waitFor(() => expect(lengths()).toEqual([80, 80, 95]))
    await drag([
      [455, 300],
      [420, 300],
      [400, 300],
    ])
    await vi.waitFor(() => expect(lengths()).toEqual([80, 80, 40]))
  },
)

test('the corner of a dragged area makes that larger; a drag along its side draws the next one', async () => {
  open('area')
  const growth = () => markups().map(({ matrix }) => Math.round(matrix?.[0] ?? 1))
  await drag([FIRST, [250, 150], [280, 180]])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  await drag([[282, 182], ...[300, 320, 340, 362].map((x): Point => [x, x - 100])])
  await vi.waitFor(() => expect(growth()).toEqual([2]))
  await drag([[362, 98], ...[380, 400, 420, 440].map((x): Point => [x, x - 260])])
  await vi.waitFor(() => expect(growth()).toEqual([2, 1]))
})

test('the buttons beside what was just drawn come when the pointer rests there, and go when it rests elsewhere', async () => {
  open('rectangle')
  const rest: Point = [290, 200]
  await drag([FIRST, rest])
  const isSeen = () => find('[aria-label="Rotate Gripper"]').ariaHidden === 'false'
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  expect(isSeen()).toBe(false)
  await vi.waitFor(() => expect(isSeen()).toBe(true))
  for (const [at, isThere] of [
    [[500, 500], false],
    [[250, 150], true],
  ] as const) {
    await realInput.mouse('move', at)
    await vi.waitFor(() => expect(isSeen()).toBe(isThere))
  }
  // A finger that has moved it, and rested before it was lifted, points at nothing any more.
  await realInput.touch('start', [250, 150])
  for (const x of [300, 400, 500]) await realInput.touch('move', [x, 400])
  await wait(400)
  await realInput.touch('end')
  await vi.waitFor(() => expect(isSeen()).toBe(true))
})
