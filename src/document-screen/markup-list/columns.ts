import { DAY } from '@/core/text/dates'
import { formatMeasured, type Measurement } from './markup-measurements'
import type { MarkupRow } from './markup-rows'
import { isColumnShown, type ListFilter, type MarkupListViewState, type ViewMode } from './view-state'

export type ColumnId =
  | 'type'
  | 'toolType'
  | 'subject'
  | 'page'
  | 'content'
  | 'author'
  | 'date'
  | Measurement
  | 'label'
  | 'color'
  | 'layer'
  | 'lock'
  | 'hide'

export interface MarkupColumn {
  readonly id: ColumnId
  readonly label: string
  readonly exportHeader?: string
  readonly width: number
  /** In the basic view, where its width is fixed */
  readonly basicWidth?: number
  /** Else the width itself */
  readonly minWidth?: number
  readonly isFixed?: boolean
  /** Rows can be put into groups that share its text. */
  readonly canGroup?: boolean
  /** Which filter it has */
  readonly filter?: ListFilter | 'date'
  readonly measurement?: Measurement
  /** What it sorts by; without one it can't be sorted. */
  readonly value?: (row: MarkupRow) => string | number
  /** What stands in its cells, for copies, exports and widths */
  readonly text?: (row: MarkupRow) => string
}

const DATE_AND_TIME = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

export const dayOf = ({ created }: MarkupRow): string => (created ? DAY.format(created) : '')
export const timeOf = ({ created }: Pick<MarkupRow, 'created'>): string =>
  created ? DATE_AND_TIME.format(created) : '-'

/** Pages of a combined view have names, the others numbers: what is shown is what is filtered. */
export const pageOf = ({ pageLabel, pageNumber }: MarkupRow): string => pageLabel ?? String(pageNumber)

const measured = (measurement: Measurement, label: string, width = 80): MarkupColumn => ({
  id: measurement,
  label,
  width,
  measurement,
  value: (row) => row.measurements[measurement]?.value ?? 0,
  text: (row) => {
    const found = row.measurements[measurement]
    return found ? formatMeasured(found) : ''
  },
})

const texts = (id: ColumnId, label: string, text: (row: MarkupRow) => string, more: Partial<MarkupColumn> = {}) =>
  ({ id, label, width: 80, value: text, text, ...more }) satisfies MarkupColumn

export const MARKUP_LIST_COLUMNS: Readonly<Record<ColumnId, MarkupColumn>> = {
  type: {
    id: 'type',
    label: '',
    exportHeader: 'Tool type',
    width: 28,
    isFixed: true,
    filter: 'type',
    value: ({ toolName }) => toolName,
    text: ({ toolName }) => toolName,
  },
  toolType: texts('toolType', 'Tool Type', ({ toolName }) => toolName, { canGroup: true }),
  subject: texts('subject', 'Subject', ({ subject }) => subject, { canGroup: true, filter: 'subject' }),
  page: {
    id: 'page',
    label: 'Page',
    width: 40,
    canGroup: true,
    filter: 'page',
    value: ({ pageLabel, pageNumber }) => pageLabel ?? pageNumber,
    text: pageOf,
  },
  content: texts('content', 'Content', ({ content }) => content, { width: 100, basicWidth: 24, minWidth: 24 }),
  author: texts('author', 'Author', ({ author }) => author, {
    width: 60,
    basicWidth: 70,
    canGroup: true,
    filter: 'author',
  }),
  date: {
    id: 'date',
    label: 'Date',
    exportHeader: 'Timestamp',
    width: 125,
    basicWidth: 158,
    canGroup: true,
    filter: 'date',
    value: ({ created }) => created,
    text: timeOf,
  },
  length: measured('length', 'Length'),
  area: measured('area', 'Area'),
  depth: measured('depth', 'Depth', 40),
  wallArea: measured('wallArea', 'Wall Area'),
  volume: measured('volume', 'Volume'),
  label: texts('label', 'Label', ({ label }) => label),
  color: {
    id: 'color',
    label: 'Color',
    exportHeader: 'Colors',
    width: 48,
    filter: 'color',
    value: ({ colors }) => colors.map(({ color }) => color.toLowerCase()).join(),
  },
  layer: texts('layer', 'Layer', ({ layer }) => layer, { canGroup: true, filter: 'layer' }),
  lock: { id: 'lock', label: 'Lock', width: 40, basicWidth: 32, isFixed: true },
  hide: { id: 'hide', label: 'Hide', width: 40, isFixed: true },
}

const BASIC: readonly ColumnId[] = ['type', 'author', 'date', 'content', 'lock']
const ADVANCED = Object.keys(MARKUP_LIST_COLUMNS) as readonly ColumnId[]

/** In a combined view, each page is a drawing with a name of its own. */
export const columnLabel = ({ id, label }: MarkupColumn, isCombined: boolean): string =>
  id === 'page' && isCombined ? 'Drawing' : label

const inOrder = (order: readonly string[]) => (a: ColumnId, b: ColumnId) => order.indexOf(a) - order.indexOf(b)

/** Those that the view shows, from left to right. New ones stand where they were made, whatever order was stored. */
export function visibleColumns(view: MarkupListViewState, viewMode: ViewMode): readonly MarkupColumn[] {
  if (viewMode === 'basic') return BASIC.map((id) => MARKUP_LIST_COLUMNS[id])
  const known = ADVANCED.filter((id) => view.columnOrder.includes(id)).sort(inOrder(view.columnOrder))
  const ids = ADVANCED.map((id) => (view.columnOrder.includes(id) ? (known.shift() ?? id) : id))
  return ids.filter((id) => isColumnShown(view, id)).map((id) => MARKUP_LIST_COLUMNS[id])
}

export const minColumnWidth = ({ minWidth, width }: MarkupColumn): number => minWidth ?? width

interface WidthOptions {
  readonly viewMode: ViewMode
  readonly isCombined: boolean
  /** Of the whole list */
  readonly room: number
  /** What some columns need for what they say */
  readonly needed: ReadonlyMap<MarkupColumn, number>
  /** Of any date, until the user wants it otherwise */
  readonly dateWidth: number
}

function columnWidth(column: MarkupColumn, view: MarkupListViewState, options: WidthOptions) {
  const { viewMode, isCombined, needed, dateWidth } = options
  const least = column.id === 'date' ? dateWidth : 0
  if (viewMode === 'basic') return Math.max(least, column.basicWidth ?? column.width)
  const own = column.id === 'page' && isCombined ? 120 : Math.max(least, column.width)
  return Math.max(minColumnWidth(column), view.columnSizing[column.id] ?? own, needed.get(column) ?? 0)
}

/** Columns that nobody has drawn to a width share the room that is left. */
export function columnWidths(
  columns: readonly MarkupColumn[],
  view: MarkupListViewState,
  options: WidthOptions,
): ReadonlyMap<MarkupColumn, number> {
  const { viewMode, room } = options
  const widths = new Map(columns.map((column) => [column, columnWidth(column, view, options)]))
  const free = columns.filter(({ id, isFixed }) => !isFixed && view.columnSizing[id] === undefined)
  if (viewMode === 'basic' || free.length === 0) return widths
  const spare = room - [...widths.values()].reduce((sum, width) => sum + width, 0)
  const share = Math.max(0, Math.floor(spare / free.length))
  return new Map([...widths].map(([column, width]) => [column, free.includes(column) ? width + share : width]))
}
