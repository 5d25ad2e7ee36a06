import type { PageDimensions } from '@/annotations/page-dimensions'
import { clamp } from '@/core/values/numbers'
import type { PageRecord } from '@/documents/store/page-records'

/** Pixels */
export const PAGES_OVERVIEW_SIZES = { min: 40, max: 120, default: 120, step: 10, gap: 14, label: 18 }

/** Pixels around the grid; the mark of the current page stands in them. */
export const PAGES_PADDING = 8

/** A longer page is cut off. */
const TALLEST_RATIO = 2.5

const { gap } = PAGES_OVERVIEW_SIZES

export const pagesOverviewColumnCount = (width: number, gridSize: number, pageCount: number): number =>
  Math.max(1, clamp(Math.floor((width + gap) / (gridSize + gap)), 1, pageCount))

export const pagesOverviewColumnWidth = (width: number, columns: number): number =>
  Math.max(0, (width - (columns - 1) * gap) / columns)

/** Whether the slider could change anything in a grid of this width */
export const canResizePagesOverview = (width: number, pageCount: number): boolean =>
  pagesOverviewColumnCount(width, PAGES_OVERVIEW_SIZES.min, pageCount) !==
  pagesOverviewColumnCount(width, PAGES_OVERVIEW_SIZES.max, pageCount)

/** The size in which a page is shown: portrait ones are as high as a column is wide. */
export function thumbnailBox({ width, height }: Pick<PageDimensions, 'width' | 'height'>, columnWidth: number) {
  const shownHeight = Math.min(height, TALLEST_RATIO * width)
  const scale = columnWidth / Math.max(width, shownHeight)
  return { width: width * scale, height: shownHeight * scale, scale }
}

export function thumbnailItemHeight(
  { dimensions, label }: Pick<PageRecord, 'dimensions' | 'label'>,
  columnWidth: number,
) {
  const height = dimensions ? thumbnailBox(dimensions, columnWidth).height : columnWidth
  return height + (label ? PAGES_OVERVIEW_SIZES.label : 0)
}

/** What grows with the thumbnails, in four steps */
export function thumbnailSizeIndex(columnWidth: number): 0 | 1 | 2 | 3 {
  if (columnWidth <= 60) return 0
  if (columnWidth <= 100) return 1
  return columnWidth <= 180 ? 2 : 3
}

export interface PagesRow {
  readonly first: number
  readonly pages: readonly PageRecord[]
  readonly height: number
}

export function pagesRows(pages: readonly PageRecord[], columns: number, columnWidth: number): PagesRow[] {
  const rows: PagesRow[] = []
  for (let first = 0; first < pages.length; first += columns) {
    const inRow = pages.slice(first, first + columns)
    rows.push({
      first,
      pages: inRow,
      height: Math.max(...inRow.map((page) => thumbnailItemHeight(page, columnWidth))),
    })
  }
  return rows
}
