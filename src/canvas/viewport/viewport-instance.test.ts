import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Sides } from '@/core/geometry/rectangles'
import { sampleScene, sampleViewer } from './sample-scene'
import type { GoToTarget, ViewerScene } from './scene'
import { ViewportInstance } from './viewport-instance'

const AT_ONCE = { duration: 0 }
const sides = (left = 0, top = 0, right = 0, bottom = 0): Sides => ({ left, top, right, bottom })

/** A container of 1000 by 500 pixels; the pages measure 600 by 800. */
function open(scene: ViewerScene = sampleScene(), padding = sides(), [width, height] = [1000, 500]) {
  const viewport = new ViewportInstance(sampleViewer(), { padding })
  viewport.container = { getBoundingClientRect: () => ({ width, height }) } as HTMLElement
  viewport.measure()
  viewport.setScene(scene)
  return viewport
}

/** Scale and translation */
const view = (viewport: ViewportInstance) => {
  const [scale, , , , x, y] = viewport.getTargetTransformation()
  return [scale, x, y].map((value) => Math.round(value * 1000) / 1000)
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', () => 0)
  vi.stubGlobal('cancelAnimationFrame', () => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each<[string, GoToTarget, number[]]>([
  ['a whole page stands at the top when there are several', { itemIndex: 1, fitMode: 'full' }, [0.625, 312.5, -510]],
  ['the width of a page', { itemIndex: 1, fitMode: 'width' }, [1.667, 0, -1360]],
  ['some room around it', { itemIndex: 1, fitMode: 'initial' }, [0.575, 327.5, -449.2]],
  ['a scale of its own', { itemIndex: 1, fitMode: 'zoom', scale: 2 }, [2, 0, -1632]],
  ['a point in the middle at the same scale', { point: { x: 300, y: 1000 } }, [0.625, 312.5, -375]],
  ['a point near the top without emptiness above the pages', { point: { x: 300, y: 10 } }, [0.625, 312.5, 0]],
  [
    'a place in a page without emptiness beside the page',
    { itemIndex: 1, preserveScale: true, left: 50, top: 100 },
    [0.625, 312.5, -572.5],
  ],
  ['a box as large as it fits', { box: { left: 100, top: 100, right: 200, bottom: 150 } }, [10, -1000, -1000]],
  ['an unknown way to fit changes nothing', { itemIndex: 1, fitMode: 'odd' }, [0.625, 312.5, -510]],
])('going to a place: %s', (_name, target, expected) => {
  const viewport = open()
  viewport.goTo(target, AT_ONCE)
  expect(view(viewport)).toEqual(expected)
})

test('who turns back before the way to another page has begun stays here', () => {
  const viewport = open()
  viewport.goTo({ itemIndex: 1, fitMode: 'full' }, AT_ONCE)
  const here = view(viewport)
  viewport.goTo({ itemIndex: 0, fitMode: 'full' })
  expect(view(viewport)).not.toEqual(here)
  viewport.goTo({ itemIndex: 1, fitMode: 'full' })
  expect([view(viewport), viewport.isAnimating, viewport.getCurrentItem()]).toEqual([here, false, 1])
})

test('a box that is gone to lies beside an open panel', () => {
  const viewport = open()
  viewport.setCovered({ ...sides(), left: 600 })
  viewport.goTo({ box: { left: 100, top: 100, right: 200, bottom: 150 } }, AT_ONCE)
  expect(view(viewport)).toEqual([4, 200, -250])
  viewport.setCovered({ bottom: 300 })
  viewport.goTo({ box: { left: 100, top: 100, right: 200, bottom: 150 } }, AT_ONCE)
  expect(view(viewport)).toEqual([4, 200, -400])
})

test('what was moved out from behind a panel goes back once the panel is closed', () => {
  const viewport = open()
  viewport.goTo({ itemIndex: 0, fitMode: 'width' }, AT_ONCE)
  const before = view(viewport)
  viewport.setCovered({ ...sides(), left: 300 })
  viewport.translate(60, 0)
  viewport.setCovered(sides())
  expect(view(viewport)).toEqual(before)
})

test('a closing panel leaves the lines where they are, and what lay above the pages lets them back to the top', () => {
  const viewport = open()
  viewport.goTo({ itemIndex: 0, fitMode: 'width' }, AT_ONCE)
  const [scale, x, y] = view(viewport)
  viewport.translate(0, 60)
  viewport.setCovered({ left: 300 })
  viewport.setCovered({ left: 0 })
  expect(view(viewport)).toEqual([scale, x, (y ?? 0) + 60])
  viewport.setCovered({ top: 200 })
  viewport.translate(0, 150)
  expect(view(viewport)).toEqual([scale, x, (y ?? 0) + 210])
  viewport.setCovered({ top: 0 })
  expect(view(viewport)).toEqual([scale, x, y])
})

test('who goes to a page sees it, and its top, also where neither its row nor the page fits into the view', () => {
  const { items, ...scene } = sampleScene({ pages: 2, width: 600, height: 500 })
  const inRow = items.map((item, index) => ({
    ...item,
    ...{ left: index * 616, top: 0, right: index * 616 + 600, bottom: 500 },
    rowBox: { left: 0, top: 0, right: 1216, bottom: 500 },
  }))
  const viewport = open({ ...scene, items: inRow, width: 1216, height: 500, columns: 2 })
  viewport.goTo({ itemIndex: 1, fitMode: 'height' }, AT_ONCE)
  expect(view(viewport)).toEqual([1, 1000 - 100 - 1216, 0])
  viewport.zoomTo(1.5, undefined, AT_ONCE)
  viewport.goTo({ itemIndex: 0, preserveScale: true }, AT_ONCE)
  expect(view(viewport)).toEqual([1.5, 50, 0])
})

test('pages stay in the middle of a window while that is made smaller, and go on to fit it', () => {
  const viewport = open({ ...sampleScene(), fitMode: 'width' })
  const resize = (width: number) => {
    viewport.container = { getBoundingClientRect: () => ({ width, height: 500 }) } as HTMLElement
    viewport.measure()
    return view(viewport)
  }
  viewport.goTo({ itemIndex: 2, fitMode: 'width' }, AT_ONCE)
  expect(resize(300)).toEqual([0.5, 0, -816])
  viewport.zoomTo(0.25, undefined, AT_ONCE)
  expect(resize(400).slice(0, 2)).toEqual([0.25, 125])
})

test('a long way is gone at once, as there would be nothing to see on it', () => {
  const viewport = open(sampleScene({ pages: 100 }))
  expect(viewport.goTo({ itemIndex: 2 })).toBe(true)
  expect(viewport.getTranslation().y).toBe(0)
  viewport.goTo({ itemIndex: 90 })
  expect(viewport.getTranslation()).toEqual(viewport.getTargetTranslation())
})

test('a single page stands in the middle of the part that nothing covers', () => {
  expect(view(open(sampleScene({ pages: 1, height: 300 }), sides(200, 50)))).toEqual([1.333, 200, 75])
})

test('the scene can be moved a little beyond its ends, but stays in the middle where it is smaller than the view', () => {
  const viewport = open()
  viewport.translate(500, 500)
  expect(view(viewport)).toEqual([0.625, 312.5, 100])
  viewport.translate(0, -99_999)
  expect(view(viewport)).toEqual([0.625, 312.5, 500 - 100 - 8144 * 0.625])
  viewport.zoomTo(2, undefined, AT_ONCE)
  viewport.translate(99_999, 0)
  expect(view(viewport)[1]).toBe(100)
})

test('zooming keeps the point under the pointer in place and ends at the limits', () => {
  const viewport = open()
  viewport.goTo({ itemIndex: 4, fitMode: 'width' }, AT_ONCE)
  const [scale = 0, x = 0, y = 0] = view(viewport)
  viewport.zoomBy(2, { x: 400, y: 200 })
  const moved = [2 * scale, 400 - (400 - x) * 2, 200 - (200 - y) * 2]
  expect(view(viewport)).toEqual(moved.map((value) => expect.closeTo(value, 2)))
  viewport.zoomBy(1000)
  expect(viewport.getScale()).toBe(99.99)
  viewport.zoomToRatio(0, undefined, AT_ONCE)
  expect(viewport.getScale()).toBeCloseTo(1000 / 600 / 4)
})

test('what must stay in view limits moves and zoom until it is let go', () => {
  const viewport = open()
  const letGo = viewport.keepInView(() => ({ left: 0, top: 0, right: 100, bottom: 50 }))
  viewport.translate(0, -500)
  expect(view(viewport)).toEqual([0.625, 312.5, 16])
  viewport.zoomBy(1000)
  const [scale] = view(viewport)
  expect(scale).toBeCloseTo(99.99 / ((50 * 99.99 + 32) / 500), 2)
  letGo()
  viewport.zoomBy(1000)
  expect(viewport.getScale()).toBe(99.99)
})

test('a jump brings a box into view by the shortest way', () => {
  const viewport = open()
  viewport.zoomTo(1, { x: 0, y: 0 }, AT_ONCE)
  const before = viewport.getTranslation()
  viewport.jumpIntoView({ left: 100, top: 900, right: 200, bottom: 950 }, { margin: sides(10, 10, 10, 10) })
  expect(view(viewport)).toEqual([1, before.x, 500 - 950 - 10])
  viewport.jumpIntoCenterView({ left: 100, top: 900, right: 200, bottom: 950 })
  const [scale = 0, x = 0, y = 0] = view(viewport)
  expect([150 * scale + x, 925 * scale + y]).toEqual([expect.closeTo(500, 0), expect.closeTo(250, 0)])
})

test('the page before the reader stays in place when pages come in above it, or it is laid out anew', () => {
  const viewport = open()
  viewport.goTo({ itemIndex: 3, fitMode: 'width' }, AT_ONCE)
  viewport.translate(0, -77)
  const before = viewport.getSceneItemAbsoluteLayout(3)
  // A stroke that is being drawn on the page holds the view.
  viewport.blockTransform()
  const { items, ...scene } = sampleScene({ pages: 12 })
  const renamed = items.map((item, index) => ({ ...item, key: index < 2 ? `new ${index}` : `${index - 2}` }))
  viewport.setScene({ ...scene, items: renamed })
  expect(viewport.getSceneItemAbsoluteLayout(5)).toEqual(before)
  expect(viewport.getCurrentItem()).toBe(5)
})

test('another document is shown from its beginning, and listeners hear that nobody moved it', () => {
  const viewport = open()
  const [heard, fitted] = [vi.fn(), vi.fn()]
  viewport.goTo({ itemIndex: 5 }, AT_ONCE)
  viewport.onTransform(heard)
  viewport.onSceneTransformEvent(fitted)
  viewport.setScene(sampleScene({ key: 'other' }))
  expect(view(viewport)).toEqual([0.625, 312.5, 0])
  expect(heard).toHaveBeenCalledExactlyOnceWith(viewport.getTransformation(), false, { breakFollowing: false })
  expect(fitted).toHaveBeenCalledOnce()
})

test('a document that opens behind the same panels as the last one shows as soon as they are measured', () => {
  open(sampleScene(), sides(200, 50))
  const viewport = new ViewportInstance(sampleViewer())
  viewport.container = { getBoundingClientRect: () => ({ width: 1000, height: 500 }) } as HTMLElement
  const resized = vi.fn()
  viewport.measure()
  viewport.setScene(sampleScene())
  viewport.onResize(resized)
  expect(viewport.currentTransformation).toBeUndefined()
  viewport.setPadding(sides(200, 50))
  expect(view(viewport)).toEqual([0.563, 431.25, 50])
  expect(resized).toHaveBeenCalledOnce()
})

test('a panel that opens pushes the pages aside', () => {
  const viewport = open()
  viewport.zoomTo(3, undefined, AT_ONCE)
  const [scale, x = 0, y] = view(viewport)
  viewport.setPadding(sides(300))
  expect(view(viewport)).toEqual([scale, x + 300, y])
})

test('pages that fit beside a panel go on to fit, and are seen whole', () => {
  const viewport = open()
  viewport.setPadding(sides(300, 0), { isDragged: true })
  const { left, right } = viewport.getVisibleArea()
  expect([viewport.isFitted, left <= 0, right >= (viewport.scene?.width ?? 0)]).toEqual([true, true, true])
})

test('pages that fitted before a toolbar took some height still make room for a panel', () => {
  const viewport = open(sampleScene({ pages: 1 }))
  const [scale] = view(viewport)
  viewport.setPadding(sides(0, 60))
  expect(view(viewport)[0]).toBe(scale)
  viewport.setPadding(sides(700, 60), { isDragged: true })
  const { left, right } = viewport.getVisibleArea()
  expect([left <= 0, right >= (viewport.scene?.width ?? 0)]).toEqual([true, true])
})

test('the current item is the one gone to until the view moves on', () => {
  const viewport = open()
  viewport.goTo({ itemIndexes: [0, 9] }, AT_ONCE)
  viewport.goTo({ itemIndex: 9 }, AT_ONCE)
  expect(viewport.getCurrentItem()).toBe(9)
  viewport.setCurrentItem(2)
  expect(viewport.getCurrentItem()).toBe(2)
  viewport.translate(0, 10)
  expect(viewport.getCurrentItem()).toBe(9)
  expect(viewport.getVisibleItemsRange()).toEqual({ first: 8, last: 9 })
})

test('whatever is seen at the ends of a long window counts as in view', () => {
  const across = sampleScene({ width: 100, height: 100 }).items.map(({ key, top: left }) => {
    const box = { left, top: 0, right: left + 100, bottom: 100 }
    return { key, ...box, rowBox: box }
  })
  const viewport = open({ ...sampleScene(), items: across, width: 1144, height: 100 }, sides(), [1144, 100])
  viewport.goTo({ box: { left: 0, top: 0, right: 1144, bottom: 100 } }, AT_ONCE)
  expect(viewport.getVisibleItemsRange()).toEqual({ first: 0, last: 9 })
})
