import { type Sides, ZERO_INSETS } from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'

interface ViewerLayout {
  /** Pages beside each other; "auto" leaves it to the user, or to their number. */
  readonly columns: number | 'auto'
  /** Between pages, in points */
  readonly margin: number
  /** The smallest zoom, as a part of the zoom that fits the pages */
  readonly minScale: number
  /** Pixels that stay free around whatever is brought into view */
  readonly paddingScreenSpacePixels: Sides
}

const SINGLE: ViewerLayout = { columns: 1, margin: 16, minScale: 1 / 4, paddingScreenSpacePixels: ZERO_INSETS }
const DOUBLE: ViewerLayout = { ...SINGLE, columns: 2, minScale: 1 / 2 }
const GRID_PADDING: Sides = { top: 5, right: 5, bottom: 5, left: 5 }

/** "cover" is "double" with the first page alone on the right, as in a book. */
export const VIEWER_LAYOUTS: Readonly<Record<string, ViewerLayout>> = {
  single: SINGLE,
  double: DOUBLE,
  cover: DOUBLE,
  grid: { columns: 'auto', margin: 16, minScale: 2 / 3, paddingScreenSpacePixels: GRID_PADDING },
}

export const getViewerLayout = (layout: string): ViewerLayout => VIEWER_LAYOUTS[layout] ?? SINGLE

/** Pages beside each other, of those that are there to be shown */
export function viewerColumnCount(
  pageCount: number,
  layout: string,
  gridColumns: string | number = 'auto',
  availableCount = pageCount,
): number {
  const { columns } = getViewerLayout(layout)
  const wanted = typeof columns === 'number' ? columns : gridColumnCount(pageCount, gridColumns)
  return Math.min(availableCount, wanted)
}

/** Left to itself, a grid is about as wide as it is high. */
function gridColumnCount(pageCount: number, gridColumns: string | number): number {
  const chosen = Number(gridColumns)
  if (Number.isFinite(chosen)) return Math.max(1, chosen)
  return clamp(Math.ceil(Math.sqrt(pageCount) / 2) * 2, 4, 8)
}

interface SpreadSettings {
  readonly layout: string
  readonly isContinuousMode: boolean
}

/** The first of the pages that are shown together with this one, outside of continuous mode */
export function layoutPageIndex(index: number, { layout, isContinuousMode }: SpreadSettings): number {
  if (isContinuousMode || getViewerLayout(layout) === SINGLE) return index
  const before = layout === 'double' ? index % 2 : (index + 1) % 2
  return index === 0 ? 0 : index - before
}

/** How many pages are shown together, beginning with this one */
export const pagesPerSpread = (
  firstIndex: number,
  pageCount: number,
  layout: string,
  gridColumns?: string | number,
): number => (layout === 'cover' && firstIndex === 0 ? 1 : viewerColumnCount(pageCount, layout, gridColumns))
