import { expect, it, vi } from 'vitest'
import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { clipperXor } from '@/core/geometry/clipper'
import { scaleMatrix } from '@/core/geometry/matrices'
import { fixedPolygonsBounds, type Polygons, polygonArea } from '@/core/geometry/polygons'
import { inkOutlineService, outlineWorkerFactory, replaceOutlineWorker } from './outline-worker-client'

const PEN = { type: 'ellipse', radiusX: 2, radiusY: 2, scale: 1 } as const
const stroke = Array.from({ length: 600 }, (_, i) => ({ x: i / 2, y: 40 * Math.sin(i / 25), radius: 1 }))
const [first = { x: 0, y: 0 }, ...others] = stroke
const area = (polygons: Polygons) => Math.abs(polygons.reduce((sum, ring) => sum + polygonArea(ring), 0)) / 1e8

it('grows the outline that the whole stroke has, with the points sent last', async () => {
  const id = inkOutlineService.init(PEN)
  void inkOutlineService.start(id, first)
  for (let i = 0; i < others.length; i += 50) {
    void inkOutlineService.segments(id, others.slice(i, i + 50))
    if (i % 200 === 0) await new Promise((resolve) => setTimeout(resolve, 30))
  }
  const outline = await inkOutlineService.end(id)
  const expected = inkStrokeOutline(stroke, PEN)
  expect(area(clipperXor(outline, expected)) / area(expected)).toBeLessThan(0.01)
  await expect(inkOutlineService.segments(id, others)).rejects.toThrow(`Polygon with id ${id} not found`)
})

it('answers with the outline so far, and maps results to the page', async () => {
  const id = inkOutlineService.init(PEN)
  void inkOutlineService.start(id, first)
  const areaSoFar = async () => area(await inkOutlineService.getPolygon(id))
  expect(await areaSoFar()).toBeCloseTo(4 * Math.PI, 1)
  void inkOutlineService.segments(id, others)
  await expect.poll(areaSoFar).toBeGreaterThan(1000)
  const { right } = fixedPolygonsBounds(await inkOutlineService.end(id, scaleMatrix(0.5)))
  expect(right).toBeCloseTo((299.5 + 2) / 2, 1)
})

it('forgets a cancelled stroke', async () => {
  const id = inkOutlineService.init(PEN)
  await inkOutlineService.start(id, first)
  await inkOutlineService.cancel(id)
  await expect(inkOutlineService.end(id)).rejects.toThrow('not found')
  const unstarted = inkOutlineService.init(PEN)
  await expect(inkOutlineService.end(unstarted)).rejects.toThrow('End called without starting')
})

it('starts a new worker after a failure', async () => {
  const broken = outlineWorkerFactory()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  broken.dispatchEvent(new ErrorEvent('error', { error: new Error('broken') }))
  const id = inkOutlineService.init(PEN)
  await inkOutlineService.start(id, first)
  expect(outlineWorkerFactory()).not.toBe(broken)
  expect(await inkOutlineService.end(id)).toHaveLength(1)
})

it('replaces a worker that hangs once, however many strokes have waited for it', () => {
  const hanging = outlineWorkerFactory()
  replaceOutlineWorker(hanging)
  const next = outlineWorkerFactory()
  replaceOutlineWorker(hanging)
  expect([next === hanging, outlineWorkerFactory() === next]).toEqual([false, true])
})
