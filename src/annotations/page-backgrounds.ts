import { type Path, type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import { positiveModulo } from '@/core/values/numbers'
import { type UnitId, unitToPsp } from './measurement/units'

// Patterns of lines and dots on blank pages. The same painters draw on the screen, in previews and into PDF files, so
// they know neither: they hand straight lines to whoever draws. y grows downwards from the top edge.

export interface PageBounds {
  readonly xMin: number
  readonly yMin: number
  readonly xMax: number
  readonly yMax: number
}

export interface BackgroundStroke {
  readonly path: Path
  readonly color: string
  /** 1 unless given. */
  readonly width?: number
  /** What the stroke is clipped to. */
  readonly bounds?: PageBounds
  /** How fine the pattern is: small previews draw dense ones with thinner lines. */
  readonly density?: number
  readonly lineCap?: 'butt' | 'round'
}

export interface BackgroundStroker {
  stroke(stroke: BackgroundStroke): void
}

/** `scale` multiplies the margins of ruled papers, never their lines. */
export type PagePainter = (stroker: BackgroundStroker, bounds: PageBounds, scale?: number) => void

const TEMPLATE_BLUE = '#72bcd4'
const TEMPLATE_GREY = '#CACBCE'
const TEMPLATE_RED = '#ff0000'
const TEMPLATE_BLACK = '#000000'

const { M, L } = pathCommands

const makeLinePath = (x1: number, y1: number, x2: number, y2: number): PathCommand[] => [M(x1, y1), L(x2, y2)]

type LineMaker = (index: number) => Path

// The first line lies one spacing inside the page, never on its edge.
const horizontalLineAt =
  (spacing: number, offset: number, { xMin, xMax, yMin }: PageBounds): LineMaker =>
  (index) => {
    const y = yMin + offset + (index + 1) * spacing
    return makeLinePath(xMin, y, xMax, y)
  }

const verticalLineAt =
  (spacing: number, offset: number, { yMin, yMax, xMin }: PageBounds): LineMaker =>
  (index) => {
    const x = xMin + offset + (index + 1) * spacing
    return makeLinePath(x, yMin, x, yMax)
  }

function collectPaths(makeLine: LineMaker, count: number): PathCommand[] {
  const path: PathCommand[] = []
  for (let index = 0; index < count; index++) path.push(...makeLine(index))
  return path
}

const widthOf = ({ xMin, xMax }: PageBounds) => xMax - xMin
const heightOf = ({ yMin, yMax }: PageBounds) => yMax - yMin

interface Pen {
  readonly color: string
  readonly width?: number
  readonly density?: number
}

/** Lines in both directions; `isDrawn` is asked for the line's number, from 1. */
function gridPath(spacing: number, bounds: PageBounds, isDrawn: (line: number) => boolean = () => true): PathCommand[] {
  const only =
    (makeLine: LineMaker): LineMaker =>
    (index) =>
      isDrawn(index + 1) ? makeLine(index) : []
  return [
    ...collectPaths(only(horizontalLineAt(spacing, 0, bounds)), Math.floor(heightOf(bounds) / spacing)),
    ...collectPaths(only(verticalLineAt(spacing, 0, bounds)), Math.floor(widthOf(bounds) / spacing)),
  ]
}

const graphGridPainter =
  ({ spacing, ...pen }: Pen & { readonly spacing: number }): PagePainter =>
  (stroker, bounds) =>
    stroker.stroke({ ...pen, bounds, path: gridPath(spacing, bounds) })

const isometricGridPainter =
  ({ spacing, ...pen }: Pen & { readonly spacing: number }): PagePainter =>
  (stroker, bounds) => {
    const { xMin, xMax, yMin, yMax } = bounds
    const slope = Math.tan(Math.PI / 6)
    const rise = widthOf(bounds) * slope
    // Falling lines begin above the page, so that they reach its upper right corner.
    const reach = Math.min(rise + xMin, yMax)
    const above = reach - positiveModulo(reach, spacing)
    const count = Math.floor((above + heightOf(bounds)) / spacing) + 1
    const columnSpacing = (spacing * slope * 3) / 2
    const path = [
      ...collectPaths((i) => {
        const y = yMin + i * spacing - above
        return makeLinePath(xMin, y, xMax, y + rise)
      }, count),
      ...collectPaths((i) => {
        const y = yMin + i * spacing
        return makeLinePath(xMin, y, xMax, y - rise)
      }, count),
      ...collectPaths(verticalLineAt(columnSpacing, 0, bounds), Math.floor(widthOf(bounds) / columnSpacing)),
    ]
    stroker.stroke({ ...pen, bounds, path })
  }

interface EngineeringGrid extends Pen {
  readonly spacing: number
  /** The lines of a large cell, both borders included. */
  readonly majorCount: number
  readonly majorWidth: number
}

const engineeringGridPainter =
  ({ spacing, majorCount, majorWidth, ...pen }: EngineeringGrid): PagePainter =>
  (stroker, bounds) => {
    const cells = majorCount - 1
    stroker.stroke({ ...pen, bounds, path: gridPath(spacing, bounds, (line) => line % cells !== 0) })
    stroker.stroke({ ...pen, width: majorWidth, path: gridPath(spacing * cells, bounds) })
  }

interface DotGrid extends Pen {
  readonly spacing: number
  /** Width of a dot. */
  readonly radius: number
  /** Every second row stands between the dots of the row above. */
  readonly isometric?: boolean
}

const dotGridPainter =
  ({ spacing, radius, isometric = false, ...pen }: DotGrid): PagePainter =>
  (stroker, bounds) => {
    const pitch = isometric ? 2 * spacing : spacing
    const path = collectPaths(
      (row) => {
        const shift = isometric && row % 2 === 0 ? pitch / 2 : 0
        const y = bounds.yMin + (row + 1) * spacing
        return collectPaths(
          (column) => {
            const x = bounds.xMin + (column + 1) * pitch - shift
            return makeLinePath(x, y, x, y)
          },
          Math.floor((widthOf(bounds) + shift) / pitch),
        )
      },
      Math.floor(heightOf(bounds) / spacing),
    )
    // A line without length and with round ends is a dot.
    stroker.stroke({ ...pen, bounds, path, width: radius, lineCap: 'round' })
  }

interface RuledPaper extends Pen {
  readonly spacing: number
  /** From the left edge, or found from the page. */
  readonly margin: number | ((bounds: PageBounds) => number)
  readonly marginColor: string
  /** Lines left out at the top, for a heading. */
  readonly skip: number
}

const ruledPaperPainter =
  ({ spacing, margin, marginColor, skip, ...pen }: RuledPaper): PagePainter =>
  (stroker, bounds, scale = 1) => {
    const count = Math.floor(heightOf(bounds) / spacing) - skip
    stroker.stroke({ ...pen, bounds, path: collectPaths(horizontalLineAt(spacing, skip * spacing, bounds), count) })
    const x = bounds.xMin + (typeof margin === 'function' ? margin(bounds) : margin * scale)
    stroker.stroke({ ...pen, color: marginColor, path: makeLinePath(x, bounds.yMin, x, bounds.yMax) })
  }

const HEXAGON = Array.from({ length: 7 }, (_, corner) => ({
  x: Math.cos((corner * Math.PI) / 3),
  y: Math.sin((corner * Math.PI) / 3),
}))

const hexagonalGridPainter =
  ({ size, ...pen }: Pen & { readonly size: number }): PagePainter =>
  (stroker, bounds) => {
    const path: PathCommand[] = []
    const rowHeight = 2 * size * Math.sin(Math.PI / 3)
    for (let y = bounds.yMin; y < bounds.yMax; y += rowHeight) {
      for (let column = 0; bounds.xMin + column * 1.5 * size < bounds.xMax + size; column++) {
        const x = bounds.xMin + column * 1.5 * size
        const middle = column % 2 === 0 ? y : y + rowHeight / 2
        for (const [index, corner] of HEXAGON.entries()) {
          path.push((index === 0 ? M : L)(x + corner.x * size, middle + corner.y * size))
        }
      }
    }
    stroker.stroke({ ...pen, bounds, path })
  }

interface CornellNotes extends Pen {
  readonly spacing: number
  readonly topMargin: number
  readonly leftMargin: number
  readonly bottomMargin: number
  readonly marginColor: string
}

const cornellNotesPainter =
  ({ spacing, topMargin, leftMargin, bottomMargin, marginColor, ...pen }: CornellNotes): PagePainter =>
  (stroker, bounds, scale = 1) => {
    const { xMin, xMax, yMin, yMax } = bounds
    const top = yMin + topMargin * scale
    const bottom = yMax - bottomMargin * scale
    const summary = bottom - positiveModulo(bottom - top, spacing)
    const summaryLine = Math.floor((bottom - top) / spacing) - 1
    const writingLine = horizontalLineAt(spacing, topMargin * scale, bounds)
    const count = Math.floor((heightOf(bounds) - topMargin * scale) / spacing)
    const path = collectPaths((index) => (index === summaryLine ? [] : writingLine(index)), count)
    stroker.stroke({ ...pen, bounds, path })

    const left = xMin + leftMargin * scale
    const rules = [
      ...makeLinePath(xMin, top, xMax, top),
      ...makeLinePath(left, top, left, summary),
      ...makeLinePath(xMin, summary, xMax, summary),
    ]
    stroker.stroke({ ...pen, color: marginColor, path: rules })
  }

interface StaffPaper extends Pen {
  readonly topMargin: number
  readonly horizontalMargin: number
  readonly lineSpacing: number
  /** From the last line of a system to the first of the next. */
  readonly segmentSpacing: number
  readonly numberOfStaves: number
  readonly linesInStaves: number
  readonly staveSpacing: number
}

const staffPaperPainter =
  ({
    topMargin,
    horizontalMargin,
    lineSpacing,
    segmentSpacing,
    numberOfStaves,
    linesInStaves,
    staveSpacing,
    ...pen
  }: StaffPaper): PagePainter =>
  (stroker, bounds) => {
    const left = bounds.xMin + horizontalMargin
    const right = bounds.xMax - horizontalMargin
    const staveHeight = (linesInStaves - 1) * lineSpacing
    const systemHeight = numberOfStaves * staveHeight + (numberOfStaves - 1) * staveSpacing
    const path: PathCommand[] = []
    // A system that would run past the bottom is left out whole.
    for (let top = bounds.yMin + topMargin; top + systemHeight < bounds.yMax; top += systemHeight + segmentSpacing) {
      for (let line = 0; line < numberOfStaves * linesInStaves; line++) {
        const stave = Math.floor(line / linesInStaves)
        const y = top + stave * (staveHeight + staveSpacing) + (line % linesInStaves) * lineSpacing
        path.push(...makeLinePath(left, y, right, y))
      }
      if (numberOfStaves > 1) {
        path.push(...makeLinePath(left, top, left, top + systemHeight))
        path.push(...makeLinePath(right, top, right, top + systemHeight))
      }
    }
    stroker.stroke({ ...pen, bounds, path })
  }

const length = (unit: UnitId) => (value: number) => unitToPsp(value, unit)
const inches = length('in')
const cm = length('cm')
const mm = length('mm')

const blue = { color: TEMPLATE_BLUE }
const thinBlue = { ...blue, width: mm(0.2) }
const dots = { color: TEMPLATE_GREY, radius: mm(1) }
const halfWidth = (bounds: PageBounds) => widthOf(bounds) / 2

const singleStave = {
  color: TEMPLATE_GREY,
  width: 1,
  topMargin: mm(50),
  horizontalMargin: mm(15),
  lineSpacing: mm(2.5),
  segmentSpacing: mm(17.5),
  numberOfStaves: 1,
  linesInStaves: 5,
  staveSpacing: 0,
}

/** By the name that pages keep: names never change. */
export const PAGE_BACKGROUND_PAINTERS = {
  CornellNote: cornellNotesPainter({
    ...blue,
    width: 1,
    spacing: cm(1),
    topMargin: inches(1.5),
    leftMargin: inches(2.5),
    bottomMargin: inches(2),
    marginColor: TEMPLATE_BLACK,
  }),
  BlankStave: staffPaperPainter(singleStave),
  SixLineTab: staffPaperPainter({ ...singleStave, segmentSpacing: mm(15), linesInStaves: 6 }),
  DoubleStave: staffPaperPainter({
    ...singleStave,
    topMargin: mm(40),
    horizontalMargin: mm(14),
    numberOfStaves: 2,
    staveSpacing: mm(9),
  }),
  HexagonalGridOneInch: hexagonalGridPainter({ ...blue, size: inches(1) }),
  HexagonalGridHalfInch: hexagonalGridPainter({ ...blue, size: inches(1 / 2) }),
  HexagonalGridQuarterInch: hexagonalGridPainter({ ...blue, size: inches(1 / 4) }),
  HexagonalGridEighthInch: hexagonalGridPainter({ ...blue, size: inches(1 / 8) }),
  Notebook: ruledPaperPainter({
    ...blue,
    margin: mm(32),
    marginColor: TEMPLATE_RED,
    spacing: mm(7.1),
    skip: 3,
    density: 2,
  }),
  GreggRuled: ruledPaperPainter({
    ...blue,
    margin: halfWidth,
    marginColor: TEMPLATE_RED,
    spacing: mm(8.7),
    skip: 0,
    density: 2,
  }),
  PitmanRuled: ruledPaperPainter({
    ...blue,
    margin: halfWidth,
    marginColor: TEMPLATE_RED,
    spacing: mm(12.7),
    skip: 0,
  }),
  IsometricDottedTwoCm: dotGridPainter({ ...dots, isometric: true, spacing: mm(10) }),
  DottedOneCm: dotGridPainter({ ...dots, spacing: mm(10) }),
  DottedFiveMm: dotGridPainter({ ...dots, spacing: mm(5) }),
  EngineeringGrid: engineeringGridPainter({ ...thinBlue, spacing: inches(0.5), majorWidth: mm(0.5), majorCount: 5 }),
  GraphEighthInch: graphGridPainter({ ...thinBlue, spacing: inches(1 / 8), density: 3 }),
  GraphQuarterInch: graphGridPainter({ ...thinBlue, spacing: inches(1 / 4) }),
  GraphHalfCm: graphGridPainter({ ...thinBlue, spacing: cm(0.5) }),
  GraphOneCm: graphGridPainter({ ...thinBlue, spacing: cm(1) }),
  GraphOneMm: graphGridPainter({ ...thinBlue, spacing: mm(1), density: 4 }),
  IsometricGridHalfInch: isometricGridPainter({ ...thinBlue, spacing: inches(1 / 2) }),
  IsometricGridOneCm: isometricGridPainter({ ...thinBlue, spacing: cm(1) }),
  Blank: () => {},
} satisfies Record<string, PagePainter>

export type PageTemplateName = keyof typeof PAGE_BACKGROUND_PAINTERS

/** A page may name a template of a newer version; it then stays blank. */
export function drawPageBackground(
  stroker: BackgroundStroker,
  name: string | null | undefined,
  bounds: PageBounds,
  scale?: number,
): void {
  if (!name) return
  if (!Object.hasOwn(PAGE_BACKGROUND_PAINTERS, name)) {
    console.warn('Unknown grid', name)
    return
  }
  PAGE_BACKGROUND_PAINTERS[name as PageTemplateName](stroker, bounds, scale)
}
