// How often a click hits the very corner that the hand aims at, and how often a length is right.
import { vi } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { computeSnapping, type SnapRequest } from '@/canvas/interaction/snapping/compute-snapping'
import { type Point, pointDistance } from '@/core/geometry/points'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { findPageCorners, snapToPagePoints } from '@/pdf-worker/snapping'
import { figure } from './figure'
import {
  axes,
  columns,
  createRandom,
  type Drawing,
  doors,
  HEIGHT,
  type Line,
  type MeasuredDrawing,
  MM,
  office,
  plots,
  rooms,
  spans,
  WIDTH,
} from './plans'

// ---- the hand ----

type OnPage<Call> = Call extends (document: EngineDocument, ...rest: infer Rest) => unknown ? Rest : never

let plan: EngineDocument | undefined
// The worker's own functions, without the worker
vi.mock('@/documents/worker/pdf-worker-client', () => ({
  sdkSnapToPagePoints: async (_: unknown, ...rest: OnPage<typeof snapToPagePoints>) =>
    plan && snapToPagePoints(plan, ...rest),
  sdkFindPageCorners: async (_: unknown, ...rest: OnPage<typeof findPageCorners>) =>
    plan && findPageCorners(plan, ...rest),
}))

/** What a window of 1800 by 900 shows of the page around a place. The scale is in pixels to a point of the page. */
function windowAround({ x, y }: Point, scale: number): SnapRequest {
  const shown = {
    left: Math.max(0, x - 900 / scale),
    top: Math.max(0, HEIGHT - y - 450 / scale),
    right: Math.min(WIDTH, x + 900 / scale),
    bottom: Math.min(HEIGHT, HEIGHT - y + 450 / scale),
  }
  return {
    viewport: {
      viewer: { getPageSceneIndex: () => 0 },
      getScale: () => scale,
      getSceneItemLayout: () => ({ left: 0, top: 0, right: WIDTH, bottom: HEIGHT }),
      getSceneItemVisibleBox: () => shown,
    } as unknown as SnapRequest['viewport'],
    pageIndex: 0,
    dimensions: pageDimensionsFromCrop([0, HEIGHT, WIDTH, 0], 0),
    toAnnotations: () => [],
    canSnapToContent: true,
    isSnappingToContent: true,
    isSnappingToAnnotations: true,
  }
}

/** Where a click there ends, once the drawing was searched */
async function click(point: Point, request: SnapRequest): Promise<Point> {
  // Another one each time: nothing is known of it yet, and no search waits for the one before.
  const document = { id: 'plan', getPage: async () => ({ id: 'page' }) } as unknown as DocumentHandle
  const { value, promise } = computeSnapping({ ...request, document, point })
  const { x, y } = (await promise)?.point ?? value.point ?? point
  return { x, y }
}

async function openPlan(lines: readonly Line[]): Promise<void> {
  await loadNodeEngine()
  const content = lines.map(([x1, y1, x2, y2]) => `${x1} ${y1} m ${x2} ${y2} l S`).join('\n')
  plan?.close()
  plan = await EngineDocument.open(samplePdf([{ content }], { inherited: `/MediaBox[0 0 ${WIDTH} ${HEIGHT}]` }))
}

/** Pixels on the screen by which a quick hand is off */
const UNSTEADINESS = 0.7

function createHand(random: () => number, scale: number) {
  const offset = () => (Math.sqrt(-2 * Math.log(random())) * Math.cos(2 * Math.PI * random()) * UNSTEADINESS) / scale
  return ({ x, y }: Point): Point => ({ x: x + offset(), y: y + offset() })
}

// ---- corners ----

/** Each with the share of clicks that may miss while the sheet is small on the screen: there, places are a pixel apart. */
const DRAWINGS: Readonly<Record<string, readonly [Drawing, percent: number]>> = {
  'rooms with furniture': [rooms(0), 2],
  'rooms, walls hatched by 1 mm': [rooms(MM), 2],
  'rooms, walls hatched by 2 mm': [rooms(2 * MM), 2],
  'axes, columns of 40 cm': [axes(0.4, false), 2],
  'axes, columns of 25 cm': [axes(0.25, false), 7],
  'axes of single dashes, columns of 40 cm': [axes(0.4, true), 11],
  'axes of single dashes': [axes(0, true), 1],
  'corners of columns of 40 cm on axes': [columns(), 14],
  'doors beside corners': [doors(), 13],
}

const CLICKS = 150

async function missedClicks({ lines, corners }: Drawing, scale: number): Promise<number> {
  await openPlan(lines)
  const random = createRandom(99)
  const byHand = createHand(random, scale)
  let missed = 0
  for (let count = 0; count < CLICKS; count++) {
    const corner = corners[Math.floor(random() * corners.length)] ?? { x: 0, y: 0 }
    const pointer = byHand(corner)
    const hit = await click(pointer, windowAround(pointer, scale))
    if (pointDistance(hit, corner) * scale >= 0.02) missed++
  }
  return (100 * missed) / CLICKS
}

for (const [name, [drawing, limit]] of Object.entries(DRAWINGS)) {
  for (const scale of [0.5, 1, 2]) {
    figure(`clicks beside the corner, ${scale} pixels a point: ${name}`, {
      unit: 'percent',
      limit: scale < 1 ? limit : 1,
      measure: () => missedClicks(drawing, scale),
    })
  }
}

// ---- lengths ----

/** Each with the share of lengths that may be wrong at half a pixel a point, at one and at two */
const MEASURED: Readonly<Record<string, readonly [MeasuredDrawing, ...percent: [number, number, number]]>> = {
  'plain walls of 24 and 11.5 cm': [office({ thickness: [0.24, 0.115], hatch: 0 }), 8, 4, 1],
  'walls of 24 cm, hatched by 1 mm': [office({ thickness: [0.24, 0.24], hatch: MM }), 4, 3, 1],
  'walls of 36.5 and 17.5 cm, hatched by 2 mm, furniture': [
    office({ thickness: [0.365, 0.175], hatch: 2 * MM, hasFurniture: true }),
    9,
    1,
    1,
  ],
  'plain walls, corridors hatched far beyond them': [
    office({ thickness: [0.24, 0.115], hatch: 0, hasHatchBeyond: true }),
    8,
    4,
    1,
  ],
  'plots that end aslant on a road': [plots(), 1, 1, 1],
  // At half a pixel a point, these are 3.5 pixels wide: their faces lie 2 pixels beside the crossing of the axes.
  'axes, columns of 25 cm': [spans(0.25), 29, 4, 1],
  'axes, columns of 40 cm': [spans(0.4), 8, 1, 1],
}

/** Of each kind */
const LENGTHS = 40

async function wrongLengths({ lines, lengths }: MeasuredDrawing, scale: number): Promise<number> {
  await openPlan(lines)
  const byHand = createHand(createRandom(99), scale)
  const kinds = Object.values(lengths)
  let wrong = 0
  for (const choose of kinds) {
    for (let count = 0; count < LENGTHS; count++) {
      const [from, to] = choose()
      const [pressed, released] = [byHand(from), byHand(to)]
      const request = windowAround(pressed, scale)
      const start = await click(pressed, { ...request, discoveryPoints: [released] })
      const drawn = { snapPoints: [start], starts: [start], isLine: true, discoveryPoints: [start] }
      const end = await click(released, { ...request, ...drawn })
      const exact = pointDistance(from, to)
      if (Math.abs(pointDistance(start, end) - exact) > 0.002 * exact + 0.01) wrong++
    }
  }
  return (100 * wrong) / (LENGTHS * kinds.length)
}

for (const [name, [drawing, ...limits]] of Object.entries(MEASURED)) {
  for (const [index, limit] of limits.entries()) {
    const scale = 2 ** (index - 1)
    figure(`wrong lengths, ${scale} pixels a point: ${name}`, {
      unit: 'percent',
      limit,
      measure: () => wrongLengths(drawing, scale),
    })
  }
}
