import { unwrapReference } from '@/annotations/records'
import { type ColumnId, columnLabel, type MarkupColumn } from './columns'
import type { MarkupRow } from './markup-rows'

const NOT_EXPORTED: ReadonlySet<ColumnId> = new Set(['toolType', 'lock', 'hide'])

const two = (value: number) => String(Math.trunc(Math.abs(value))).padStart(2, '0')

/** "24/12/26 09:30:00 +01:00", in the time of whoever exports */
function csvDate(time: number): string {
  const date = new Date(time)
  const offset = -date.getTimezoneOffset()
  const day = [date.getDate(), date.getMonth() + 1, date.getFullYear() % 100].map(two).join('/')
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  return `${day} ${clock} ${offset < 0 ? '-' : '+'}${two(offset / 60)}:${two(offset % 60)}`
}

const argb = (color: string | null | undefined, opacity = 0): string => {
  const rgb = color?.startsWith('#') ? color.slice(1) : '000000'
  return `${Math.floor(opacity * 255)
    .toString(16)
    .padStart(2, '0')}${rgb}`.toUpperCase()
}

/** Fill and stroke as alpha, red, green and blue */
export function csvColors({ annotation }: Pick<MarkupRow, 'annotation'>): string {
  const { fill, stroke, fillOpacity, strokeOpacity } = unwrapReference(annotation) ?? annotation
  const [filled, lined] = [argb(fill, fillOpacity), argb(stroke, strokeOpacity)]
  const has = (color: string | null | undefined) => Boolean(color) && color !== 'none'
  if (filled === lined || !has(stroke)) return has(fill) ? filled : lined
  return has(fill) ? `${filled}, ${lined}` : lined
}

const quoted = (value: string): string => (value ? `"${value.replaceAll('"', '""')}"` : '')

/** Spreadsheets would work out what begins like a formula, whoever wrote it. The apostrophe makes it a text there. */
const harmless = (text: string): string =>
  /^[=+\-@\t\r]/.test(text) && !/^[+-]?[\d.,]+$/.test(text) ? `'${text}` : text

export interface ShownMarkups {
  readonly rows: readonly MarkupRow[]
  readonly columns: readonly MarkupColumn[]
  readonly isCombined: boolean
}

interface CsvOptions extends ShownMarkups {
  /** The name of who made a markup, for readers elsewhere */
  readonly authorOf: (row: MarkupRow) => string
}

/** Other programs read these very bytes: a byte-order mark, plain headers, quoted values, and a line feed after each line. */
export function buildMarkupCsv({ rows, columns, isCombined, authorOf }: CsvOptions): string {
  const exported = columns.filter(({ id }) => !NOT_EXPORTED.has(id))
  const cellText = (column: MarkupColumn, row: MarkupRow): string => {
    if (column.id === 'author') return authorOf(row)
    if (column.id === 'date') return row.created ? csvDate(row.created) : ''
    if (column.id === 'color') return csvColors(row)
    return column.text?.(row) ?? ''
  }
  const header = exported.map((column) =>
    column.id === 'page' ? columnLabel(column, isCombined) : (column.exportHeader ?? column.label),
  )
  const lines = rows.map((row) => exported.map((column) => quoted(harmless(cellText(column, row)))).join(','))
  return `\uFEFF${[header.join(','), ...lines].join('\n')}\n`
}

export const csvFileName = (title: string): string => `${title.replace(/[^A-Za-z0-9\s]/g, '_')}-markup-list.csv`
