import { useLayoutEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { dispatch } from '@/core/store/access'
import { find, mount, nextFrame } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../toolbox/current-tool'
import { sampleScene, sampleViewer } from './sample-scene'
import { tellPageToolStart, tellPageToolStop } from './tool-events'
import { EViewport, type EViewportProps } from './viewport'
import { useNearItems, useViewport, useViewportEvent } from './viewport-context'

beforeEach(() => page.viewport(1100, 700))

function Pages({ drawn }: { drawn: () => void }) {
  const viewport = useViewport()
  drawn()
  return useNearItems(viewport, 8).map((index) => {
    const { left, top } = viewport?.getSceneItemLayout(index) ?? {}
    const style = { position: 'absolute', left, top, width: 600, height: 800 } as const
    return <input key={index} data-item={index} style={style} onPointerDown={(event) => event.stopPropagation()} />
  })
}

/** A viewport of 1000 by 600 pixels whose pages, as tools do, keep every press for themselves */
function open(props: Partial<EViewportProps> = {}) {
  const viewer = sampleViewer()
  const drawn = vi.fn()
  const style = { width: 1000, height: 600 }
  mount(
    <EViewport viewer={viewer} scene={sampleScene()} style={style} padding={NOTHING} {...props}>
      <Pages drawn={drawn} />
    </EViewport>,
  )
  const { viewport } = viewer
  if (!viewport) throw new Error('No viewport')
  drawn.mockClear()
  return { viewport, drawn }
}

const NOTHING = { left: 0, top: 0, right: 0, bottom: 0 }
const boxOf = (item: number) => find(`[data-item="${item}"]`).getBoundingClientRect()
/** Left of the pages, where nothing but the viewport is */
const BESIDE = [50, 300] as const

test('nothing shows before it is known what covers the viewport; then the first page fits the free part', async () => {
  const { viewport } = open({ padding: undefined })
  expect(document.querySelector('[data-item]')).toBeNull()
  viewport.setPadding({ left: 100, top: 50, right: 0, bottom: 0 })
  await vi.waitFor(() => expect(boxOf(0)).toMatchObject({ top: 50, height: 550, width: 412.5 }))
})

test('the wheel moves the scene once a frame, in a straight line, and nothing is drawn again', async () => {
  const { viewport, drawn } = open()
  const moved = vi.fn()
  viewport.onTransform(moved)
  const { x, y } = viewport.getTranslation()
  const events = Array.from({ length: 5 }, () => new WheelEvent('wheel', { deltaX: 2, deltaY: 10, cancelable: true }))
  for (const event of events) viewport.container?.dispatchEvent(event)
  await nextFrame()
  expect(moved).toHaveBeenCalledOnce()
  expect(viewport.getTranslation()).toEqual({ x, y: y - 50 })
  await realInput.wheel([500, 300], [0, 100])
  await vi.waitFor(() => expect(boxOf(0).top).toBe(-150))
  expect(drawn).not.toHaveBeenCalled()
})

test('between the notches of a wheel the scene glides, until a press stops it', async () => {
  const { viewport } = open()
  const turn = () => viewport.container?.dispatchEvent(new WheelEvent('wheel', { deltaY: 100, cancelable: true }))
  turn()
  await nextFrame()
  expect(viewport.getTranslation().y).toBeGreaterThan(-90)
  await vi.waitFor(() => expect(viewport.getTranslation().y).toBeCloseTo(-100))
  turn()
  await nextFrame()
  viewport.container?.dispatchEvent(new PointerEvent('pointerdown'))
  const { y } = viewport.getTranslation()
  await nextFrame()
  await nextFrame()
  expect([y > -190, viewport.getTranslation().y]).toEqual([true, y])
})

test('the wheel zooms about the pointer with Ctrl, and goes sideways with Shift', async () => {
  const { viewport } = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'width' }, { duration: 0 })
  const scale = viewport.getScale()
  const before = boxOf(1)
  await userEvent.keyboard('{Control>}')
  await realInput.wheel([300, 200], [0, 35], 'ctrl')
  await userEvent.keyboard('{/Control}')
  await vi.waitFor(() => expect(viewport.getScale()).toBeCloseTo(scale * 0.9))
  expect(boxOf(1).top).toBeCloseTo(200 + (before.top - 200) * 0.9, 0)
  // Two fingers on a trackpad that part to twice their distance
  for (let i = 0; i < 5; i++) await realInput.wheel([300, 200], [0, (-100 * Math.log(2)) / 5], 'ctrl')
  await vi.waitFor(() => expect(viewport.getScale()).toBeCloseTo(scale * 1.8))
  viewport.zoomBy(2)
  const { left, top } = boxOf(1)
  await realInput.wheel([300, 200], [0, 60], 'shift')
  await vi.waitFor(() => expect(boxOf(1)).toMatchObject({ left: left - 60, top }))
})

test('two fingers on a trackpad zoom the pages also where the pointer rests on a toolbar; there, the wheel is left to the browser', async () => {
  const { viewport } = open()
  const scale = viewport.getScale()
  const turn = (deltaY: number, cancelable = true) =>
    document.body.dispatchEvent(new WheelEvent('wheel', { ctrlKey: true, deltaY, bubbles: true, cancelable }))
  // The rest of a pinch that has made the window small again
  turn(10, false)
  await nextFrame()
  expect(viewport.getScale()).toBe(scale)
  expect([turn(100), turn(-10)]).toEqual([true, false])
  await vi.waitFor(() => expect(viewport.getScale()).toBeGreaterThan(scale))
})

test('where a trackpad tells of a pinch by gestures, they zoom about the pointer, but not those of fingers on the screen', async () => {
  const { viewport } = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'width' }, { duration: 0 })
  const scale = viewport.getScale()
  const before = boxOf(1)
  const gesture = (type: string, growth: number) => {
    const event = Object.assign(new Event(type, { cancelable: true }), { scale: growth, clientX: 300, clientY: 200 })
    viewport.container?.dispatchEvent(event)
    return event.defaultPrevented
  }
  const pinch = async (growth: number) => {
    const isKept = [gesture('gesturestart', 1), gesture('gesturechange', Math.sqrt(growth))]
    await nextFrame()
    isKept.push(gesture('gesturechange', growth), gesture('gestureend', growth))
    await nextFrame()
    return isKept
  }
  expect(await pinch(1.5)).toEqual([true, true, true, true])
  expect(await pinch(1.2)).toEqual([true, true, true, true])
  expect(viewport.getScale()).toBeCloseTo(scale * 1.8)
  expect(boxOf(1).top).toBeCloseTo(200 + (before.top - 200) * 1.8, 0)
  await realInput.touch('start', BESIDE)
  expect(await pinch(2)).toEqual([false, false, false, false])
  expect(viewport.getScale()).toBeCloseTo(scale * 1.8)
  await realInput.touch('end')
  expect(await pinch(0.5)).toEqual([true, true, true, true])
  expect(viewport.getScale()).toBeCloseTo(scale * 0.9)
})

test('a drag beside the pages moves them and goes on when it is thrown; a press that stays is a click', async () => {
  const onClick = vi.fn()
  const { viewport } = open({ onClick })
  // A throw is a matter of speed, and the browser may be slow to deliver what a hand does.
  let time = performance.now()
  await realInput.mouse('down', BESIDE, { time })
  for (const y of [280, 250, 220, 190]) {
    time += 20
    await realInput.mouse('move', [50, y], { time })
    await nextFrame()
  }
  await realInput.mouse('up', [50, 190], { time })
  const { y } = viewport.getTranslation()
  expect(y).toBeLessThanOrEqual(-80)
  await vi.waitFor(() => expect(viewport.getTranslation().y).toBeLessThan(y - 50))
  expect(onClick).not.toHaveBeenCalled()
  await realInput.click(BESIDE, { to: [51, 302] })
  await realInput.click(BESIDE, { button: 'right' })
  expect(onClick).toHaveBeenCalledOnce()
  const rest = viewport.getTranslation()
  await nextFrame()
  expect(viewport.getTranslation()).toEqual(rest)
})

test('the scene sticks to two fingers, also where a tool keeps the first one for itself', async () => {
  const { viewport } = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'width' }, { duration: 0 })
  const under = (x: number, y: number) => {
    const { left, top, width } = boxOf(1)
    return [(x - left) / width, (y - top) / width]
  }
  const held = [under(400, 200), under(600, 300)]
  await realInput.touch('start', [400, 200])
  await realInput.touch('start', [400, 200], [600, 300])
  await realInput.touch('move', [380, 210], [620, 330])
  await realInput.touch('move', [300, 220], [700, 420])
  await vi.waitFor(() => expect(boxOf(1).width).toBe(2000))
  expect([under(300, 220), under(700, 420)]).toEqual(held.map((point) => point.map((part) => expect.closeTo(part, 3))))
  await realInput.touch('end')
})

test('one of two fingers may lie on the bar of a selection', async () => {
  const { viewport } = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'width' }, { duration: 0 })
  const { width } = boxOf(1)
  mount(<div data-selection-menu="insitu" className="fixed top-0 left-0 z-10 h-9 w-full touch-none" />)
  await realInput.touch('start', [400, 20])
  await realInput.touch('start', [400, 20], [500, 200])
  await realInput.touch('move', [400, 20], [600, 380])
  await vi.waitFor(() => expect(boxOf(1).width).toBeGreaterThan(1.5 * width))
  await realInput.touch('end')
})

test('once fingers have enlarged the whole window, two of them over the pages can make it small again', () => {
  const seen = Object.assign(new EventTarget(), { width: innerWidth / 2 })
  const spy = vi.spyOn(window, 'visualViewport', 'get').mockReturnValue(seen as unknown as VisualViewport)
  const { container } = open().viewport
  const enlarged = container?.style.touchAction
  Object.assign(seen, { width: innerWidth }).dispatchEvent(new Event('resize'))
  spy.mockRestore()
  expect([enlarged, container?.style.touchAction]).toEqual(['pinch-zoom', ''])
})

test('the browser takes no drag of a finger for a scroll, which would swallow the next tap', async () => {
  open()
  const onMove = vi.fn((event: Event) => event.defaultPrevented)
  window.addEventListener('touchmove', onMove, { once: true })
  await realInput.touch('start', BESIDE)
  await realInput.touch('move', [50, 350])
  await realInput.touch('end')
  expect(onMove).toHaveReturnedWith(true)
})

test('arrow keys move the view, but not while a text is typed', async () => {
  const { viewport } = open()
  await userEvent.keyboard('{ArrowDown}')
  await vi.waitFor(() => expect(viewport.getTranslation().y).toBe(-100))
  find('[data-item="1"]').focus()
  await userEvent.keyboard('{ArrowDown}')
  expect(viewport.getTargetTranslation().y).toBe(-100)
})

test('a new animation takes over from where the last one had got to', async () => {
  const { viewport } = open()
  const onDone = [vi.fn(), vi.fn()]
  // So slow that it can't end by itself
  viewport.animateTranslate(0, -1000, { duration: 1e6, easing: Math.sqrt, onDone: onDone[0] })
  await vi.waitFor(() => expect(viewport.getTranslation().y).toBeLessThan(0))
  const { y } = viewport.getTranslation()
  viewport.animateTranslate(0, -1000, { onDone: onDone[1] })
  await nextFrame()
  expect(viewport.getTranslation().y).toBeLessThanOrEqual(y)
  await vi.waitFor(() => expect(onDone[1]).toHaveBeenCalledOnce())
  expect([viewport.getTranslation().y, onDone[0]?.mock.calls]).toEqual([-2000, []])
})

test('under a press, pages that are on their way stand still', async () => {
  const { viewport } = open()
  viewport.animateTranslate(0, -1000, { duration: 1e6, easing: Math.sqrt })
  await vi.waitFor(() => expect(viewport.getTranslation().y).toBeLessThan(0))
  await realInput.mouse('down', [400, 200])
  const { y } = viewport.getTranslation()
  for (let frame = 0; frame < 3; frame++) await nextFrame()
  expect(viewport.getTranslation().y).toBe(y)
  await realInput.mouse('up', [400, 200])
})

test('a highlight fades with the first move after it was seen, and the next one takes its place', () => {
  const { viewport } = open()
  vi.useFakeTimers()
  const shown = () =>
    [...document.querySelectorAll<SVGElement>('.viewport-scene > svg')].map(({ style }) => style.opacity)
  const box = { left: 10, top: 20, right: 110, bottom: 70 }
  viewport.highlight({ box })
  viewport.highlight({ box })
  viewport.translate(0, -10)
  expect(shown()).toEqual(['1'])
  vi.advanceTimersByTime(1000)
  viewport.translate(0, -10)
  expect(shown()).toEqual(['0'])
  vi.advanceTimersByTime(200)
  expect(shown()).toEqual([])
  vi.useRealTimers()
})

test('nothing moves while somebody blocks, and listeners that fail disturb nobody', () => {
  const { viewport } = open()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard = vi.fn()
  viewport.onTransform(() => {
    throw new Error('broken')
  })
  viewport.onTransform(heard)
  const [letGo, alsoLetGo] = [viewport.blockTransform(), viewport.blockTransform()]
  letGo()
  letGo()
  expect(viewport.translate(0, -10)).toBe(false)
  alsoLetGo()
  expect(viewport.translate(0, -10)).toBe(true)
  expect(viewport.translate(0, 0)).toBe(false)
  expect(heard).toHaveBeenCalledOnce()
  log.mockRestore()
})

test('the scene gives way while a tool draws at the edge of the view, but not to a pen', async () => {
  const { viewport } = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'zoom', scale: 3 }, { duration: 0 })
  const { x } = viewport.getTranslation()
  const draw = async (tool: 'ink' | 'rectangle', at: readonly [number, number]) => {
    dispatch(setCurrentTool(tool))
    tellPageToolStart()
    await realInput.mouse('move', at)
    for (let i = 0; i < 3; i++) await nextFrame()
  }
  for (const [tool, at] of [
    ['ink', 980],
    ['rectangle', 900],
  ] as const) {
    await draw(tool, [at, 300])
    tellPageToolStop()
    expect(viewport.getTranslation().x).toBe(x)
  }
  await draw('rectangle', [980, 300])
  await vi.waitFor(() => expect(viewport.getTranslation().x).toBeLessThan(x - 10))
  tellPageToolStop()
})

test('a line that is begun beside an edge is drawn along it; only who goes on to the edge moves the scene', async () => {
  // The edge is where the tools are, and not the margin beside them.
  const { viewport } = open({ padding: { ...NOTHING, right: 20 }, room: 20 })
  viewport.goTo({ itemIndex: 1, fitMode: 'zoom', scale: 3 }, { duration: 0 })
  const { x } = viewport.getTranslation()
  dispatch(setCurrentTool('rectangle'))
  const press = () => document.dispatchEvent(new PointerEvent('pointerdown', { clientX: 965, clientY: 200 }))
  press()
  tellPageToolStart()
  const moveTo = async (at: readonly [number, number]) => {
    await realInput.mouse('move', at)
    for (let i = 0; i < 3; i++) await nextFrame()
    return viewport.getTranslation().x
  }
  expect(await moveTo([970, 400])).toBe(x)
  expect(await moveTo([980, 400])).toBeLessThan(x)
  press()
  const still = await moveTo([965, 300])
  expect(await moveTo([965, 400])).toBe(still)
  await moveTo([900, 400])
  expect(await moveTo([965, 400])).toBeLessThan(still)
  tellPageToolStop()

  // What is measured may end there.
  dispatch(setCurrentTool('calibration'))
  tellPageToolStart()
  await moveTo([900, 400])
  const measured = await moveTo([965, 400])
  expect(await moveTo([970, 400])).toBe(measured)
  expect(await moveTo([995, 400])).toBeLessThan(measured)
  tellPageToolStop()
})

function ViewReader({ resized }: { readonly resized: () => void }) {
  useViewportEvent(useViewport(), 'onResize', resized)
  return null
}

function BarAbove({ resized }: { readonly resized: () => void }) {
  const viewport = useViewport()
  useLayoutEffect(() => viewport?.setPadding({ ...NOTHING, top: 100 }), [viewport])
  return <ViewReader resized={resized} />
}

test('who reads the view as it comes to the screen also hears what happens in that moment', () => {
  const resized = vi.fn()
  const bar = <BarAbove resized={resized} />
  mount(<EViewport viewer={sampleViewer()} scene={sampleScene()} noPadding staticChildren={bar} />)
  expect(resized).toHaveBeenCalled()
})
