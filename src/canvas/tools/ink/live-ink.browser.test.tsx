import type { ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { AnnotationRecord } from '@/annotations/records'
import { getTool, type ToolId } from '@/annotations/tool-catalogue'
import type { ToolSettings } from '@/annotations/tool-styles'
import { pathBounds } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { SAMPLE_PAGE, SampleToolPage } from '../sample-tool-page'
import { outlineWorkerFactory } from './outline-worker-client'
import { hasPendingInkStrokes, untilInkIsKept } from './pending-strokes'

type Point = readonly [x: number, y: number]

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
})

/** A page shown at its own size, 100 pixels from the left */
function open(toolId: ToolId = 'ink', settings: Partial<ToolSettings> = {}, turns = 0) {
  const actualTool = { ...getTool(toolId), name: toolId, strokeWidth: 10, ...settings } as ToolSettings
  return mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId={toolId} actualTool={actualTool} turns={turns} />
    </div>,
  )
}

const strokes = (): AnnotationRecord[] => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})

async function newStroke(): Promise<AnnotationRecord> {
  await vi.waitFor(() => expect(strokes()).toHaveLength(1))
  return strokes()[0] as AnnotationRecord
}

const boundsOf = ({ geometry = [] }: AnnotationRecord) =>
  Object.values(pathBounds(geometry)).map((value) => Math.round(value))

/** What the canvases over the page show at a point of the window, or the opacity there */
function inkAt([x, y]: Point): number {
  const ratio = window.devicePixelRatio
  const alphas = [...document.querySelectorAll('canvas')].map((canvas) => {
    const { left, top } = canvas.getBoundingClientRect()
    return canvas.getContext('2d')?.getImageData((x - left) * ratio, (y - top) * ratio, 1, 1).data[3] ?? 0
  })
  return Math.max(0, ...alphas)
}

let time = 0

/** Where the page is; the tool on it may go in the middle of a stroke. The pen is as quick on a busy machine. */
function fire(type: string, [clientX, clientY]: Point, init: PointerEventInit = {}) {
  const pen = { bubbles: true, pointerId: 1, pointerType: 'pen', pressure: 0.5 }
  const event = new PointerEvent(type, { ...pen, clientX, clientY, ...init })
  time += 8
  Object.defineProperty(event, 'timeStamp', { value: time })
  return (document.querySelector('[data-playground] rect') ?? document.body).dispatchEvent(event)
}

test('ink is there as soon as the event that brings it has been handled, and becomes a markup of its shape', async () => {
  open()
  fire('pointerdown', [200, 300])
  expect(inkAt([200, 300])).toBe(255)
  for (let x = 210; x <= 400; x += 10) {
    fire('pointermove', [x, 300])
    if (x > 240) expect(inkAt([x - 8, 300])).toBe(255)
  }
  // Another finger draws nothing.
  fire('pointermove', [600, 600], { pointerId: 2 })
  expect(inkAt([600, 600])).toBe(0)
  fire('pointerup', [400, 300])
  const stroke = await newStroke()
  expect(boundsOf(stroke)).toEqual([95, 495, 305, 505])
  expect(stroke).toMatchObject({ type: 'ink', fill: '#E11D2E', fillOpacity: 1, strokeOpacity: 0, userId: 'guest' })
  await vi.waitFor(() => expect(hasPendingInkStrokes()).toBe(false))
  expect(inkAt([300, 300])).toBe(0)
})

/** Draws a line, and lets something happen in the middle of it. */
async function drawAnd(happen: () => unknown, pointerType = 'pen') {
  fire('pointerdown', [200, 300], { pointerType })
  fire('pointermove', [250, 300], { pointerType })
  await happen()
  fire('pointermove', [300, 300], { pointerType })
  fire('pointerup', [300, 300], { pointerType })
}

test.each<[string, (draw: (next: ReactNode) => void) => unknown]>([
  ['the worker has forgotten it', () => outlineWorkerFactory.reset()],
  ['the tool is put away', (draw) => draw(<SampleToolPage toolId="pan" />)],
  ['the system takes the pen away', () => fire('pointercancel', [250, 300])],
  ['nothing happens but a tap', () => fire('pointerup', [250, 300])],
])('a stroke is kept when %s', async (_, happen) => {
  const draw = open()
  await drawAnd(() => happen(draw))
  const [left = 0, , right = 0] = boundsOf(await newStroke())
  expect([left, right > left + 50]).toEqual([95, true])
})

test('whoever takes back what was just drawn waits until it is on its page', async () => {
  open()
  await drawAnd(() => undefined)
  expect(strokes()).toEqual([])
  await untilInkIsKept()
  expect(strokes()).toHaveLength(1)
})

test('a long stroke of a finger is kept when the system takes the finger away, as for a call', async () => {
  open()
  const finger = { pointerType: 'touch', isPrimary: true }
  fire('pointerdown', [200, 300], finger)
  for (let x = 210; x <= 400; x += 10) fire('pointermove', [x, 300], finger)
  fire('pointercancel', [400, 300], finger)
  expect(boundsOf(await newStroke())[0]).toBe(95)
})

test('the hand that lies on the page leaves no ink and does not keep the pen from writing', async () => {
  open()
  for (const [pointerId, y] of [
    [5, 500],
    [6, 600],
  ] as const) {
    fire('pointerdown', [400, y], { pointerType: 'touch', pointerId, isPrimary: pointerId === 5 })
    fire('pointermove', [410, y], { pointerType: 'touch', pointerId })
  }
  await drawAnd(() => fire('pointermove', [420, 500], { pointerType: 'touch', pointerId: 5 }))
  expect(boundsOf(await newStroke())).toEqual([95, 495, 205, 505])
})

test('while its markup is being made, a stroke stays on its page; a worker that hangs is not waited for', async () => {
  open()
  fire('pointerdown', [300, 300])
  fire('pointermove', [400, 300])
  outlineWorkerFactory().terminate()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  fire('pointerup', [400, 300])
  const pageBox = () => find('[data-page] svg').getBoundingClientRect()
  const before = pageBox()
  await realInput.wheel([300, 300], [0, -100], 'ctrl')
  await expect.poll(() => pageBox().width).toBeGreaterThan(before.width * 1.1)
  const now = pageBox()
  const scale = now.width / before.width
  const sheet = find('canvas').getBoundingClientRect()
  expect(sheet.left + before.left * scale).toBeCloseTo(now.left, 0)
  expect(sheet.top + before.top * scale).toBeCloseTo(now.top, 0)
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  expect(boundsOf(await newStroke())).toEqual([195, 495, 305, 505])
})

test('however many strokes wait for their markups, all are seen, and few canvases are as large as the window', async () => {
  open()
  outlineWorkerFactory().terminate()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const places = Array.from({ length: 12 }, (_, i) => 150 + 40 * i)
  for (const x of places) {
    fire('pointerdown', [x, 300])
    fire('pointermove', [x, 350])
    fire('pointerup', [x, 350])
  }
  const large = [...document.querySelectorAll('canvas')].filter(({ clientWidth }) => clientWidth === innerWidth)
  expect(large.length).toBeLessThan(places.length)
  expect(places.map((x) => inkAt([x, 345]))).toEqual(places.map(() => 255))
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  await vi.waitFor(() => expect(strokes()).toHaveLength(places.length))
})

test.each([
  ['the window is closed', () => dispatchEvent(new Event('pagehide'))],
  [
    'a phone ends what is out of sight',
    () => {
      const visibility = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
      document.dispatchEvent(new Event('visibilitychange'))
      visibility.mockRestore()
    },
  ],
])('a stroke that was just drawn is on its page before %s', async (_what, leave) => {
  open()
  fire('pointerdown', [200, 300])
  fire('pointermove', [300, 300])
  fire('pointerup', [400, 300])
  leave()
  // The browser waits for nothing else then.
  for (let i = 0; i < 50; i++) await Promise.resolve()
  expect(strokes()).toHaveLength(1)
})

test.each([0, 1, 2])('a tap leaves a dot under the pen, on a page turned by %i quarters', async (turns) => {
  open('ink', {}, turns)
  await realInput.pen('down', [300, 300])
  await realInput.pen('up', [300, 300])
  const stroke = await newStroke()
  const { x, y, width, height } = find(`[data-page] path[fill="${stroke.fill}"]`).getBoundingClientRect()
  expect([x + width / 2, y + height / 2].map(Math.round)).toEqual([300, 300])
  expect(width).toBeCloseTo(10 * (find('[data-page] svg').getBoundingClientRect().height / (turns % 2 ? 600 : 800)), 0)
})

test.each<[string, string, () => unknown]>([
  ['Escape', 'pen', () => userEvent.keyboard('{Escape}')],
  ['a second finger', 'touch', () => fire('pointerdown', [400, 400], { pointerType: 'touch', pointerId: 2 })],
])('%s takes a stroke back', async (_, pointerType, happen) => {
  open()
  await drawAnd(happen, pointerType)
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect([strokes(), inkAt([220, 300]), hasPendingInkStrokes()]).toEqual([[], 0, false])
})

test('a pen draws as wide as it is pressed', async () => {
  open('ink', { penType: 'variable' })
  const time = performance.now()
  await realInput.pen('down', [200, 300], { pressure: 0.1, time })
  for (let step = 1; step <= 20; step++) {
    const pressure = step < 10 ? 0.1 : 0.4
    await realInput.pen('move', [200 + 10 * step, 300], { pressure, time: time + 16 * step })
  }
  await realInput.pen('up', [400, 300], { time: time + 340 })
  const { geometry = [] } = await newStroke()
  const heightAt = (from: number, to: number) => {
    const near = geometry.filter((command) => 'x' in command && command.x > from && command.x < to)
    const { top, bottom } = pathBounds(near)
    return Math.abs(bottom - top)
  }
  expect(heightAt(0, 150)).toBeLessThan(6.5)
  expect(heightAt(250, 400)).toBeGreaterThan(9.5)
})

test('a click on a tape peels it, and only a drag sticks a new one on', async () => {
  open('tape')
  const pull = async (to: Point) => {
    await realInput.mouse('down', [200, 300])
    await realInput.mouse('move', to)
    await realInput.mouse('up', to)
  }
  await pull([203, 300])
  await pull([300, 300])
  const { id, type } = await newStroke()
  expect(type).toBe('tape')
  await realInput.click([250, 300])
  await vi.waitFor(() => expect(strokes()).toMatchObject([{ id, isPeeled: true }]))
})
