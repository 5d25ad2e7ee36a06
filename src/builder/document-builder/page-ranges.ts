import type { PageRecord } from '@/documents/store/page-records'

/** Pages that follow each other as they do in the file that they come from */
export interface PageRange {
  /** The first one stands for all while the range is folded. */
  readonly pageIds: readonly string[]
  readonly resourceId: string
  readonly startPageNumber: number
  readonly endPageNumber: number
}

/** What the user knows the page by: copies have the number of the page that they were made from. */
export const sourcePageNumber = ({ documentBuilderData, resourceReference }: PageRecord): number =>
  documentBuilderData?.pageNumber ?? resourceReference?.pageNumber ?? 1

const follows = (page: PageRecord, last: PageRecord | undefined): boolean =>
  last?.resourceReference !== undefined &&
  page.resourceReference?.id === last.resourceReference.id &&
  page.resourceReference.pageNumber === last.resourceReference.pageNumber + 1 &&
  sourcePageNumber(page) === sourcePageNumber(last) + 1

export function groupPagesIntoRanges(pages: readonly PageRecord[]): PageRange[] {
  const runs: PageRecord[][] = []
  for (const page of pages) {
    const run = runs.at(-1)
    if (run && follows(page, run.at(-1))) run.push(page)
    else runs.push([page])
  }
  return runs.map((run) => {
    const startPageNumber = run[0] ? sourcePageNumber(run[0]) : 1
    const pageIds = run.map(({ id }) => id)
    const resourceId = run[0]?.resourceReference?.id ?? ''
    return { pageIds, resourceId, startPageNumber, endPageNumber: startPageNumber + run.length - 1 }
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
