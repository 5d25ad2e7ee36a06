import { UnexpectedError } from '@/core/errors'
import { makeRect, type Sides, unionRectList } from '@/core/geometry/rectangles'
import type { DocumentKey } from '@/core/values/document-keys'
import type { PageRecord } from '@/documents/store/page-records'
import type { SceneItem, SceneRect, ViewerScene } from '../viewport/scene'
import { getViewerLayout, viewerColumnCount } from './layouts'

/** Around a page of a combined view and below it lies the label with its name. */
export const LABEL_INSET = 8
export const LABEL_HEIGHT = 22

interface SceneOptions {
  /** What is laid out: all pages, or those that are shown together */
  readonly pages: readonly string[]
  readonly allPages: readonly string[]
  readonly getDocumentPage: (id: string) => Pick<PageRecord, 'dimensions'> | undefined
  readonly documentKey: DocumentKey | null | undefined
  readonly isMultiDocument: boolean
  readonly layout: string
  readonly fit: string
  readonly horizontalLayout: boolean
  readonly pageLayoutGridColumns?: string | number
}

const EMPTY_SCENE: ViewerScene = { items: [], margin: 0, columns: 0 }

interface Sheet {
  readonly key: string
  readonly width: number
  readonly height: number
}

/** An empty place beside a page that stands alone, so that it stands where it would in the book */
const GAP = null

interface Row {
  readonly sheets: readonly Sheet[]
  /** Which of them is none: a gap is as large as the page beside it. */
  readonly gap: number | undefined
}

/** Lays the pages out in rows that are centred below each other; from left to right the rows are columns. */
export function buildViewerScene(options: SceneOptions): ViewerScene {
  const { pages, allPages, getDocumentPage, documentKey, isMultiDocument, layout, fit, horizontalLayout } = options
  const sheets = pages.flatMap((key): Sheet | [] => {
    const { dimensions } = getDocumentPage(key) ?? {}
    return dimensions ? { key, width: dimensions.width, height: dimensions.height } : []
  })
  if (sheets.length === 0 || !documentKey?.documentId) return EMPTY_SCENE

  const columns = viewerColumnCount(allPages.length, layout, options.pageLayoutGridColumns, sheets.length)
  const rows = cutIntoRows(withGaps(sheets, { allPages, layout, columns }), columns)

  // Lengths run along the rows and depths from one row to the next, whichever way that is.
  const lengthOf = ({ width, height }: Sheet) => (horizontalLayout ? height : width)
  const depthOf = ({ width, height }: Sheet) => (horizontalLayout ? width : height)
  const lengthOfRow = ({ sheets }: Row) => sheets.reduce((total, sheet) => total + lengthOf(sheet), 0)
  const depthOfRow = ({ sheets }: Row) => Math.max(...sheets.map(depthOf))
  const longest = rows.reduce((length, row) => Math.max(length, lengthOfRow(row)), 0)
  const deepest = rows.reduce((depth, row) => Math.max(depth, depthOfRow(row)), 0)
  const margin = isMultiDocument ? deepest / (columns > 2 ? 8 : 12) : getViewerLayout(layout).margin
  const length = longest + (columns - 1) * margin

  const items: SceneItem[] = []
  let depth = 0
  for (const row of rows) {
    const rowDepth = depthOfRow(row)
    let start = (length - lengthOfRow(row) - (row.sheets.length - 1) * margin) / 2
    const boxes = row.sheets.map((sheet): SceneRect => {
      const across = depth + (rowDepth - depthOf(sheet)) / 2
      // Browsers keep lengths in 32 bits: far down a long book, a page would lie beside its box.
      const [left, top] = (horizontalLayout ? [across, start] : [start, across]).map(Math.fround) as [number, number]
      start += lengthOf(sheet) + margin
      return makeRect(left, top, left + sheet.width, top + sheet.height)
    })
    const rowBox = unionRectList<'scene'>(boxes)
    const gap = boxes[row.gap ?? -1]
    row.sheets.forEach(({ key }, index) => {
      const box = boxes[index]
      if (!box || index === row.gap) return
      const beside = gap && (row.gap === 0 ? { viewLeft: gap.left } : { viewRight: gap.right })
      items.push({ ...box, key, rowBox, ...beside })
    })
    depth += rowDepth + margin
  }
  const [width, height] = horizontalLayout ? [depth - margin, length] : [length, depth - margin]
  return {
    items,
    layout,
    margin,
    columns,
    minScale: minScaleFor(columns, layout),
    horizontalLayout,
    key: documentKey,
    width,
    height,
    fitMode: fit === 'page' ? 'full' : fit,
    fit: { itemIndexes: Array.from({ length: columns }, (_, index) => index) },
    paddingScreenSpacePixels: isMultiDocument ? withLabels(layout) : getViewerLayout(layout).paddingScreenSpacePixels,
  }
}

interface GapOptions {
  readonly allPages: readonly string[]
  readonly layout: string
  readonly columns: number
}

function withGaps(sheets: readonly Sheet[], { allPages, layout, columns }: GapOptions): (Sheet | typeof GAP)[] {
  const isInPairs = columns === 2 && (layout === 'double' || layout === 'cover')
  const isFirstAlone = isInPairs && layout === 'cover' && sheets[0]?.key === allPages[0]
  const isLastAlone =
    isInPairs &&
    sheets.at(-1)?.key === allPages.at(-1) &&
    (layout === 'cover' ? allPages.length % 2 === 0 : allPages.length % 2 === 1 && allPages.length > 2)
  return [...(isFirstAlone ? [GAP] : []), ...sheets, ...(isLastAlone ? [GAP] : [])]
}

function cutIntoRows(places: readonly (Sheet | typeof GAP)[], columns: number): Row[] {
  const rows: Row[] = []
  for (let i = 0; i < places.length; i += columns) {
    const row = places.slice(i, i + columns)
    const page = row.find((place) => place !== GAP)
    if (!page) throw new UnexpectedError('Impossible!').withData({ places })
    const gap = row.indexOf(GAP)
    rows.push({ sheets: row.map((place) => place ?? page), gap: gap < 0 ? undefined : gap })
  }
  return rows
}

function minScaleFor(columns: number, layout: string): number {
  if (columns === 1) return 1 / 4
  return columns === 2 ? 1 / 2 : getViewerLayout(layout).minScale
}

function withLabels(layout: string): Sides {
  const { top, right, bottom, left } = getViewerLayout(layout).paddingScreenSpacePixels
  return { top: top + LABEL_INSET, right: right + LABEL_INSET, bottom: bottom + LABEL_HEIGHT, left: left + LABEL_INSET }
}
