import { defaultRangeExtractor } from '@tanstack/react-virtual'
import {
  type ComponentProps,
  type MouseEvent,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { turnToPage } from '@/canvas/viewer/viewer-commands'
import { useViewport, useViewportEvent } from '@/canvas/viewport/viewport-context'
import type { PagePoint } from '@/core/geometry/points'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookDocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import type { PageRecord } from '@/documents/store/page-records'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { can } from '@/documents/store/role-permissions'
import { getFocusedDocumentPageKey, setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { CurrentPageMark } from './current-page-mark'
import {
  PAGES_OVERVIEW_SIZES,
  PAGES_PADDING,
  type PagesRow,
  pagesOverviewColumnCount,
  pagesOverviewColumnWidth,
  pagesRows,
} from './grid-layout'
import { PagesFooterSlider, usePagesOverviewGridSize } from './grid-size'
import { usePageOrder } from './page-order'
import { PageTile } from './page-tile'

const { gap } = PAGES_OVERVIEW_SIZES
/** How far beyond the edges thumbnails are drawn */
const AHEAD = 300
/** A finger that rests so long takes the page along. */
const HOLD_MS = 300

function useGoToPage(pages: readonly PageRecord[], documentKey: DocumentKey) {
  const viewport = useViewport()
  return (index: number) => {
    const page = pages[index]
    if (page?.documentKey && isMultiBookDocumentKey(documentKey))
      setFocusedDocumentPageKey(pageKeyOf(documentKey, page))
    if (viewport) turnToPage(viewport.viewer, index)
  }
}

const NO_POINT = { x: 0, y: 0 } as PagePoint

function usePageMenu(pages: readonly PageRecord[], documentKey: DocumentKey) {
  const menu = useCanvasContextMenu()
  const pdfDocument = useContext(DocumentHandleContext)
  const role = useStoreSelector(getDocumentRole(documentKey))
  if (!menu || !pdfDocument) return undefined
  return (index: number, left: number, top: number) => {
    const page = pages[index]
    if (!page) return
    const pageKey = pageKeyOf(documentKey, page)
    const cannotWrite = !can('document/markup', role)
    const place = { left, top, pageKey, pagePoint: NO_POINT }
    menu.open({ ...place, kind: 'thumbnail', annotationIds: null, cannotWrite, pdfDocument })
  }
}

/** The list begins at the page in view, once there is one. Afterwards it is the user's to scroll. */
function useFirstReveal(isDrawn: boolean, reveal: () => void): void {
  const viewport = useViewport()
  const isDone = useRef(false)
  const tryReveal = () => {
    if (isDone.current || !isDrawn || !viewport?.currentTransformation) return
    isDone.current = true
    reveal()
  }
  useViewportEvent(viewport, 'onTransform', tryReveal)
  useEffect(tryReveal)
}

interface SteadyTop {
  readonly list: RefObject<VirtualListHandle<PagesRow> | null>
  readonly rows: readonly PagesRow[]
  readonly columns: number
  readonly columnWidth: number
  readonly isDrawn: boolean
}

/** The page at the upper edge stays there in other columns. The list is to say when it was scrolled. */
function useSteadyTop({ list, rows, columns, columnWidth, isDrawn }: SteadyTop): () => void {
  const topPage = useRef<number>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the pages may be as wide as before in other columns.
  useLayoutEffect(() => {
    if (!isDrawn || topPage.current === undefined) return
    list.current?.virtualizer.scrollToIndex(Math.floor(topPage.current / columns), { align: 'start' })
  }, [columns, columnWidth, isDrawn])
  return () => {
    const { virtualizer } = list.current ?? {}
    const row = virtualizer?.getVirtualItemForOffset(virtualizer.scrollOffset ?? 0)
    topPage.current = row && rows[row.index]?.first
  }
}

const Slot = (props: ComponentProps<'div'>) => <div className="rounded-md bg-back-300" {...props} />

interface PagesPanelProps {
  readonly documentKey: DocumentKey
}

export const PagesPanel = (props: PagesPanelProps) => (
  <div className="flex size-full min-h-0 flex-col">
    <PagesGrid {...props} />
    <PagesFooterSlider {...props} />
  </div>
)

/** All pages of the open document as thumbnails, which can be dragged elsewhere. Only those near the view are drawn. */
function PagesGrid({ documentKey }: PagesPanelProps) {
  const stored = useStoreSelector(getDocumentPages(documentKey.documentId))
  const { pages, heldId, canDrag, dragProps } = usePageOrder(documentKey, stored)
  const focusedPageId = useStoreSelector((state) => getFocusedDocumentPageKey(state)?.pageId)
  const [gridSize] = usePagesOverviewGridSize()
  const viewport = useViewport()
  const [width, setWidth] = useState(0)
  const measure = useResizeObserverRef<HTMLElement>(([entry]) => setWidth(entry?.contentRect.width ?? 0))
  const columns = pagesOverviewColumnCount(width - 2 * PAGES_PADDING, gridSize, pages.length)
  const columnWidth = pagesOverviewColumnWidth(width - 2 * PAGES_PADDING, columns)
  const rows = useMemo(() => pagesRows(pages, columns, columnWidth), [pages, columns, columnWidth])

  const grid = useRef<HTMLElement>(null)
  const list = useRef<VirtualListHandle<PagesRow>>(null)
  const rowOf = (index: number) => Math.floor(index / columns)
  const reveal = (index: number) => list.current?.virtualizer.scrollToIndex(rowOf(index), { align: 'auto' })
  const currentPage = () => (viewport?.isReady ? viewport.viewer.getCurrentPage() : 0)

  const go = useGoToPage(pages, documentKey)
  const openMenu = usePageMenu(pages, documentKey)
  const walk = useListWalk({
    count: pages.length,
    columns,
    start: currentPage,
    reveal,
    press: go,
    click(index, { target, clientX, clientY }) {
      if (target.closest('[data-page-menu]')) openMenu?.(index, clientX, clientY)
      else go(index)
    },
  })

  const isDrawn = width > 0 && pages.length > 0
  const noteTopPage = useSteadyTop({ list, rows, columns, columnWidth, isDrawn })
  useFirstReveal(isDrawn, () => reveal(currentPage()))

  function onContextMenu(event: MouseEvent) {
    event.preventDefault()
    event.stopPropagation()
    // A finger that takes a page along also rests.
    if (heldId !== undefined) return
    const index = walk.entryAt(event) ?? walk.active
    const tile = walk.boxOf(index)
    // The menu key asks about the page that has the focus.
    const isByKey = event.button !== 2 && event.target === list.current?.element
    openMenu?.(index, isByKey && tile ? tile.left : event.clientX, isByKey && tile ? tile.bottom : event.clientY)
  }

  const heldRow = heldId === undefined ? -1 : rowOf(pages.findIndex(({ id }) => id === heldId))
  return (
    <DragReorder {...dragProps} ref={useMergedRefs(grid, measure)} scroller={list} className="min-h-0 flex-1">
      {isDrawn && (
        <VirtualizedContainer
          items={rows}
          layoutKey={rows}
          _ref={list}
          estimateSize={(index) => rows[index]?.height ?? 0}
          gap={gap}
          paddingStart={PAGES_PADDING}
          paddingEnd={PAGES_PADDING}
          scrollPaddingStart={PAGES_PADDING}
          scrollPaddingEnd={PAGES_PADDING}
          overscan={Math.ceil(AHEAD / (columnWidth + gap))}
          rangeExtractor={(range) => {
            const drawn = defaultRangeExtractor(range)
            return heldRow < 0 || drawn.includes(heldRow) ? drawn : [...drawn, heldRow].sort((a, b) => a - b)
          }}
          scrollerProps={{
            ...walk.listProps,
            role: 'listbox',
            'aria-label': 'Pages',
            onContextMenu,
            onScroll: noteTopPage,
          }}
        >
          {(virtualizer) => [
            ...virtualizer.getVirtualItems().flatMap(({ index: rowIndex, start, size }) =>
              (rows[rowIndex]?.pages ?? []).map((page, column) => {
                const index = rowIndex * columns + column
                const left = PAGES_PADDING + column * (columnWidth + gap)
                return (
                  // All are neighbours: a page that is dragged into another row stays the same element.
                  <div
                    key={page.id}
                    className="absolute grid items-center"
                    style={{ left, top: start, width: columnWidth, height: size }}
                  >
                    <DragReorder.Item value={page.id} component="div" placeholderComponent={Slot}>
                      <DragReorder.Grip lazyStart={HOLD_MS} disabled={!canDrag}>
                        <PageTile
                          documentKey={documentKey}
                          page={page}
                          index={index}
                          columnWidth={columnWidth}
                          {...walk.entryProps(index)}
                          isFocused={page.id === focusedPageId}
                          hasMenu={openMenu !== undefined}
                        />
                      </DragReorder.Grip>
                    </DragReorder.Item>
                  </div>
                )
              }),
            ),
            <CurrentPageMark key="mark" grid={grid} />,
          ]}
        </VirtualizedContainer>
      )}
    </DragReorder>
  )
}
