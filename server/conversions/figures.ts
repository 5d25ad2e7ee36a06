import { memoizePairs } from '@/core/async/calls'
import { multiplyMatrices, transformXY } from '@/core/geometry/matrices'
import {
  boundsOfPoints,
  type EdgeRect,
  inflateRect,
  intersectRects,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  transformRect,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import { drawPageRegion } from '@/engine/drawing'
import type { EnginePage } from '@/engine/page'
import { readPageCharacters } from '@/engine/page-characters'
import { eachPageSegment } from '@/engine/page-paths'
import { eachPlacedPicture } from '@/engine/placed-pictures'
import { type Formula, findFormulas } from './formulas'
import { hasEnded, type Line, textOf } from './paragraphs'
import { readFilledLines, readNotes } from './written-texts'

type ViewRect = EdgeRect<'view'>

/** In squares of this part of the page, lines are looked for: what is nearer than one belongs together. */
const SQUARES_ALONG = 50
const SMALLEST = 16

const isLarge = (box: ViewRect) => rectWidth(box) >= SMALLEST && rectHeight(box) >= SMALLEST

interface Drawing {
  readonly box: ViewRect
  readonly segments: number
  /** Neither upright nor level: no table or frame is made of those. */
  readonly slanted: number
}

/** Lines that lie together, by the squares that they touch: there may be a hundred thousand. */
function findDrawings(page: EnginePage, tickBoxes: readonly ViewRect[]): Drawing[] {
  const { width, height, matrix } = page.view()
  const side = Math.max(width, height) / SQUARES_ALONG
  const columns = Math.ceil(width / side) + 1
  const squares = new Map<number, { segments: number; slanted: number }>()
  eachPageSegment(page, (x1, y1, x2, y2, middleX, middleY) => {
    const [start, end, middle] = [[x1, y1] as const, [x2, y2] as const, [middleX, middleY] as const].map(([x, y]) =>
      transformXY<'view'>(x, y, matrix),
    )
    if (!start || !end || !middle) return
    if (tickBoxes.some((box) => rectContainsPoint(box, middle))) return
    const isCurved = Math.abs((start.x + end.x) / 2 - middle.x) + Math.abs((start.y + end.y) / 2 - middle.y) > 0.5
    const isSlanted = isCurved || (Math.abs(start.x - end.x) > 1 && Math.abs(start.y - end.y) > 1)
    const length = Math.hypot(end.x - start.x, end.y - start.y)
    const steps = Math.min(1000, Math.ceil(length / side)) || 1
    for (let step = 0; step <= steps; step++) {
      const x = start.x + ((end.x - start.x) * step) / steps
      const y = start.y + ((end.y - start.y) * step) / steps
      if (x < 0 || y < 0 || x > width || y > height) continue
      const key = Math.floor(y / side) * columns + Math.floor(x / side)
      const square = squares.get(key) ?? { segments: 0, slanted: 0 }
      if (step === 0) {
        square.segments++
        if (isSlanted) square.slanted++
      }
      squares.set(key, square)
    }
  })
  const drawings: Drawing[] = []
  for (const first of squares.keys()) {
    const found = { left: Infinity, top: Infinity, right: 0, bottom: 0, segments: 0, slanted: 0 }
    const open = [first]
    for (let key = open.pop(); key !== undefined; key = open.pop()) {
      const square = squares.get(key)
      if (!square) continue
      squares.delete(key)
      const [x, y] = [key % columns, Math.floor(key / columns)]
      found.left = Math.min(found.left, x * side)
      found.top = Math.min(found.top, y * side)
      found.right = Math.max(found.right, (x + 1) * side)
      found.bottom = Math.max(found.bottom, (y + 1) * side)
      found.segments += square.segments
      found.slanted += square.slanted
      for (const row of [-columns, 0, columns]) for (const step of [-1, 0, 1]) open.push(key + row + step)
    }
    const { segments, slanted, ...box } = found
    drawings.push({ box, segments, slanted })
  }
  return drawings
}

function findPictures(page: EnginePage): ViewRect[] {
  const boxes: ViewRect[] = []
  const { matrix: view } = page.view()
  eachPlacedPicture([page], (_picture, matrix, crop) => {
    const placed = multiplyMatrices(matrix, view)
    const corners = [0, 1].flatMap((x) => [0, 1].map((y) => transformXY<'view'>(x, y, placed)))
    const whole = boundsOfPoints(corners)
    // What was cropped away may lie beneath the text beside it.
    const seen = crop ? intersectRects(whole, transformRect(crop, view)) : whole
    // The frame of a whole picture is often a hair smaller.
    if (seen) boxes.push(rectContainsRect(inflateRect(seen, 1), whole) ? whole : seen)
  })
  return boxes
}

/** Of 255: whoever reads what stands on it looks past it. */
const PALE = 170
/** In pixels: plans may be huge. */
const MAX_SIDE = 3000

/** Watermarks, and what Word lays below text boxes, which shows next to nothing: text stands on them, not in them. */
function isPale(page: EnginePage, box: ViewRect, others: readonly ViewRect[]): boolean {
  const above = others.filter((other) => rectArea(other) < rectArea(box) / 2 && rectsOverlap(other, box))
  const zoom = Math.min(2, MAX_SIDE / Math.max(rectWidth(box), rectHeight(box)))
  const corner = { left: Math.floor(box.left * zoom), top: Math.floor(box.top * zoom) }
  const [width, height] = [Math.ceil(rectWidth(box) * zoom), Math.ceil(rectHeight(box) * zoom)]
  /** By a code or a stamp that lies on the watermark. More are the icons of a leaflet. */
  const isCovered = (at: number) => {
    if (above.length > 3) return false
    const [x, y] = [(at >> 2) % width, Math.floor((at >> 2) / width)]
    return above.some((other) => rectContainsPoint(other, { x: (corner.left + x) / zoom, y: (corner.top + y) / zoom }))
  }
  // A signature may be one thin stroke.
  const isMostlyPale = (pixels: Uint8ClampedArray) => {
    let dark = 0
    return !pixels.some((value, at) => value < PALE && !isCovered(at) && ++dark >= pixels.length / 1000)
  }
  const region = { zoom, rotation: 0, ...corner, width, height } as const
  return drawPageRegion(page, region, { contentColor: '#ffffff', patience: 30_000 }, isMostlyPale)
}

/** As the tiles of a map, or the strips of a photo */
const areInRow = (a: ViewRect, b: ViewRect) =>
  Math.max(Math.abs(a.left - b.left), Math.abs(a.right - b.right)) < 1 ||
  Math.max(Math.abs(a.top - b.top), Math.abs(a.bottom - b.bottom)) < 1

/** What was laid out on a pale ground, such as a ticket, is understood only there. */
const areBeside = (lines: readonly Line[]) =>
  lines.some((line) =>
    lines.some(({ box }) => box !== line.box && Math.abs(rectCenter(box).y - rectCenter(line.box).y) < line.size / 2),
  )

/** In points: thinner ones, and lower ones, are the lines of a table. */
const THINNEST_BAR = 3

const isRectangle = (box: ViewRect, sides: readonly ViewRect[]) =>
  [rectWidth, rectHeight].every(
    (lengthOf) => sides.filter((side) => Math.abs(lengthOf(side) - lengthOf(box)) < 0.1).length === 2,
  )

/** In widths of a bar: what stands further apart, and is nearly as high, are the sides of a frame. */
const WIDEST_GAP = 6

function areBars(a: ViewRect, b: ViewRect): boolean {
  const [width, gap] = [rectWidth(a), Math.max(a.left - b.right, b.left - a.right)]
  const [isAsWide, rise] = [Math.abs(width - rectWidth(b)) < 0.2, Math.abs(rectHeight(a) - rectHeight(b))]
  return isAsWide && rise > 1 && gap > 1 && gap < Math.max(WIDEST_GAP * width, rise)
}

/** Of a chart: they stand on one line, apart from each other, and are as wide, but not as high. No cells of a table do. */
const findUneven = (row: readonly ViewRect[]) => row.filter((box) => row.some((other) => areBars(box, other)))

/** On bars, mostly numbers and their units are written, such as "12 kWh", but in the boxes of a timetable words. */
const WORD = /^(?!(\d[\d.,]* ?\p{L}{1,4}[^\p{L}\d]*)+$).*\p{L}{3}/u

function findBars(segments: readonly ViewRect[], lines: readonly Line[]): ViewRect[] {
  const boxes = segments.flatMap((_, index) => {
    const sides = segments.slice(index, index + 4)
    const box = unionRectList(sides)
    const isBar = Math.min(rectWidth(box), rectHeight(box)) > THINNEST_BAR && isRectangle(box, sides)
    return isBar ? [box] : []
  })
  const words = lines.filter((line) => line.isUpright && WORD.test(textOf(line))).map(({ box }) => rectCenter(box))
  const isWordless = (box: ViewRect) => !words.some((word) => rectContainsPoint(box, word))
  const rows = groupedBy(boxes, ({ bottom }) => Math.round(bottom))
  return [...rows.values()].flatMap((row) => findUneven(findUneven(row).filter(isWordless)))
}

/** Joins what overlaps. */
export function mergeBoxes(boxes: readonly ViewRect[]): ViewRect[] {
  const merged: ViewRect[] = []
  for (const box of boxes) {
    let grown = box
    for (let at = merged.findIndex((other) => rectsOverlap(other, grown)); at >= 0; ) {
      grown = unionRects(grown, merged.splice(at, 1)[0] ?? grown)
      at = merged.findIndex((other) => rectsOverlap(other, grown))
    }
    merged.push(grown)
  }
  return merged
}

/** With the room above and below their letters, which each font claims, and with the dots that lead to page numbers */
function measureLines(page: EnginePage, lines: readonly Line[]): Map<Line, number> {
  const heights = new Map(readPageCharacters(page).map(({ font }) => [font.name, font.ascent - font.descent]))
  const areaOf = (line: Line, index: number) => {
    const { box, cells, runs, size, isUpright } = line
    if (!isUpright) return rectArea(box)
    // Fields are longer than what stands in them.
    if (line.isWritten) return (textOf(line).length * size * size) / 2
    const start = cells[0]?.isLed ? Math.min(box.left, lines[index - 1]?.box.right ?? box.left) : box.left
    const claimed = runs.map(({ font }) => size * (heights.get(font) ?? 0))
    return (box.right - start) * Math.max(rectHeight(box), ...claimed)
  }
  return new Map(lines.map((line, index) => [line, areaOf(line, index)]))
}

/**
 * Pictures and drawings, with what is written in them. Frames, rules, tables and coloured grounds are none, nor is the
 * paper: a scan or a slide's ground behind text.
 */
function findFigures(
  page: EnginePage,
  lines: readonly Line[],
  tickBoxes: readonly ViewRect[],
  segments: readonly ViewRect[],
): ViewRect[] {
  const { width, height } = page.view()
  const paper: ViewRect = { left: 0, top: 0, right: width, bottom: height }
  const textIn = (box: ViewRect) => lines.filter((line) => rectContainsPoint(box, rectCenter(line.box)))
  /** A signature stands in the middle of its line, and a watermark beneath half a table. */
  const growRoundLines = (box: ViewRect): ViewRect => {
    const grown = unionRectList([box, ...textIn(box).flatMap((line) => (line.isUpright ? [line.box] : []))])
    return rectArea(grown) > rectArea(box) ? growRoundLines(grown) : box
  }
  const findCut = (box: ViewRect) =>
    lines.filter((line) => {
      const { x, y } = rectCenter(line.box)
      return rectsOverlap(line.box, box) && y > box.top && y < box.bottom && (x < box.left || x > box.right)
    })
  const withWholeLines = (box: ViewRect): ViewRect => {
    const grown = growRoundLines(box)
    // A stamp on an invoice must not part the prices from what they are for.
    return findCut(grown).length > findCut(box).length ? box : grown
  }
  const all = findDrawings(page, tickBoxes)
  const notes = new Set(readNotes(page).flat())
  let areas: Map<Line, number> | undefined
  const shareOfText = (box: ViewRect) => {
    // Forms of many boxes and few words are no pictures once they are filled in.
    areas ??= measureLines(page, [...lines, ...readFilledLines(page), ...notes])
    // But drawings stay so, whoever writes on them.
    const isDrawing = notes.size > 0 && all.some((drawing) => drawing.slanted > 0 && rectsOverlap(drawing.box, box))
    const counts = (line: Line) => !(isDrawing && notes.has(line)) && rectContainsPoint(box, rectCenter(line.box))
    const inside = [...areas].filter(([line]) => counts(line))
    return inside.reduce((sum, [, area]) => sum + area, 0) / Math.max(1, rectArea(box))
  }
  const isPaper = (box: ViewRect) => rectArea(box) > 0.8 * rectArea(paper)

  // The parts of a sparse plan lie far from each other.
  const drawn = all.reduce((sum, { box, slanted }) => sum + (slanted > 0 ? rectArea(box) : 0), 0)
  if (drawn > 0.3 * rectArea(paper) && shareOfText(paper) < 0.06) return [paper]

  // What was typed into the boxes of a timetable is understood only where it stands.
  const uneven = notes.size > 0 ? findBars(segments, []) : []
  const isNoted = [...notes].some((note) => uneven.some((bar) => rectContainsPoint(bar, rectCenter(note.box))))
  const bars = isNoted ? uneven : findBars(segments, lines)
  const drawings = all.filter(({ box, segments: count, slanted }) => {
    const share = shareOfText(box)
    const isChart = slanted >= 8 || (!isPaper(box) && bars.some((bar) => rectsOverlap(bar, box)))
    return (isChart && share < (isPaper(box) ? 0.06 : 0.25)) || (count >= 60 && share < 0.06)
  })
  const placed = findPictures(page)
  const loose = lines.filter(
    (line) => !placed.some((box) => !isPaper(box) && rectContainsPoint(box, rectCenter(line.box))),
  )
  /** Letters go on beside their watermark, from the same margin. Names on maps don't. */
  const goesOn = (line: Line) =>
    loose.some(({ box, size }) => Math.abs(box.left - line.box.left) < 1 && Math.abs(size - line.size) < 0.1)
  /** The shadow of a line is hardly higher than that. */
  const isLowFor = (box: ViewRect) => (line: Line) => rectHeight(box) < 3 * line.size
  /** Such as a map or a ticket */
  const isLabelled = (box: ViewRect) => {
    const inside = textIn(box)
    if (inside.every(isLowFor(box))) return false
    const going = inside.filter(goesOn)
    // One name may begin at that margin by chance, but no sentence.
    const isLetter = going.length >= Math.min(2, inside.length) || going.some(hasEnded)
    return !isLetter && (shareOfText(box) < 0.1 || areBeside(inside))
  }
  const isPaleAmong = memoizePairs((others: readonly ViewRect[], box: ViewRect) => isPale(page, box, others))
  /** Maps on web pages are made of tiles, and of some shows little. */
  const goesOnDarker = (box: ViewRect) =>
    placed.some(
      (other) =>
        isLarge(other) &&
        areInRow(other, box) &&
        rectsOverlap(inflateRect(other, 1), box) &&
        !rectsOverlap(inflateRect(other, -1), box) &&
        !isPaleAmong(placed, other),
    )
  const isGround = (box: ViewRect) => !isLabelled(box) && isPaleAmong(placed, box) && !goesOnDarker(box)
  const pictures = placed
    .filter((box) => {
      const inside = textIn(box)
      // Where Word gives a line a shadow, that of its end is a picture of its own.
      const isApart = inside.length === 0 && !findCut(box).some(isLowFor(box))
      return isApart || (isPaper(box) ? inside.length < 3 : !isGround(box))
    })
    .map((box) => (isLarge(box) ? withWholeLines(box) : box))
  // A plan is the page, with its title and frame.
  if (drawings.some(({ box }) => rectArea(box) > 0.6 * rectArea(paper))) return [paper]
  return mergeBoxes([...pictures, ...drawings.map(({ box }) => inflateRect(box, 1))])
    .flatMap((box) => intersectRects(box, paper) ?? [])
    .filter(isLarge)
}

export interface Parted {
  readonly figures: readonly ViewRect[]
  /** Each is a line without letters among the others. */
  readonly formulas: ReadonlySet<ViewRect>
  readonly lines: readonly Line[]
}

/** The arrows of a diagram are a drawing, and its letters a formula: they are one figure, unless there is text between. */
function joinDiagrams(drawn: readonly ViewRect[], formulas: readonly Formula[], around: readonly Line[]): ViewRect[] {
  const diagrams = formulas.flatMap((formula) => {
    const whole = unionRectList([formula.box, ...drawn.filter((figure) => rectsOverlap(figure, formula.box))])
    const others = around.filter((line) => !formula.lines.includes(line))
    return others.some((line) => rectContainsPoint(whole, rectCenter(line.box))) ? [] : [whole]
  })
  return mergeBoxes([...drawn, ...diagrams])
}

/** Parts what has to be seen from the text around it. Boxes to tick are letters by now. */
export function partFigures(
  page: EnginePage,
  all: readonly Line[],
  tickBoxes: readonly ViewRect[],
  segments: readonly ViewRect[],
): Parted {
  const isOutside = (figures: readonly ViewRect[]) => (line: Line) =>
    !figures.some((figure) => rectContainsPoint(figure, rectCenter(line.box)))
  const drawn = findFigures(page, all, tickBoxes, segments)
  const around = all.filter(isOutside(drawn))
  const found = findFormulas(page, around)
  const isDrawn = ({ box }: Formula) => drawn.some((figure) => rectsOverlap(figure, box))
  const figures = joinDiagrams(drawn, found.filter(isDrawn), around)
  const formulas = found.filter((formula) => !isDrawn(formula))
  const boxes = new Map(formulas.map(({ box, lines: [first] }) => [first, box]))
  const strewn = new Set(formulas.flatMap(({ lines }) => lines))
  const lines = all.filter(isOutside(figures)).flatMap((line) => {
    const box = boxes.get(line)
    if (box) return [{ ...line, runs: [], typed: undefined, box, cells: [box], isUpright: false }]
    return strewn.has(line) ? [] : [line]
  })
  return { figures, formulas: new Set(boxes.values()), lines }
}
