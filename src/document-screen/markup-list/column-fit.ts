import { columnLabel, type MarkupColumn, minColumnWidth } from './columns'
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

/** As wide as what its cells say, of the rows that are drawn. Null for columns without words. */
export function fittedWidth(
  column: MarkupColumn,
  rows: readonly MarkupRow[],
  font: string,
  isCombined: boolean,
): number | null {
  const { text } = column
  if (!text || column.isFixed) return null
  const widest = Math.max(0, ...rows.map((row) => measureText(text(row), font)))
  const header = measureText(columnLabel(column, isCombined), font) + HEADER_ROOM
  return Math.ceil(Math.min(MAX_WIDTH, Math.max(minColumnWidth(column), widest + CELL_ROOM, header)))
}
