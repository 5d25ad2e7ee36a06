// How often a click hits the very corner that the hand aims at.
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

// ---- drawings: an A1 sheet at 1:100, in points ----

const [WIDTH, HEIGHT] = [2384, 1684]
const MM = 72 / 25.4
/** On the sheet */
const METER = 10 * MM

type Line = readonly [x1: number, y1: number, x2: number, y2: number]

interface Drawing {
  readonly lines: readonly Line[]
  /** What people measure to */
  readonly corners: readonly Point[]
}

/** The same numbers in each run */
function createRandom(seed: number) {
  let state = seed
  return () => {
    state = (state * 16_807) % 2_147_483_647
    return state / 2_147_483_647
  }
}

const boxLines = (left: number, bottom: number, right: number, top: number): Line[] => [
  [left, bottom, right, bottom],
  [right, bottom, right, top],
  [right, top, left, top],
  [left, top, left, bottom],
]

/** Lines at 45 degrees, as walls are filled */
function hatchLines(left: number, bottom: number, right: number, top: number, distance: number): Line[] {
  const lines: Line[] = []
  for (let start = left - (top - bottom); start < right; start += distance * Math.SQRT2) {
    const [from, to] = [Math.max(start, left), Math.min(start + top - bottom, right)]
    if (to > from) lines.push([from, bottom + from - start, to, bottom + to - start])
  }
  return lines
}

/** Rooms with walls of 24 cm, hatched or with furniture */
function rooms(hatchDistance: number): Drawing {
  const random = createRandom(7)
  const wall = 0.24 * METER
  const lines: Line[] = []
  const corners: Point[] = []
  for (let x = 200.3; x < 2000; ) {
    const width = (3 + random() * 4) * METER
    for (let y = 200.7; y < 1400; ) {
      const height = (2.5 + random() * 4) * METER
      const [left, bottom, right, top] = [x + wall, y + wall, x + width, y + height]
      lines.push(...boxLines(left, bottom, right, top))
      for (const cornerX of [left, right]) corners.push({ x: cornerX, y: bottom }, { x: cornerX, y: top })
      if (hatchDistance) {
        lines.push(...hatchLines(x, y, left, top, hatchDistance), ...hatchLines(left, y, right, bottom, hatchDistance))
      } else {
        for (let piece = 0; piece < 6; piece++) {
          const [pieceX, pieceY] = [left + random() * (right - left) * 0.8, bottom + random() * (top - bottom) * 0.8]
          lines.push(...boxLines(pieceX, pieceY, pieceX + (0.4 + random()) * METER, pieceY + (0.4 + random()) * METER))
        }
      }
      y += height
    }
    x += width
  }
  return { lines, corners }
}

/** Many programs write each dash as a line of its own. */
function dashes([x1, y1, x2, y2]: Line): Line[] {
  const length = Math.hypot(x2 - x1, y2 - y1)
  const at = (distance: number) => {
    const part = Math.min(distance / length, 1)
    return [x1 + (x2 - x1) * part, y1 + (y2 - y1) * part] as const
  }
  const lines: Line[] = []
  for (let start = 0; start < length; ) {
    for (const dash of [8 * MM, 1 * MM]) {
      if (start < length) lines.push([...at(start), ...at(start + dash)])
      start += dash + 1.5 * MM
    }
  }
  return lines
}

/** Axes, with columns of so many metres on their crossings */
function axes(column: number, isInPieces: boolean): Drawing {
  const across = Array.from({ length: 9 }, (_, index) => 250.3 + index * 7.2 * METER)
  const up = Array.from({ length: 6 }, (_, index) => 250.7 + index * 6 * METER)
  const drawn: Line[] = [...across.map((x): Line => [x, 150, x, 1400]), ...up.map((y): Line => [150, y, 2100, y])]
  const corners = across.flatMap((x) => up.map((y) => ({ x, y })))
  const half = (column * METER) / 2
  const columns = column ? corners.flatMap(({ x, y }) => boxLines(x - half, y - half, x + half, y + half)) : []
  return { lines: [...(isInPieces ? drawn.flatMap(dashes) : drawn), ...columns], corners }
}

/** Two corners of each column, beside the crossing on which it stands */
function columns(): Drawing {
  const { lines, corners } = axes(0.4, false)
  const half = 0.2 * METER
  const ends = corners.flatMap(({ x, y }) => [
    { x: x - half, y: y - half },
    { x: x + half, y: y + half },
  ])
  return { lines, corners: ends }
}

/** Rooms with doors 12.5 cm beside a corner, as wide as their leaves */
function doors(): Drawing {
  const [wall, width] = [0.24 * METER, 0.885 * METER]
  const lines: Line[] = []
  const corners: Point[] = []
  for (let x = 200.3; x < 2000; x += 5.37 * METER) {
    for (let y = 200.7; y < 1400; y += 4.41 * METER) {
      const [right, top, door] = [x + 5.13 * METER, y + 4.17 * METER, x + 0.125 * METER]
      lines.push(
        [x, y, door, y],
        [door + width, y, right, y],
        [right, y, right, top],
        [right, top, x, top],
        [x, top, x, y],
      )
      for (const jamb of [door, door + width]) lines.push([jamb, y - wall, jamb, y])
      lines.push([door, y, door, y + width])
      corners.push({ x: door, y }, { x: door + width, y })
    }
  }
  return { lines, corners }
}

/** Each with the share of clicks that may miss while the sheet is small on the screen: there, places are a pixel apart. */
const DRAWINGS: Readonly<Record<string, readonly [Drawing, percent: number]>> = {
  'rooms with furniture': [rooms(0), 2],
  'rooms, walls hatched by 1 mm': [rooms(MM), 2],
  'rooms, walls hatched by 2 mm': [rooms(2 * MM), 2],
  'axes, columns of 40 cm': [axes(0.4, false), 1],
  'axes, columns of 25 cm': [axes(0.25, false), 1],
  'axes of single dashes, columns of 40 cm': [axes(0.4, true), 11],
  'axes of single dashes': [axes(0, true), 1],
  'corners of columns of 40 cm on axes': [columns(), 14],
  'doors beside corners': [doors(), 13],
}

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

/** Where a click there ends, once the drawing was searched. The scale is in pixels to a point of the page. */
async function click(pointer: Point, scale: number): Promise<Point> {
  // What a window of 1800 by 900 shows of the page, from its upper edge
  const shown = {
    left: Math.max(0, pointer.x - 900 / scale),
    top: Math.max(0, HEIGHT - pointer.y - 450 / scale),
    right: Math.min(WIDTH, pointer.x + 900 / scale),
    bottom: Math.min(HEIGHT, HEIGHT - pointer.y + 450 / scale),
  }
  const viewport = {
    viewer: { getPageSceneIndex: () => 0 },
    getScale: () => scale,
    getSceneItemLayout: () => ({ left: 0, top: 0, right: WIDTH, bottom: HEIGHT }),
    getSceneItemVisibleBox: () => shown,
  } as unknown as SnapRequest['viewport']
  const { value, promise } = computeSnapping({
    viewport,
    // Nothing is known of it yet.
    document: { id: 'plan', getPage: async () => ({ id: 'page' }) } as unknown as DocumentHandle,
    pageIndex: 0,
    dimensions: pageDimensionsFromCrop([0, HEIGHT, WIDTH, 0], 0),
    toAnnotations: () => [],
    canSnapToContent: true,
    isSnappingToContent: true,
    isSnappingToAnnotations: true,
    point: pointer,
  })
  return (await promise)?.point ?? value.point ?? pointer
}

const CLICKS = 150
/** Pixels on the screen by which a quick hand is off */
const UNSTEADINESS = 0.7

async function missedClicks({ lines, corners }: Drawing, scale: number): Promise<number> {
  await loadNodeEngine()
  const content = lines.map(([x1, y1, x2, y2]) => `${x1} ${y1} m ${x2} ${y2} l S`).join('\n')
  plan = await EngineDocument.open(samplePdf([{ content }], { inherited: `/MediaBox[0 0 ${WIDTH} ${HEIGHT}]` }))
  const random = createRandom(99)
  const offset = () => (Math.sqrt(-2 * Math.log(random())) * Math.cos(2 * Math.PI * random()) * UNSTEADINESS) / scale
  let missed = 0
  for (let count = 0; count < CLICKS; count++) {
    const corner = corners[Math.floor(random() * corners.length)] ?? { x: 0, y: 0 }
    const hit = await click({ x: corner.x + offset(), y: corner.y + offset() }, scale)
    if (pointDistance(hit, corner) * scale >= 0.02) missed++
  }
  plan.close()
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
