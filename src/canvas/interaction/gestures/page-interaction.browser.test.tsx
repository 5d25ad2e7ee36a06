import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import type { AnnotationRecord, ReferenceAnnotation } from '@/annotations/records'
import { pathBounds, pointsToPath, transformPath } from '@/core/geometry/path-commands'
import { makeRect, rectToArray } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setUserLocalSetting } from '@/core/user/current-user'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo, getDocumentHistory } from '@/documents/annotations/history'
import { getPageSelection, setPageSelection } from '@/documents/annotations/selection'
import { openPopovers } from '@/ui/kit/annotation-blocks'
import { find, mount } from '@/ui/kit/mount'
import { Popover } from '@/ui/kit/popover'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../../toolbox/current-tool'
import { onSamplePage as at, sampleBox as box, SAMPLE_PAGE, SampleToolPage } from '../../tools/sample-tool-page'
import { setLastDrawn } from '../aside'

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
})

/** A page with these markups, shown at its own size */
function open(
  annotations: readonly AnnotationRecord[],
  selection: readonly string[] = [],
  props: Partial<ComponentProps<typeof SampleToolPage>> = {},
) {
  const map = Object.fromEntries(annotations.map((annotation) => [annotation.id, annotation]))
  setWholeState(setPageSelection(setPageAnnotations(getState(), SAMPLE_PAGE, map), SAMPLE_PAGE, selection))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="select" {...props} />
    </div>,
  )
}

const centerOf = (label: string): Point => {
  const { x, y, width, height } = find(`[aria-label="${label}"]`).getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

interface DragOptions {
  readonly modifiers?: ('alt' | 'shift')[]
  readonly release?: boolean
}

/** Slow enough to be meant, by the times of its events: a real wait might become a long press. */
async function drag(from: Point, by: Point, { modifiers = [], release = true }: DragOptions = {}) {
  const time = performance.now() - 200
  await realInput.mouse('move', from, { modifiers, time })
  const path = [0.3, 0.5, 0.7, 0.9, 1].map((part): Point => [from[0] + by[0] * part, from[1] + by[1] * part])
  // Together with the first move: on a busy machine, the press alone might become a long one.
  const press = realInput.mouse('down', from, { modifiers, time })
  for (const point of path) await realInput.mouse('move', point, { modifiers })
  await press
  if (release) await realInput.mouse('up', path.at(-1) ?? from, { modifiers })
}

async function click(point: Point, modifiers: ('alt' | 'shift')[] = [], time = performance.now()) {
  await realInput.mouse('move', at(point), { modifiers, time })
  await realInput.click(at(point), { modifiers, time })
  await wait(20)
}

const markups = () => getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {}
const selected = () => getPageSelection(getState(), SAMPLE_PAGE) ?? []
const expectSelected = (ids: readonly string[]) => vi.waitFor(() => expect(selected()).toEqual(ids))
const sidesOf = (id: string) => {
  const { geometry = [], matrix } = markups()[id] ?? box(id, [0, 0, 0, 0])
  return rectToArray(pathBounds(transformPath(geometry, matrix))).map(Math.round)
}
/** Left, top, right and bottom on the screen */
const drawnAt = (id: string) => {
  const { left, top, right, bottom } = find(`path[id="${id}"]`).getBoundingClientRect()
  return [left, top, right, bottom].map(Math.round)
}
const undoSteps = () => getDocumentHistory(getState(), SAMPLE_PAGE).undo?.length ?? 0

test('a click selects the topmost markup with its group; Shift adds, Alt removes, the empty page clears', async () => {
  const grouped = { groupId: 'group' }
  open([
    box('below', [100, 100, 200, 200], { fill: '#ffffff', fillOpacity: 1 }),
    box('above', [150, 150, 250, 250], { fill: '#ffffff', fillOpacity: 1, zOrder: 1e10 }),
    box('member', [400, 400, 450, 450], { ...grouped, fillOpacity: 1 }),
    box('other member', [400, 500, 450, 550], grouped),
  ])
  await click([175, 175])
  await expectSelected(['above'])
  await click([425, 425], ['shift'])
  await expectSelected(['above', 'member', 'other member'])
  await wait(300)
  await click([240, 240], ['alt'])
  await expectSelected(['member', 'other member'])
  await click([550, 50])
  await expectSelected([])
})

test('the selection moves with its frame, stored once at the end, and one undo brings it back', async () => {
  open([box('a', [100, 100, 200, 200]), box('b', [300, 100, 400, 200])], ['a', 'b'])
  const before = markups()
  await drag(at([250, 150]), [40, -60], { release: false })
  expect(markups()).toBe(before)
  expect(drawnAt('a')).toEqual([...at([140, 260]), ...at([240, 160])])
  await realInput.mouse('up', [0, 0])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([140, 160, 240, 260]))
  expect([sidesOf('b'), undoSteps()]).toEqual([[340, 160, 440, 260], 1])
  await canvasHistoryBookUndo(SAMPLE_PAGE)
  expect([sidesOf('a'), sidesOf('b')]).toEqual([
    [100, 100, 200, 200],
    [300, 100, 400, 200],
  ])
})

/** A markup that lies in the PDF file */
const inFile = (annotation: AnnotationRecord): ReferenceAnnotation => ({
  ...annotation,
  id: 'a',
  type: 'documentReference',
  annotation,
  referenceId: '',
  referenceBounds: makeRect(100, 100, 200, 200),
})

test('a markup of the file, which the page itself shows, is seen while it moves', async () => {
  open([inFile(box('inner', [100, 100, 200, 200]))], ['a'])
  await drag(at([150, 150]), [40, -60], { release: false })
  expect(drawnAt('a')).toEqual([...at([140, 260]), ...at([240, 160])])
  await realInput.mouse('up', [0, 0])
})

test('a line of the file is reshaped, and ours from then on', async () => {
  const geometry = pointsToPath([
    { x: 100, y: 100 },
    { x: 200, y: 200 },
  ])
  open([inFile(box('inner', [0, 0, 0, 0], { type: 'line', geometry }))], ['a'])
  await drag(at([200, 200]), [50, 0])
  const line = () => Object.values(markups()).find(({ type }) => type === 'line')
  await vi.waitFor(() => expect(line()?.geometry?.at(-1)).toMatchObject({ x: 250, y: 200 }))
})

test('Escape, a second finger or a mere flick leave everything as it was', async () => {
  open([box('a', [100, 100, 200, 200])], ['a'])
  const before = markups()
  await drag(at([150, 150]), [40, 60], { release: false })
  await userEvent.keyboard('{Escape}')
  await realInput.mouse('up', at([190, 90]))
  const [x, y] = at([150, 150])
  await realInput.touch('start', [x, y])
  await wait(160)
  for (const by of [5, 10, 15, 20, 30]) await realInput.touch('move', [x + by, y])
  await realInput.touch('start', [x + 30, y], [x + 100, y + 100])
  await realInput.touch('end')
  expect([markups(), selected()]).toEqual([before, ['a']])
  expect(document.querySelector('[data-selection-box] path[id="a"]')).toBeNull()
})

test('two fingers on the selection only move the view, wherever they are lifted', async () => {
  open([box('a', [100, 100, 300, 300]), box('b', [150, 150, 250, 250], { fill: '#ffffff', fillOpacity: 1 })], ['a'])
  const [left, right, button] = [at([180, 200]), at([220, 200]), centerOf('Rotate Gripper')]
  for (const [first, second] of [
    [left, right],
    [button, right],
    [left, button],
  ] as const) {
    // Sent together: on a busy machine, the first finger alone would make a long press.
    await Promise.all([
      realInput.touch('start', first),
      realInput.touch('start', first, second),
      realInput.touch('end'),
    ])
  }
  await wait(50)
  expect(selected()).toEqual(['a'])
  expect(document.querySelector('input')).toBeNull()
})

test.each([
  ['a click', () => click([500, 500])],
  ['a drag of the selection', () => drag(at([150, 150]), [40, 60])],
  [
    'a finger',
    async () => {
      for (const [type, x] of [
        ['start', 150],
        ['move', 190],
        ['end', 0],
      ] as const) {
        await realInput.touch(type, ...(type === 'end' ? [] : [at([x, 150])]))
      }
    },
  ],
])('%s on the page closes what is open beside it, and does nothing else', async (_, press) => {
  open([box('a', [100, 100, 200, 200])], ['a'])
  const before = markups()
  mount(
    <Popover.Root defaultOpen>
      <Popover.Trigger>Zoom</Popover.Trigger>
      <Popover.Content>100%</Popover.Content>
    </Popover.Root>,
  )
  await vi.waitFor(() => expect(openPopovers.isBlocked()).toBe(true))
  // The primitives listen a moment later.
  await wait(20)
  await press()
  await vi.waitFor(() => expect(openPopovers.isBlocked()).toBe(false))
  expect([markups(), selected()]).toEqual([before, ['a']])
  await click([500, 500])
  await expectSelected([])
})

test('with Alt, the selection stays and a copy is moved; that is one step, too', async () => {
  open([box('a', [100, 100, 200, 200])], ['a'])
  await drag(at([150, 150]), [0, -300], { modifiers: ['alt'] })
  await vi.waitFor(() => expect(Object.keys(markups())).toHaveLength(2))
  const [copy = ''] = selected()
  expect([sidesOf('a'), sidesOf(copy), undoSteps()]).toEqual([[100, 100, 200, 200], [100, 400, 200, 500], 1])
})

test.each([
  ['Top Right Scale Gripper', [50, -30], {}, [100, 100, 250, 230]],
  ['Top Scale Gripper', [5, -40], {}, [100, 100, 200, 240]],
  ['Bottom Left Scale Gripper', [20, -20], { modifiers: ['alt'] }, [120, 120, 180, 180]],
] as const)('%s scales from its own centre', async (label, by, options, expected) => {
  open([box('a', [100, 100, 200, 200])], ['a'])
  // Beside its centre, which counts all the same
  const [x, y] = centerOf(label)
  await drag([x + 4, y + 3], [by[0] - 4, by[1] - 3], options as DragOptions)
  await vi.waitFor(() => expect(sidesOf('a')).toEqual(expected))
})

test('the corner of a small markup goes as far as it is pulled', async () => {
  open([box('a', [100, 100, 140, 130])], ['a'])
  const { x, y, width, height } = find('[aria-label="Top Right Scale Gripper"] rect').getBoundingClientRect()
  await drag([x + width / 2, y + height / 2], [30, -20])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([100, 100, 170, 150]))
})

test('with a tool that selects, each corner of what was drawn last is corrected', async () => {
  open([box('a', [100, 100, 200, 200])], ['a'])
  setLastDrawn('a')
  await drag(centerOf('Bottom Right Scale Gripper'), [10, 10])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([100, 90, 210, 200]))
  await drag(centerOf('Top Right Scale Gripper'), [40, 30])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([100, 90, 250, 170]))
})

test('a finger pulls at a handle also where only pens draw', async () => {
  dispatch(setUserLocalSetting('drawMode', 'pen'))
  open([box('a', [100, 100, 200, 200])], ['a'])
  const [x, y] = centerOf('Top Right Scale Gripper')
  await realInput.touch('start', [x, y])
  for (const part of [0.1, 0.3, 0.5, 0.8]) await realInput.touch('move', [x + 50 * part, y - 30 * part])
  // Less is taken for a mere touch.
  await wait(200)
  await realInput.touch('move', [x + 50, y - 30])
  await realInput.touch('end')
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([100, 100, 250, 230]))
})

test('the guides of a point that hovers go when the pointer leaves the page', async () => {
  dispatch(setCurrentTool('length'))
  dispatch(setCurrentTool('length'))
  dispatch(setCurrentTool('length'))
  dispatch(setCurrentTool('length'))
  open([box('a', [100, 100, 200, 200])], [], { toolId: 'length' })
  const guides = () => document.querySelectorAll('#selection-snap-lines').length
  await userEvent.hover(find('[data-playground] rect'), { position: { x: 201, y: 599 } })
  await vi.waitFor(() => expect(guides()).toBe(1))
  await userEvent.hover(document.body, { position: { x: 795, y: 400 } })
  await vi.waitFor(() => expect(guides()).toBe(0))
})

test('a markup smaller than its grippers is moved by itself', async () => {
  open([box('a', [100, 100, 110, 106])], ['a'])
  await drag(at([105, 103]), [40, -50])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([140, 150, 150, 156]))
})

test('close beside a corner of the selection, a mouse begins to select the next markups', async () => {
  open([box('last', [100, 300, 200, 340]), box('next', [100, 240, 200, 280])], ['last'])
  await drag(at([82, 288]), [138, 58])
  await expectSelected(['next'])
  expect(sidesOf('last')).toEqual([100, 300, 200, 340])
})

test('the rotate gripper turns about the centre, and by a click takes an angle', async () => {
  open([box('a', [100, 100, 300, 200])], ['a'])
  const [x, y] = centerOf('Rotate Gripper')
  const [centerX, centerY] = at([200, 150])
  const radius = y - centerY
  await drag([x, y], [centerX - radius - x, centerY - y])
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([150, 50, 250, 250]))

  await realInput.click(centerOf('Rotate Gripper'))
  const field = await vi.waitFor(() => find<HTMLInputElement>('input[name="rotation"]'))
  await vi.waitFor(() => expect(document.activeElement).toBe(field))
  expect(field.value).toBe('90')
  await userEvent.keyboard('180')
  expect(sidesOf('a')).toEqual([150, 50, 250, 250])
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([100, 100, 300, 200]))
  expect([undoSteps(), document.querySelector('input')]).toEqual([2, null])
})

test('a vertex reshapes its markup, Alt adds one or takes it away, and an area never crosses itself', async () => {
  const corners = [
    { x: 100, y: 100 },
    { x: 300, y: 100 },
    { x: 300, y: 300 },
    { x: 100, y: 300 },
  ]
  open([box('a', [0, 0, 0, 0], { type: 'area', geometry: pointsToPath(corners, true) })], ['a'])
  const points = () =>
    (markups().a?.geometry ?? []).flatMap((command) => (command.type === 'Z' ? [] : [[command.x, command.y]]))
  await drag(at([300, 300]), [50, -50])
  await vi.waitFor(() => expect(points()[2]).toEqual([350, 350]))
  await drag(at([100, 100]), [150, -400])
  await wait(50)
  expect(points()[0]).toEqual([100, 100])
  await drag(at([100, 300]), [0, -100], { modifiers: ['alt'] })
  await vi.waitFor(() => expect(points()).toHaveLength(5))
  await click([100, 400], ['alt'])
  await vi.waitFor(() => expect(points()).toHaveLength(4))
})

test('the caption of a length is dragged, also with Shift while nothing is selected, and takes an angle', async () => {
  const line = pointsToPath([
    { x: 100, y: 300 },
    { x: 400, y: 300 },
  ])
  open([box('a', [0, 0, 0, 0], { type: 'length', geometry: line, scale: METRIC_IDENTITY })], ['a'])
  const caption = () => find('[aria-label="Caption Gripper"]').getBoundingClientRect()
  const before = caption()
  await drag(centerOf('Caption Gripper'), [60, 70], { release: false })
  // It is drawn there already, and nothing is stored.
  const middle = ({ x, width }: DOMRect) => x + width / 2
  const drawnBy = () => middle(find('[data-page] text').getBoundingClientRect()) - middle(before)
  await vi.waitFor(() => expect(drawnBy()).toBeCloseTo(60, 0))
  expect(markups().a?.captionOffset).toBeUndefined()
  // Somebody else renames it meanwhile.
  const renamed = { ...markups().a, subject: 'Wall' } as AnnotationRecord
  setWholeState(setPageAnnotations(getState(), SAMPLE_PAGE, { a: renamed }))
  await realInput.mouse('up', [0, 0])
  await vi.waitFor(() => expect(caption().y - before.y).toBeCloseTo(70, 0))
  expect(markups().a?.subject).toBe('Wall')

  const dragged = centerOf('Caption Gripper')
  const offset = markups().a?.captionOffset?.y ?? 0
  await realInput.click(centerOf('Caption Rotation Gripper'))
  const field = await vi.waitFor(() => find<HTMLInputElement>('input[name="captionAngle"]'))
  await vi.waitFor(() => expect(document.activeElement).toBe(field))
  await userEvent.keyboard('90{Enter}')
  await vi.waitFor(() => expect(markups().a?.captionAngle).toBeCloseTo(Math.PI / 2))

  await click([550, 50])
  await expectSelected([])
  await userEvent.keyboard('{Shift>}')
  await drag(dragged, [0, 30], { modifiers: ['shift'] })
  await userEvent.keyboard('{/Shift}')
  await vi.waitFor(() => expect(undoSteps()).toBe(3))
  expect((markups().a?.captionOffset?.y ?? 0) - offset).toBeCloseTo(-30)
  expect(selected()).toEqual([])
})

test("locked markups stay, and those of others can't be touched by a guest of the document", async () => {
  open([
    box('locked', [100, 100, 200, 200], { isLocked: true }),
    box('foreign', [300, 100, 400, 200], { userId: 'other' }),
  ])
  const before = markups()
  for (const [id, x] of [
    ['locked', 100],
    ['foreign', 300],
  ] as const) {
    await click([x, 150])
    await expectSelected([id])
    await drag(at([x + 50, 150]), [40, 60])
    expect(markups()).toBe(before)
  }
  await click([100, 150])
  // Alt copies them; whoever lets go of it on the way doesn't take the originals along.
  const [from, to] = [at([150, 150]), at([150, 300])]
  await realInput.mouse('down', from, { modifiers: ['alt'], time: performance.now() - 200 })
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) {
    await realInput.mouse('move', [from[0], from[1] + (to[1] - from[1]) * part])
  }
  await realInput.mouse('up', to)
  await vi.waitFor(() => expect(Object.keys(markups())).toHaveLength(3))
  expect(sidesOf('locked')).toEqual([100, 100, 200, 200])
  await click([100, 150])
  const [x, y] = centerOf('Unlock Gripper')
  await realInput.click([x, y])
  await vi.waitFor(() => expect(markups().locked?.isLocked).toBe(false))
})

const sampleText = box('text', [0, 0, 0, 0], {
  type: 'text',
  content: 'Hi',
  bounds: makeRect(100, 100, 200, 120),
  strokeWidth: 12,
  geometry: undefined,
})

test('a double click writes in a text, and Delete removes what is selected', async () => {
  open([sampleText])
  const time = performance.now()
  await click([150, 110], [], time)
  await click([150, 110], [], time + 100)
  await vi.waitFor(() => expect(getState().ui.canvasEditTextAnnotation).toBe('text'))
  dispatch('uiSet', 'canvasEditTextAnnotation', null)
  await userEvent.keyboard('{Delete}')
  await vi.waitFor(() => expect(markups()).toEqual({}))
})

test("a double click on another person's text leaves the keys to the tools for whoever may not change it", async () => {
  open([{ ...sampleText, userId: 'other' }])
  const time = performance.now()
  await click([150, 110], [], time)
  await click([150, 110], [], time + 100)
  await expectSelected(['text'])
  expect(getState().ui.canvasEditTextAnnotation ?? null).toBeNull()
})

test('a key in the same moment as a click is meant for what was clicked', async () => {
  open([box('a', [100, 100, 200, 200]), box('b', [300, 100, 400, 200])], ['a'])
  const remove = new KeyboardEvent('keydown', { keyCode: 46, bubbles: true })
  document.addEventListener('click', () => document.body.dispatchEvent(remove), { once: true })
  await click([300, 150])
  await vi.waitFor(() => expect(Object.keys(markups())).toEqual(['a']))
})

test('the keys that menus name work on the selection; held, they lock it once', async () => {
  open([box('a', [100, 100, 200, 200]), box('b', [300, 100, 400, 200])], ['a'])
  await userEvent.keyboard('{Control>}{Shift>}{l>3/}{/Shift}{/Control}')
  await vi.waitFor(() => expect(markups().a?.isLocked).toBe(true))
  await userEvent.keyboard('{Delete}{Control>}{Shift>}h{/Shift}{/Control}')
  await vi.waitFor(() => expect(markups().a?.isHidden).toBe(true))
  expect([undoSteps(), markups().b?.isLocked]).toEqual([2, undefined])
  // What is hidden is still meant.
  await userEvent.keyboard('{Control>}{Shift>}hl{/Shift}{/Control}')
  await vi.waitFor(() => expect(markups().a).toMatchObject({ isHidden: false, isLocked: false }))
  // Browsers have windows of their own for some of these keys.
  dispatch('canvasPageSelectionClear', SAMPLE_PAGE)
  const key = { keyCode: 72, ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }
  expect(document.body.dispatchEvent(new KeyboardEvent('keydown', key))).toBe(false)
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}')
  await vi.waitFor(() => expect(markups()).toEqual({}))
})

test('the pencil beside a text begins to write in it', async () => {
  open([sampleText], ['text'])
  await realInput.click(centerOf('Text Edit Gripper'))
  await vi.waitFor(() => expect(getState().ui.canvasEditTextAnnotation).toBe('text'))
})

test('a right click selects what is under it and asks for the menu of the selection', async () => {
  open([box('a', [100, 100, 200, 200])])
  const point = at([100, 150])
  await realInput.mouse('move', point)
  await realInput.click(point, { button: 'right' })
  await expectSelected(['a'])
  expect(getState().documentViewer?.selectionMenu.contextMenuPoint).not.toBeNull()
})

test('arrow keys move the selection while they are held, in one step; Escape brings it back', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  open([box('a', [100, 100, 200, 200])], ['a'])
  await userEvent.keyboard('{Shift>}{ArrowRight>}{ArrowUp>}')
  vi.advanceTimersByTime(150)
  expect(sidesOf('a')).toEqual([100, 100, 200, 200])
  await userEvent.keyboard('{/ArrowRight}{/ArrowUp}{/Shift}')
  vi.useRealTimers()
  // To the right at once, and both ways with the next step
  await vi.waitFor(() => expect(sidesOf('a')).toEqual([110, 105, 210, 205]))
  expect(undoSteps()).toBe(1)
  await userEvent.keyboard('{ArrowLeft>}{Escape}{/ArrowLeft}')
  await wait(50)
  expect([sidesOf('a'), selected()]).toEqual([[110, 105, 210, 205], ['a']])
  // A list that has the focus walks by the arrows.
  const list = document.body.appendChild(document.createElement('ul'))
  list.tabIndex = 0
  list.addEventListener('keydown', (event) => event.preventDefault())
  list.focus()
  await userEvent.keyboard('{ArrowRight}')
  list.remove()
  await wait(50)
  expect([sidesOf('a'), undoSteps()]).toEqual([[110, 105, 210, 205], 1])
})
