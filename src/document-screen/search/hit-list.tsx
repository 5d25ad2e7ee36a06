import { type MouseEvent, memo, useEffect, useId, useMemo, useRef } from 'react'
import { isAskedByKey } from '@/canvas/interaction/gestures/context-menu'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import type { HitPlace } from '@/documents/opening/text-search'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { useListWalk, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { cx } from '@/ui/style/class-names'
import { type GroupedHits, type HitSplitter, type PageOfHits, placeAt } from './grouped-hits'
import { useHitMenu } from './hit-menu'

/** Pixels */
const SEARCH_RESULT_HEIGHT = 38
const PAGE_HEADER_HEIGHT = 28
const PAGE_MARGIN = 6
/** Around a hit that is brought into view */
const ROOM = 50

const groupHeight = (hits: number) => SEARCH_RESULT_HEIGHT * hits + PAGE_HEADER_HEIGHT + 2 * PAGE_MARGIN

export const searchResultsHeight = (hits: number, pages: number): number =>
  SEARCH_RESULT_HEIGHT * hits + groupHeight(0) * pages

/** The first and the last hit of a page have room for its header and its margins. */
const rowHeights = ({ hits }: PageOfHits): number[] =>
  hits.map((_, index) => {
    const above = index === 0 ? PAGE_HEADER_HEIGHT + PAGE_MARGIN : 0
    return above + SEARCH_RESULT_HEIGHT + (index === hits.length - 1 ? PAGE_MARGIN : 0)
  })

interface PageLabelProps {
  readonly documentKey: DocumentKey
  readonly pageIndex: number
}

function SearchPageLabel({ documentKey, pageIndex }: PageLabelProps) {
  const label = useStoreSelector((state) => getPageAtIndex(documentKey.documentId, pageIndex)(state)?.label)
  return label || `Page ${pageIndex + 1}`
}

interface HitProps extends WalkedEntry {
  readonly text: string
  readonly split: HitSplitter
  readonly isFocused: boolean
}

/** One hit with the words around it. Clicks are heard by the list. */
const Hit = memo(function Hit({ text, split, isFocused, ...entry }: HitProps) {
  const pieces = split(text)
  return (
    <div
      {...entry}
      role="option"
      tabIndex={-1}
      aria-selected={isFocused}
      className={cx(
        'relative flex cursor-pointer items-center px-4 text-xs text-fore-200 outline-primary-500 hover:bg-back-200',
        'group-focus-visible/walk:data-active:outline-2 group-focus-visible/walk:data-active:-outline-offset-2',
        isFocused && 'bg-back-200',
      )}
      style={{ height: SEARCH_RESULT_HEIGHT }}
    >
      {isFocused && <span className="absolute inset-y-0 left-0 w-[3px] bg-primary-500" />}
      <span className="truncate" dir="auto">
        {pieces.map((piece, index) =>
          index % 2 === 1 ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text stay where they are.
            <mark key={index} className="rounded-xs bg-transparent font-semibold text-fore-100">
              {piece}
            </mark>
          ) : (
            piece
          ),
        )}
      </span>
    </div>
  )
})

interface HitListProps {
  readonly documentKey: DocumentKey
  readonly hits: GroupedHits
  readonly split: HitSplitter
  /** That of the hit where the user is */
  readonly position: number
  readonly select: (place: HitPlace) => void
}

/** All hits below the names of their pages. Only those in view are drawn. */
export function HitList({ documentKey, hits, split, position, select }: HitListProps) {
  const id = useId()
  const list = useRef<VirtualListHandle<number>>(null)
  const { count, perPage } = hits
  const heights = useMemo(() => perPage.flatMap(rowHeights), [perPage])
  const reveal = (row: number) => list.current?.virtualizer.scrollToIndex(row, { align: 'auto' })
  const press = (row: number) => {
    const place = placeAt(hits, row)
    if (place) select(place)
  }
  const walk = useListWalk({ count, start: () => position, reveal, press })
  const openMenu = useHitMenu(documentKey)
  function onContextMenu(event: MouseEvent) {
    const [place, box] = [placeAt(hits, walk.active), walk.boxOf(walk.active)]
    if (!isAskedByKey(event.nativeEvent) || !place || !box) return
    event.preventDefault()
    // Else the page in view would open its own.
    event.stopPropagation()
    if (walk.active !== position) select(place)
    openMenu(place, box.left, box.bottom).catch(reportError)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the hit where the user is comes into view.
  useEffect(() => reveal(position), [position])

  // Between options, screen readers know groups alone: at any other element, the arrows would leave the list.
  const drawPage = ({ pageIndex, hits: onPage, before }: PageOfHits, place: number, first: number, last: number) => (
    // biome-ignore lint/a11y/useSemanticElements: this groups options, not fields.
    <div
      key={pageIndex}
      role="group"
      aria-labelledby={`${id}-${pageIndex}`}
      className="absolute inset-x-0"
      style={{ top: searchResultsHeight(before, place), height: groupHeight(onPage.length) }}
    >
      <div
        id={`${id}-${pageIndex}`}
        aria-hidden
        className="sticky top-0 z-1 flex items-center bg-back-100 px-4 text-xs font-semibold"
        style={{ height: PAGE_HEADER_HEIGHT }}
      >
        <SearchPageLabel documentKey={documentKey} pageIndex={pageIndex} />
      </div>
      <div
        className="absolute inset-x-0"
        style={{ top: PAGE_HEADER_HEIGHT + PAGE_MARGIN + SEARCH_RESULT_HEIGHT * Math.max(0, first - before) }}
      >
        {onPage.map((hit, index) => {
          const row = before + index
          if (row < first || row > last) return null
          return (
            <Hit
              key={row}
              {...walk.entryProps(row)}
              text={hit.ambient_str}
              split={split}
              isFocused={row === position}
            />
          )
        })}
      </div>
    </div>
  )

  return (
    <VirtualizedContainer
      items={heights}
      layoutKey={heights}
      _ref={list}
      estimateSize={(row) => heights[row] ?? SEARCH_RESULT_HEIGHT}
      overscan={8}
      scrollPaddingStart={ROOM}
      scrollPaddingEnd={ROOM}
      scrollerProps={{ ...walk.listProps, role: 'listbox', 'aria-label': 'Matches', onContextMenu }}
    >
      {(virtualizer) => {
        const drawn = virtualizer.getVirtualItems()
        const [first = 0, last = -1] = [drawn[0]?.index, drawn.at(-1)?.index]
        return perPage.map((page, place) => {
          const isNear = page.before <= last && page.before + page.hits.length > first
          return isNear && drawPage(page, place, first, last)
        })
      }}
    </VirtualizedContainer>
  )
}
