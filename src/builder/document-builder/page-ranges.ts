import { SOURCE_COLORS } from '@/documents/operations/imported-pages'
import type { PageRecord } from '@/documents/store/page-records'

type SourceColor = (typeof SOURCE_COLORS)[number]

/** Pages that follow each other as they do in the file that they come from */
export interface PageRange {
  /** The first one stands for all while the range is folded. */
  readonly pageIds: readonly string[]
  readonly resourceId: string
  readonly startPageNumber: number
  readonly endPageNumber: number
  /** Tells it from the ranges of other files beside it; undefined for a page without a file. */
  readonly color: SourceColor | undefined
}

/** What the user knows the page by: copies have the number of the page that they were made from. */
export const sourcePageNumber = ({ documentBuilderData, resourceReference }: PageRecord): number =>
  documentBuilderData?.pageNumber ?? resourceReference?.pageNumber ?? 1

const follows = (page: PageRecord, last: PageRecord): boolean =>
  last.resourceReference !== undefined &&
  page.resourceReference?.id === last.resourceReference.id &&
  page.resourceReference.pageNumber === last.resourceReference.pageNumber + 1 &&
  sourcePageNumber(page) === sourcePageNumber(last) + 1

/** Copies lie in a file of their own, and still belong to the one that they were made from. */
const fileOf = ({ documentBuilderData: source, resourceReference }: PageRecord): string =>
  source ? `${source.createdAt} ${source.color} ${source.title}` : (resourceReference?.id ?? '')

/**
 * The colour of each file, given the first pages of the ranges: the one that it came with, unless a file beside it has the
 * same. They come in turns, so that happens when those between have gone or others were moved.
 */
function colorFiles(covers: readonly PageRecord[]): ReadonlyMap<string, SourceColor> {
  const colors = new Map<string, SourceColor>()
  for (const cover of covers) {
    const color = SOURCE_COLORS.find((name) => name === cover.documentBuilderData?.color)
    if (color) colors.set(fileOf(cover), color)
  }
  const beside = (file: string) =>
    covers.flatMap((cover, index) => (fileOf(cover) === file ? [covers[index - 1], covers[index + 1]] : []))
  for (const [file, color] of colors) {
    const others = beside(file).flatMap((cover) => (cover && fileOf(cover) !== file ? fileOf(cover) : []))
    const taken = new Set(others.map((other) => colors.get(other)))
    if (taken.has(color)) colors.set(file, SOURCE_COLORS.find((name) => !taken.has(name)) ?? color)
  }
  return colors
}

const NO_CUTS: ReadonlySet<string> = new Set()

/** A range ends behind each of the pages in `cuts`. */
export function groupPagesIntoRanges(pages: readonly PageRecord[], cuts = NO_CUTS): PageRange[] {
  const runs: PageRecord[][] = []
  for (const page of pages) {
    const run = runs.at(-1)
    const last = run?.at(-1)
    if (run && last && follows(page, last) && !cuts.has(last.id)) run.push(page)
    else runs.push([page])
  }
  const colors = colorFiles(runs.flatMap(([first]) => first ?? []))
  return runs.map((run) => {
    const startPageNumber = run[0] ? sourcePageNumber(run[0]) : 1
    const pageIds = run.map(({ id }) => id)
    const resourceId = run[0]?.resourceReference?.id ?? ''
    const endPageNumber = startPageNumber + run.length - 1
    return { pageIds, resourceId, startPageNumber, endPageNumber, color: run[0] && colors.get(fileOf(run[0])) }
  })
}

/** "3" or "3-7" */
export const describeRange = ({ startPageNumber: start, endPageNumber: end }: PageRange): string =>
  start === end ? `${start}` : `${start}-${end}`

/** Whether the pages of a range are shown one by one, given those that are to be */
const isRangeExpanded = ({ pageIds }: PageRange, expanded: ReadonlySet<string>): boolean =>
  pageIds.length === 1 || pageIds.some((id, index) => index > 0 && expanded.has(id))

/** What the grid shows as a card: a page, or all pages of a folded range */
export interface PageCard {
  /** Of the page that is seen */
  readonly id: string
  /** Its position in the document */
  readonly index: number
  readonly range: PageRange
  readonly isExpanded: boolean
  /** All that the card stands for */
  readonly pageIds: readonly string[]
}

export function cardsOf(ranges: readonly PageRange[], expanded: ReadonlySet<string>): PageCard[] {
  let index = 0
  return ranges.flatMap((range): PageCard[] => {
    const start = index
    const { pageIds } = range
    const [cover = ''] = pageIds
    index += pageIds.length
    const isExpanded = isRangeExpanded(range, expanded)
    if (!isExpanded) return [{ id: cover, index: start, range, isExpanded, pageIds }]
    return pageIds.map((id, position) => ({ id, index: start + position, range, isExpanded, pageIds: [id] }))
  })
}
