import { transformXY } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import {
  type EdgeRect,
  inflateRect,
  rectCenter,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { drawPageRegion } from '@/engine/drawing'
import type { EnginePage } from '@/engine/page'
import { eachPageSegment } from '@/engine/page-paths'

/** What a line or curve on the page covers */
export interface Segment extends EdgeRect<'view'> {
  /** Of a curve, on which it lies */
  readonly middle: Point<'view'> | undefined
}

export function readSegments(page: EnginePage): Segment[] {
  const { matrix } = page.view()
  const segments: Segment[] = []
  eachPageSegment(page, (x1, y1, x2, y2, middleX, middleY, isCurve) => {
    const [start, end] = [transformXY<'view'>(x1, y1, matrix), transformXY<'view'>(x2, y2, matrix)]
    segments.push({
      left: Math.min(start.x, end.x),
      top: Math.min(start.y, end.y),
      right: Math.max(start.x, end.x),
      bottom: Math.max(start.y, end.y),
      middle: isCurve ? transformXY<'view'>(middleX, middleY, matrix) : undefined,
    })
  })
  return segments
}

/** A square or circle that somebody may tick */
export interface DrawnBox extends EdgeRect<'view'> {
  readonly isRound: boolean
}

// In points
const SMALLEST = 5.5
const LARGEST = 16
/** Between a border's two sides, or where a ground lies within it */
const THICKEST = 1.2
/** Pages with more are plans, and those with more boxes are drawings or charts. */
const MOST_SEGMENTS = 20_000
const MOST_BOXES = 200

function isSquare(box: EdgeRect<'view'>, segments: readonly Segment[]): boolean {
  const [width, height] = [0.85 * rectWidth(box), 0.85 * rectHeight(box)]
  const has = (isSide: (side: Segment) => boolean) => segments.some((one) => !one.middle && isSide(one))
  return (
    has((side) => rectWidth(side) > width && side.bottom < box.top + THICKEST) &&
    has((side) => rectWidth(side) > width && side.top > box.bottom - THICKEST) &&
    has((side) => rectHeight(side) > height && side.right < box.left + THICKEST) &&
    has((side) => rectHeight(side) > height && side.left > box.right - THICKEST)
  )
}

function isCircle(box: EdgeRect<'view'>, segments: readonly Segment[]): boolean {
  const { x, y } = rectCenter(box)
  const radius = rectWidth(box) / 2
  return (
    segments.length >= 4 &&
    segments.every(({ middle }) => middle && Math.abs(Math.hypot(middle.x - x, middle.y - y) - radius) < 0.1 * radius)
  )
}

/** What is drawn in one go, and nothing else touches: no cells of a table, and no boxes for single letters. */
export function findDrawnBoxes(segments: readonly Segment[]): DrawnBox[] {
  if (segments.length > MOST_SEGMENTS) return []
  const groups: { box: EdgeRect<'view'>; members: Segment[] }[] = []
  for (const segment of segments) {
    const last = groups.at(-1)
    const box = last ? unionRects(last.box, segment) : segment
    if (last && Math.max(rectWidth(box), rectHeight(box)) <= LARGEST) {
      last.box = box
      last.members.push(segment)
    } else groups.push({ box: segment, members: [segment] })
  }
  const boxes = groups.flatMap(({ box, members }): DrawnBox[] => {
    const [width, height] = [rectWidth(box), rectHeight(box)]
    if (Math.min(width, height) < SMALLEST || Math.abs(width - height) > 0.15 * width) return []
    const isRound = isCircle(box, members)
    const { left, top, right, bottom } = box
    return isRound || isSquare(box, members) ? [{ left, top, right, bottom, isRound }] : []
  })
  if (boxes.length > MOST_BOXES) return []
  return boxes.filter((box) => {
    const around = inflateRect<'view'>(box, 1)
    return segments.every((other) => !rectsOverlap(around, other) || rectContainsRect(around, other))
  })
}

/** Pixels a point */
const ZOOM = 3
/** Of 255 */
const DARK = 170
const PALE = 215
/** Parts of the inside: less is dust, and more a bullet. */
const TICKED = 0.05
const FULL = 0.85

type Shades = (x: number, y: number) => readonly number[]

const STEPS = [-1, -0.67, -0.33, 0, 0.33, 0.67, 1]
const hasBorder = ({ x, y }: Point, radius: number, shadesAt: Shades) =>
  [-1, 1].every((side) =>
    [(reach: number) => shadesAt(x + side * reach, y), (reach: number) => shadesAt(x, y + side * reach)].every((look) =>
      STEPS.some((step) => look(radius + step).some((shade) => shade < DARK)),
    ),
  )

/** Without a border, or with a colour, it is a bullet, or of a legend. */
function readSign(box: DrawnBox, shadesAt: Shades): string | undefined {
  const center = rectCenter(box)
  const radius = rectWidth(box) / 2
  const inside: (readonly number[])[] = []
  for (let down = -0.6 * radius; down <= 0.6 * radius; down += 1 / ZOOM)
    for (let across = -0.6 * radius; across <= 0.6 * radius; across += 1 / ZOOM)
      inside.push(shadesAt(center.x + across, center.y + down))
  const partOf = (isMeant: (shades: readonly number[]) => boolean) => inside.filter(isMeant).length / inside.length
  const dark = partOf((shades) => Math.max(...shades) < DARK)
  const coloured = partOf((shades) => Math.max(...shades) >= DARK && Math.min(...shades) < PALE)
  if (dark > FULL || coloured > 0.5 || !hasBorder(center, radius, shadesAt)) return undefined
  if (box.isRound) return dark > TICKED ? '●' : '○'
  return dark > TICKED ? '☒' : '☐'
}

/** The letter that shows each as it is seen, whatever it was ticked with */
export function readSigns(page: EnginePage, boxes: readonly DrawnBox[]): (string | undefined)[] {
  const all = inflateRect(unionRectList<'view'>(boxes), 2)
  const [left, top] = [Math.floor(all.left * ZOOM), Math.floor(all.top * ZOOM)]
  const [width, height] = [Math.ceil(rectWidth(all) * ZOOM) + 1, Math.ceil(rectHeight(all) * ZOOM) + 1]
  return drawPageRegion(page, { zoom: ZOOM, rotation: 0, left, top, width, height }, {}, (pixels) => {
    const shadesAt: Shades = (x, y) => {
      const at = 4 * ((Math.round(y * ZOOM) - top) * width + Math.round(x * ZOOM) - left)
      return [...pixels.subarray(at, at + 3)]
    }
    return boxes.map((box) => readSign(box, shadesAt))
  })
}
