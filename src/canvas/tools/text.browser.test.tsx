import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getTextMeasurement, setTextMeasurement } from '@/annotations/text-measurement'
import type { ToolId } from '@/annotations/tool-catalogue'
import { makeRect, rectHeight, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { tellLeaving } from '@/core/messaging/leaving'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { uiSet } from '@/core/store/ui-state'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canUndo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { canvasBookSelectionClearAll, getPageSelection, setPageSelection } from '@/documents/annotations/selection'
import { unfinishedWork } from '@/documents/annotations/unfinished-work'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { removeDocument } from '@/documents/store/documents-slice'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { getMessagesList } from '@/ui/toasts/toasts-slice'
import { putAside } from '../interaction/aside'
import { useWorkLeftBehind } from '../interaction/unfinished-work'
import { setCurrentTool } from '../toolbox/current-tool'
import { SAMPLE_PAGE, SampleToolPage, sampleBox } from './sample-tool-page'

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(900, 820)
  setWholeState(initialState)
})

function screen(toolId: ToolId, turns = 0) {
  dispatch(setCurrentTool(toolId))
  return (
    <div style={{ width: 900, height: 800 }}>
      <SampleToolPage key={toolId} toolId={toolId} turns={turns} />
    </div>
  )
}
const open = (toolId: ToolId, turns?: number) => mount(screen(toolId, turns))

const markups = (): AnnotationRecord[] => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})
const area = () => document.querySelector<HTMLTextAreaElement>('[data-text-annotation-input]')
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function click(at: Point) {
  await realInput.mouse('move', at)
  await realInput.click(at)
  await wait(50)
}

test.each([0, 1, 2, 3])('a click writes a text where it was, upright on a page turned %s times', async (turns) => {
  open('text', turns)
  await click([400, 300])
  expect(document.activeElement).toBe(area())
  const { left, top, width, height } = area()?.getBoundingClientRect() ?? new DOMRect()
  expect(Math.hypot(left - 400, top - 300)).toBeLessThan(1.5)
  expect(width).toBeGreaterThan(height)
  await userEvent.keyboard('Hello')
  expect(find('[data-page] text').textContent).toBe('Hello')
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'text', content: 'Hello' }]))
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toEqual([markups()[0]?.id]))
  expect([area(), markups()[0]?.placeholder]).toEqual([null, undefined])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toEqual([])
})

test.each([
  ['a slip that just isn’t a drag yet is a click', 6, 107],
  ['a hand that slips as it clicks gets a whole line', 12, 107],
  ['a box for the number in a narrow column covers nothing beside it', 20, 20],
])('%s', async (_, moved, width) => {
  open('text')
  await realInput.mouse('down', [400, 300])
  await realInput.mouse('move', [400 + moved, 308])
  await realInput.mouse('up', [400 + moved, 308])
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  expect(area()?.getBoundingClientRect().width).toBeCloseTo(width, 0)
})

test.each([0, 1, 2, 3])('a text near the edges of a page turned %s times lies on it', async (turns) => {
  open('text', turns)
  const { right, bottom } = find('[data-page]').getBoundingClientRect()
  await click([right - 20, Math.min(bottom, 800) - 20])
  const box = await vi.waitFor(() => area()?.getBoundingClientRect() ?? Promise.reject(new Error('no text')))
  expect([box.width > 2 * box.height, box.right <= right + 1, box.bottom <= bottom + 1]).toEqual([true, true, true])
})

test('two braces offer the words that a stamp fills in; Escape closes their list, and then ends the writing', async () => {
  const list = () => document.querySelector('[role=listbox]')
  open('text')
  await click([300, 300])
  // Within braces, the testing tool looks for names of keys.
  await userEvent.keyboard('On {{{{int')
  await vi.waitFor(() => expect(list()?.textContent).toContain('Date and time (international)'))
  await userEvent.keyboard('{Enter} {{{{')
  await vi.waitFor(() => expect(list()).not.toBeNull())
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(list()).toBeNull())
  await userEvent.keyboard('x{Escape}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'On {{date.intlDateTime}} {{x' }]))
})

/** All drawings of the words on the page */
const drawn = (words: string) =>
  [...document.querySelectorAll('[data-page] text')].filter((node) => node.textContent === words)

test.each([0, 1])('words are selected by a drag that leaves the box, on a page turned %s times, too', async (turns) => {
  open('text', turns)
  await click([400, 300])
  await userEvent.keyboard('One two{Enter}three')
  const { left, right, top, height } = area()?.getBoundingClientRect() ?? new DOMRect()
  const y = top + height / 4
  const drag = async (from: Point, to: Point) => {
    await realInput.mouse('down', from)
    await realInput.mouse('move', to)
    await realInput.mouse('up', to)
    return area()?.value.slice(area()?.selectionStart, area()?.selectionEnd)
  }
  expect(await drag([left + 1, y], [right + 40, y])).toBe('One two')
  await click([right - 1, top + height - 5])
  expect(await drag([right - 1, y], [left - 40, y])).toBe('One two')
})

test('others see a new text soon after the last key; the writing goes on, and all of it is one step', async () => {
  open('text')
  await click([400, 300])
  await userEvent.keyboard('Hello')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'text', content: 'Hello' }]))
  expect([drawn('Hello').length, document.activeElement]).toEqual([1, area()])
  await userEvent.keyboard('{ArrowLeft}w')
  // The window loses the keys, while the field keeps the focus within the page.
  dispatchEvent(new FocusEvent('blur'))
  expect(markups()).toMatchObject([{ content: 'Hellwo' }])
  await userEvent.keyboard('!{Escape}')
  await vi.waitFor(() =>
    expect([markups().length, getPageSelection(getState(), SAMPLE_PAGE)]).toEqual([1, [markups()[0]?.id]]),
  )
  expect([markups()[0]?.content, drawn('Hellw!o').length]).toEqual(['Hellw!o', 1])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect([markups(), canUndo(SAMPLE_PAGE)(getState())]).toEqual([[], false])
})

test('whoever meant to keep a text, and hit the button beside it, gets it back by Undo', async () => {
  open('text')
  await click([400, 300])
  await userEvent.keyboard('Long thoughts')
  await userEvent.click(find('[aria-label="Text Cancel Gripper"]'))
  await vi.waitFor(() => expect([markups(), area(), canUndo(SAMPLE_PAGE)(getState())]).toEqual([[], null, true]))
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toMatchObject([{ content: 'Long thoughts' }])
})

test.each<[string, () => Promise<unknown>]>([
  ['emptied', () => userEvent.keyboard('{Backspace}{Backspace}{Escape}')],
  [
    'emptied, and its page is closed',
    async () => {
      await userEvent.keyboard('{Backspace}{Backspace}')
      dispatchEvent(new Event('pagehide'))
    },
  ],
])('nothing stays of a text that others have seen already when it is %s', async (_, end) => {
  open('text')
  await click([400, 300])
  await userEvent.keyboard('No')
  await vi.waitFor(() => expect(markups()).toHaveLength(1))
  await end()
  await vi.waitFor(() => expect([markups(), area(), canUndo(SAMPLE_PAGE)(getState())]).toEqual([[], null, false]))
})

test('nothing is kept of an empty box, and the press that ends the writing places no other', async () => {
  open('text')
  await click([400, 300])
  await click([500, 500])
  expect([markups(), area()]).toEqual([[], null])
  await click([400, 300])
  await userEvent.keyboard('Two-fold')
  await click([500, 500])
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Two-fold' }]))
  expect(area()).toBeNull()
})

test.each([0, 60])('right below a text, the next one begins by a press that moves by %s pixels', async (moved) => {
  open('text')
  await click([400, 300])
  await userEvent.keyboard('First line')
  const below = (area()?.getBoundingClientRect().bottom ?? 0) + 1
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  const [first] = markups()
  await realInput.mouse('down', [400, below])
  if (moved) await realInput.mouse('move', [400 + moved, below])
  await realInput.mouse('up', [400 + moved, below])
  await wait(50)
  expect([document.activeElement, area()?.value, markups()]).toEqual([area(), '', [first]])
})

test('right below an older text, a click begins the next one', async () => {
  open('text')
  await click([400, 300])
  const below = (area()?.getBoundingClientRect().bottom ?? 0) + 3
  for (const place of [
    [600, 300],
    [400, below],
  ] satisfies Point[]) {
    await userEvent.keyboard('Answer{Escape}')
    await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
    await click(place)
    expect(area()?.value).toBe('')
  }
  // Fingers are less exact.
  await userEvent.keyboard('Next{Escape}')
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  await realInput.tap([610, below])
  await vi.waitFor(() => expect(area()?.value).toBe('Answer'))
})

test('in a room or a box that was drawn before, each click begins the next text', async () => {
  const room = sampleBox('room', [0, 0, 600, 800], { fill: '#ffffff', fillOpacity: 1 })
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, { room }))
  open('text')
  for (const y of [300, 400]) {
    await click([400, y])
    expect(area()?.value).toBe('')
    await userEvent.keyboard('Kitchen{Escape}')
    await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  }
  await realInput.click([400, 600], { modifiers: ['shift'] })
  expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(2)
})

test('a finger that taps away the bar of a finished text opens no next one', async () => {
  open('text')
  await click([400, 300])
  await userEvent.keyboard('Done{Escape}')
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  putAside(null)
  // Nor does one that swipes
  await realInput.touch('start', [400, 400])
  await realInput.touch('move', [400, 460])
  await realInput.touch('end')
  expect(area()).toBeNull()
  await realInput.tap([400, 400])
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE) ?? []).toHaveLength(0))
  expect(area()).toBeNull()
})

test('a finger on another page ends the writing, keeps the words and does nothing else', async () => {
  dispatch(setCurrentTool('text'))
  const other = { ...SAMPLE_PAGE, pageId: 'other-page', page: 2 }
  mount(
    [SAMPLE_PAGE, other].map((pageKey, index) => (
      <div key={pageKey.pageId} style={{ position: 'absolute', left: index * 450, width: 440, height: 800 }}>
        <SampleToolPage toolId="text" pageId={pageKey} pageIndex={index} />
      </div>
    )),
  )
  await realInput.tap([200, 300])
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  await userEvent.keyboard('Stays')
  await realInput.tap([650, 300])
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Stays' }]))
  await wait(300)
  expect(area()).toBeNull()
})

test('a finger at the lower edge of the view writes there', async () => {
  open('text')
  await realInput.tap([400, 775])
  // The view makes room, and the tap ends with the events of a mouse.
  await wait(300)
  expect(document.activeElement).toBe(area())
})

test('the buttons below a text stay in view while it grows', async () => {
  open('text')
  await click([400, 600])
  await userEvent.keyboard('a{Enter}b{Enter}c{Enter}d{Enter}e{Enter}f{Enter}g{Enter}h{Enter}i')
  await vi.waitFor(() => {
    expect(area()?.getBoundingClientRect().height).toBeGreaterThan(150)
    expect(find('[aria-label="Text Cancel Gripper"]').getBoundingClientRect().bottom).toBeLessThan(800)
  })
})

test('the pages keep their size while a phone that lies on its side shows its keyboard', async () => {
  open('text')
  const { width } = find('[data-page]').getBoundingClientRect()
  await click([300, 20])
  find('[style*="height: 800px"]').style.height = '40px'
  await wait(300)
  await userEvent.keyboard('a{Enter}b')
  await wait(300)
  expect([area()?.value, find('[data-page]').getBoundingClientRect().width]).toEqual(['a\nb', width])
})

test('a box has room for all lines of its text once their font has come', async () => {
  open('text')
  await click([300, 300])
  await userEvent.keyboard('Quite a few words')
  const height = () => area()?.getBoundingClientRect().height ?? 0
  const [before, measurement] = [height(), getTextMeasurement()]
  setTextMeasurement((size) => ({ length }) => ({ width: length * size }))
  await vi.waitFor(() => expect(height()).toBeGreaterThan(1.4 * before))
  setTextMeasurement(measurement)
})

const onPage = () => Array.from(document.querySelectorAll('[data-page] svg text'), ({ textContent }) => textContent)

test('lines end where the field has them while one writes, and then where everybody has them', async () => {
  open('text')
  await click([300, 300])
  await userEvent.keyboard('It is a well-known one.{Enter}{Enter}Old')
  const inField = ['It is a well-', 'known one.', '', 'Old']
  expect(onPage()).toEqual(inField)
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(onPage()).toEqual(['It is a', 'well-known', 'one.', '', 'Old']))
  await vi.waitFor(() => expect(getPageSelection(getState(), SAMPLE_PAGE)).toHaveLength(1))
  uiSet('canvasEditTextAnnotation', markups()[0]?.id)
  await vi.waitFor(() => expect(onPage()).toEqual(inField))
})

test('a word that is wider than its box is seen to its end while it is written, with the caret', async () => {
  open('text')
  await click([300, 300])
  await userEvent.keyboard(`a-${'a'.repeat(40)}`)
  const { clientHeight = 0, scrollHeight = 0 } = area() ?? {}
  expect([scrollHeight - clientHeight < 8, onPage().join('')]).toEqual([true, `a-${'a'.repeat(40)}`])
})

test('the field covers none of the buttons below a text that has more lines there than it keeps', async () => {
  open('text')
  await click([300, 300])
  await userEvent.keyboard('Hallway-'.repeat(9))
  const { bottom = 0 } = area()?.getBoundingClientRect() ?? {}
  expect(find('[aria-label="Text Confirm Gripper"]').getBoundingClientRect().top).toBeGreaterThan(bottom)
})

const text = normalizeAnnotation({
  id: 'text',
  type: 'text',
  userId: 'guest',
  content: 'Old words',
  strokeWidth: 16,
  stroke: '#000000',
  bounds: makeRect(100, 400, 200, 418),
})

/** Begins to write in a stored text, and writes. It may be selected with others of its group. */
async function rewrite(words: string, stored = text, group: Record<string, AnnotationRecord> = {}) {
  const all = { ...group, text: stored }
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, all), SAMPLE_PAGE, Object.keys(all)))
  setDocumentPages(SAMPLE_PAGE.documentId, [
    { id: SAMPLE_PAGE.pageId, index: 0, dimensions: pageDimensionsFromCrop([0, 800, 600, 0], 0) },
  ])
  const draw = open('select')
  uiSet('canvasEditTextAnnotation', 'text')
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  if (words) await userEvent.keyboard(words)
  else await userEvent.clear(area() as Element)
  return draw
}

test.each<[string, (draw: ReturnType<typeof open>) => unknown]>([
  ['the keys went elsewhere', () => area()?.blur()],
  ['another tool was chosen', (draw) => draw(screen('ink'))],
  ['something else was selected', () => canvasBookSelectionClearAll()],
])('the words stay when %s, in a box that fits them and as one step', async (_, end) => {
  end(await rewrite(' and new ones'))
  await vi.waitFor(() => expect(markups()).toMatchObject([{ id: 'text', content: 'Old words and new ones' }]))
  expect(rectHeight(markups()[0]?.bounds ?? ZERO_RECT)).toBeGreaterThan(2 * 16)
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toMatchObject([{ content: 'Old words' }])
})

test('lines that are added to a text at the lower edge push it up', async () => {
  await rewrite('{Enter}second{Enter}third', { ...text, bounds: makeRect(100, 5, 200, 23) })
  area()?.blur()
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old words\nsecond\nthird' }]))
  const [written = text] = markups()
  const { top } = transformRect(written.bounds ?? ZERO_RECT, written.matrix)
  expect([top, rectHeight(written.bounds ?? ZERO_RECT) > 50]).toEqual([expect.closeTo(0, 1), true])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toMatchObject([{ content: 'Old words', matrix: text.matrix }])
})

test('an emptied text is deleted', async () => {
  await rewrite('')
  area()?.blur()
  await vi.waitFor(() => expect(markups()).toEqual([]))
})

test.each([
  ['while they are typed', () => undefined],
  ['in a pause', () => vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old words again' }]))],
])('new words in a text that somebody deletes %s come back, and the writing goes on', async (_, pause) => {
  await rewrite(' again')
  await pause()
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, {}))
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'text', content: 'Old words again' }]))
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  await userEvent.keyboard('!')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old words again!' }]))
})

test.each([
  ['Cancel', 'Old words'],
  ['Confirm', 'Old words again and again'],
])('"%s" beside a text counts for all that was written since it was opened', async (name, content) => {
  await rewrite(' again')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old words again' }]))
  await userEvent.keyboard(' and again')
  await userEvent.click(find(`[aria-label="Text ${name} Gripper"]`))
  await vi.waitFor(() => expect([markups()[0]?.content, area()]).toEqual([content, null]))
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect([markups()[0]?.content, canUndo(SAMPLE_PAGE)(getState())]).toEqual(['Old words', false])
})

test('a callout has its box where the drag leads, and is written at once', async () => {
  open('callout')
  await realInput.mouse('down', [300, 300])
  for (const x of [310, 400]) await realInput.mouse('move', [x, 310])
  await realInput.mouse('up', [400, 310])
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  await userEvent.keyboard('Fire-resistant door')
  // The field has a line more than the text keeps.
  const bottoms = (drawn: string) =>
    Array.from(document.querySelectorAll(`[data-page] svg ${drawn}`), (node) => node.getBoundingClientRect().bottom)
  expect(Math.max(...bottoms('text'))).toBeLessThan(Math.max(...bottoms('path')))
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'callout', content: 'Fire-resistant door' }]))
  const [, knee, corner, opposite] = markups()[0]?.geometry ?? []
  if (!knee || !corner || !opposite || !('x' in knee && 'x' in corner && 'x' in opposite)) throw new Error('no callout')
  expect(opposite.x - corner.x).toBeCloseTo(80, 0)
  expect(Math.max(corner.y, opposite.y)).toBeLessThan(knee.y)
})

test('the next callout begins beside the leader and the box of the last one, which stays where it is', async () => {
  open('callout')
  const draw = async (x: number, y: number) => {
    await realInput.mouse('down', [x, y])
    for (const way of [10, 40]) await realInput.mouse('move', [x + way, y + 2 * way])
    await realInput.mouse('up', [x + 40, y + 80])
    await vi.waitFor(() => expect(document.activeElement).toBe(area()))
    await userEvent.keyboard('Crack{Escape}')
    await vi.waitFor(() => expect(area()).toBeNull())
    return markups().map(({ geometry }) => geometry)
  }
  const first = await draw(300, 300)
  const both = await draw(400, 300)
  const paths = Array.from(document.querySelectorAll('[data-page] path[id]'), (path) => path.getBoundingClientRect())
  const below = Math.max(...paths.map(({ bottom }) => bottom)) + 3
  expect([both.slice(0, 1), (await draw(540, below)).slice(0, 2)]).toEqual([first, both])
})

test.each([0, 1, 2, 3])(
  'a callout that leads to the edge of a page turned %s times has its box on it',
  async (turns) => {
    open('callout', turns)
    const { right } = find('[data-page]').getBoundingClientRect()
    await realInput.mouse('down', [right - 150, 200])
    for (const x of [right - 100, right - 10]) await realInput.mouse('move', [x, 400])
    await realInput.mouse('up', [right - 10, 400])
    const box = await vi.waitFor(() => area()?.getBoundingClientRect() ?? Promise.reject(new Error('no text')))
    expect([box.right <= right - 10, box.width > 50]).toEqual([true, true])
  },
)

test.each(['text', 'callout'] as const)('a %s that grows over the edge of the page moves back', async (toolId) => {
  open(toolId)
  if (toolId === 'text') await click([400, 780])
  else {
    await realInput.mouse('down', [380, 600])
    for (const y of [610, 780]) await realInput.mouse('move', [400, y])
    await realInput.mouse('up', [400, 780])
  }
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  await userEvent.keyboard('One{Enter}two{Enter}three{Enter}four')
  const sheet = find('[data-page]').getBoundingClientRect()
  const box = area()?.getBoundingClientRect() ?? sheet
  expect([box.height > 60, box.bottom <= sheet.bottom + 1]).toEqual([true, true])
})

const LONG_LINE = ' that need more than the one line they seemed to have'

test.each([
  [
    'new',
    [],
    async () => {
      open('text')
      await click([400, 500])
      await userEvent.keyboard(LONG_LINE)
    },
  ],
  ['stored', [{ content: 'Old words', bounds: text.bounds }], () => rewrite(LONG_LINE)],
  [
    'kept',
    [{ content: 'Old words', bounds: text.bounds }],
    async () => {
      await rewrite(LONG_LINE)
      await vi.waitFor(() => expect(markups()).toMatchObject([{ content: `Old words${LONG_LINE}` }]))
    },
  ],
])('a %s text whose font comes late grows with it, in the same step', async (_, before, write) => {
  const measurement = getTextMeasurement()
  setTextMeasurement(() => () => ({ width: 1 }))
  await write()
  area()?.blur()
  setTextMeasurement(measurement)
  await vi.waitFor(() => expect(rectHeight(markups()[0]?.bounds ?? ZERO_RECT)).toBeGreaterThan(3 * 16))
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toMatchObject(before)
})

test.each([0, 1])('a text that is higher than its page, turned %s times, begins on it', async (turns) => {
  open('text', turns)
  await click([400, 500])
  await userEvent.fill(find('[data-text-annotation-input]'), 'line\n'.repeat(60))
  const sheet = find('[data-page]').getBoundingClientRect()
  const box = area()?.getBoundingClientRect() ?? sheet
  expect([box.height > sheet.height, box.top]).toEqual([true, expect.closeTo(sheet.top, 0)])
})

test('a note is placed with its text, and not when it is cancelled', async () => {
  open('note')
  await click([300, 300])
  await userEvent.keyboard('Look here')
  await userEvent.click(page.getByRole('button', { name: 'Add note' }))
  await vi.waitFor(() => expect(markups()).toMatchObject([{ type: 'note', content: 'Look here' }]))
  await wait(300)
  await click([500, 500])
  await userEvent.keyboard('Never mind{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[role="dialog"]')).toBeNull())
  expect(markups()).toHaveLength(1)
})

test.each([
  ['Cancel', []],
  ['Add note', [{ type: 'note', content: 'Half a note' }]],
])('others see a note as soon as its writer looks elsewhere; then comes "%s"', async (name, left) => {
  open('note')
  await click([300, 300])
  await userEvent.keyboard('Half')
  dispatchEvent(new FocusEvent('blur'))
  expect(markups()).toMatchObject([{ type: 'note', content: 'Half' }])
  await userEvent.keyboard(' a note')
  await userEvent.click(page.getByRole('button', { name }))
  await vi.waitFor(() => expect(markups()).toMatchObject(left))
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect([markups(), canUndo(SAMPLE_PAGE)(getState())]).toEqual([[], false])
})

function Reopened() {
  const [document] = useState({ initPromise: Promise.resolve(), documentKey: SAMPLE_PAGE } as unknown as DocumentHandle)
  useWorkLeftBehind(document)
  return null
}

const changeText = (fields: Partial<AnnotationRecord>) =>
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, { text: { ...text, ...fields } }))

test('whoever looks something up in another window goes on writing where the caret was', async () => {
  await rewrite('{ArrowLeft}{ArrowLeft}')
  // As browsers tell it: the field keeps the focus within the page.
  area()?.dispatchEvent(new FocusEvent('blur'))
  area()?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  tellLeaving()
  await userEvent.keyboard('{Backspace}!')
  expect([document.activeElement, area()?.value]).toEqual([area(), 'Old wo!ds'])
  area()?.blur()
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old wo!ds' }]))
})

test('words that are added to a text are there soon, and others write in it without moving the caret', async () => {
  await rewrite(' and new ones{ArrowLeft}')
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Old words and new ones' }]))
  changeText({ content: 'Very old words and new ones, too' })
  await vi.waitFor(() => expect(area()?.value).toBe('Very old words and new ones, too'))
  await userEvent.keyboard('!')
  area()?.blur()
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Very old words and new one!s, too' }]))
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect([markups()[0]?.content, canUndo(SAMPLE_PAGE)(getState())]).toEqual(['Very old words, too', false])
})

test('the field stays the same when a text of the file becomes a markup of its own', async () => {
  const annotation = { ...text, id: 'inner' }
  const inFile = { ...text, type: 'documentReference', referenceId: 'ref', annotation } as unknown as AnnotationRecord
  const door = { ...text, id: 'door', content: 'Door', groupId: 'group' }
  await rewrite(' and', { ...inFile, groupId: 'group' }, { door })
  const field = area()
  await vi.waitFor(() =>
    expect(
      markups()
        .map(({ type }) => type)
        .toSorted(),
    ).toEqual(['documentDereference', 'text', 'text']),
  )
  await userEvent.keyboard(' more{Escape}')
  await vi.waitFor(() => expect(markups().map(({ content }) => content)).toContain('Old words and more'))
  expect(field?.value).toBe('Old words and more')
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect(markups()).toContainEqual(expect.objectContaining({ type: 'documentReference', referenceId: 'ref' }))
})

test('what somebody else writes meanwhile stays, and who types nothing changes nothing', async () => {
  await rewrite(' today')
  // On a busy machine, a part of it has reached them already.
  changeText({ content: markups()[0]?.content?.replace('Old', 'Older') })
  area()?.blur()
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'Older words today' }]))
  uiSet('canvasEditTextAnnotation', 'text')
  await vi.waitFor(() => expect(area()).not.toBeNull())
  changeText({ content: 'Theirs' })
  area()?.blur()
  await vi.waitFor(() => expect(area()).toBeNull())
  expect(markups()).toMatchObject([{ content: 'Theirs' }])
})

test('whoever may no longer change a text is given the words', async () => {
  await rewrite('{End}')
  // In one go: after a pause, the words would be on the page already.
  document.execCommand('insertText', false, ' of mine')
  changeText({ isLocked: true })
  area()?.blur()
  await vi.waitFor(() => expect(getMessagesList(getState())).toEqual(['words Old words of mine']))
  expect(markups()).toMatchObject([{ content: 'Old words' }])
})

test.each<[string, Partial<AnnotationRecord> | null, string | undefined]>([
  ['nobody has touched', {}, 'Old words again'],
  ['somebody has rewritten', { content: 'Very old words' }, 'Very old words again'],
  ['somebody has deleted', null, undefined],
])('words for a text that %s since the browser ended', async (_, since, content) => {
  await unfinishedWork.clear()
  const after = { ...text, content: 'Old words again', pageId: SAMPLE_PAGE.pageId }
  await unfinishedWork.set('left behind', JSON.stringify({ changes: [{ before: text, after }] }))
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0 }])
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, since ? { text: { ...text, ...since } } : {}))
  mount(<Reopened />)
  await vi.waitFor(async () => expect(await unfinishedWork.getAllKeys()).toEqual([]))
  expect(markups().map((markup) => markup.content)).toEqual(content ? [content] : [])
  expect(getMessagesList(getState())).toEqual(content ? [] : ['words Old words again'])
})

test('what was being written when the browser ended is on the page the next time, once', async () => {
  const kept = unfinishedWork
  await kept.clear()
  const draw = open('text')
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0 }])
  await click([400, 300])
  await vi.waitFor(() => expect(document.activeElement).toBe(area()))
  // What an input method puts together is on no page after a pause, however slow the machine is.
  area()?.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }))
  await userEvent.keyboard('A long report')
  const [key] = await vi.waitFor(async () => {
    const keys = (await kept.getAllKeys()) as string[]
    expect((await kept.get(keys[0] ?? ''))?.val).toContain('A long report')
    return keys
  })
  const text = (await kept.get(key ?? ''))?.val ?? ''

  // Another window leaves alone what is still written here.
  await kept.set('left behind', text)
  mount(<Reopened />)
  await vi.waitFor(async () => expect(await kept.getAllKeys()).toEqual([key]))
  expect(markups()).toMatchObject([{ type: 'text', content: 'A long report' }])

  // The document goes away under the writer's hands, and comes back.
  await userEvent.keyboard(' of today')
  removeDocument(SAMPLE_PAGE.documentId)
  draw(<p />)
  await vi.waitFor(async () => expect((await kept.get(key ?? ''))?.val).toContain('of today'))
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, {}))
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0 }])
  mount(<Reopened />)
  await vi.waitFor(() => expect(markups()).toMatchObject([{ content: 'A long report of today' }]))
})
