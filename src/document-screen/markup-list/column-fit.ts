import { isFractionalUnit } from '@/annotations/measurement/units'
import { uniqueValues } from '@/core/values/lists'
import { columnLabel, type MarkupColumn, minColumnWidth, timeOf } from './columns'
import type { ListLine } from './list-lines'
import { formatMeasured, sumsByUnit, sumText } from './markup-measurements'
import type { MarkupRow } from './markup-rows'

const MAX_WIDTH = 320
const CELL_ROOM = 14
const HEADER_ROOM = 24

let context: CanvasRenderingContext2D | null | undefined

/** In pixels */
function measureText(text: string, font: string): number {
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return 0
  context.font = font
  return context.measureText(text).width
}

/** In which the cells of the element are written */
export function fontOf(element: Element): string {
  const { fontWeight, fontSize, fontFamily } = getComputedStyle(element)
  return `${fontWeight} ${fontSize} ${fontFamily}`
}

/** As wide as what its cells say, of the rows that are drawn. A column without words gets its first width. */
export function fittedWidth(
  column: MarkupColumn,
  rows: readonly MarkupRow[],
  font: string,
  isCombined: boolean,
): number {
  const { text } = column
  if (!text) return column.width
  const widest = Math.max(0, ...rows.map((row) => measureText(text(row), font)))
  const header = measureText(columnLabel(column, isCombined), font) + HEADER_ROOM
  return Math.ceil(Math.min(MAX_WIDTH, Math.max(minColumnWidth(column), widest + CELL_ROOM, header)))
}

/** A number that is cut off reads as another one, so its column has room for all, and for the sums of each line. */
export function widthsOfNumbers(
  columns: readonly MarkupColumn[],
  rows: readonly MarkupRow[],
  lines: readonly ListLine[],
  font: string,
): ReadonlyMap<MarkupColumn, number> {
  const bold = font.replace(/^\S+/, '700')
  return new Map(
    columns.flatMap((column) => {
      const { measurement } = column
      if (!measurement) return []
      const measured = (some: readonly MarkupRow[]) => some.map((row) => row.measurements[measurement])
      const sums = lines.flatMap((line) => (line.kind === 'markup' ? [] : [sumText(measured(line.rows))]))
      const all = measured(rows)
      // No single number is longer than the sum in its unit, but for fractions: two of them may make a whole.
      const fractions = all.flatMap((one) => (one && isFractionalUnit(one.unit) ? [one] : []))
      // Cells have digits that are all as wide as a zero.
      const cells = [...sumsByUnit(all), ...fractions].map((one) => formatMeasured(one).replaceAll(/\d/g, '0'))
      const texts = [...sums, ...cells]
      const widest = Math.max(0, ...uniqueValues(texts).map((text) => measureText(text, bold)))
      return [[column, Math.ceil(Math.min(MAX_WIDTH, widest + CELL_ROOM))] as const]
    }),
  )
}

/** The user's language decides how long dates are. */
export function widthOfDates(font: string): number {
  const lateInEachMonth = Array.from({ length: 12 }, (_, month) => new Date(2000, month, 28, 22, 58).getTime())
  const widest = Math.max(...lateInEachMonth.map((created) => measureText(timeOf({ created }), font)))
  return Math.ceil(widest + CELL_ROOM)
}
