import { type MouseEvent, memo, useContext, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { turnToPage } from '@/canvas/viewer/viewer-commands'
import { useViewport, useViewportEvent } from '@/canvas/viewport/viewport-context'
import type { PagePoint } from '@/core/geometry/points'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookDocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { PageThumbnail } from '@/document-actions/thumbnails/page-thumbnail'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import type { PageRecord } from '@/documents/store/page-records'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { can } from '@/documents/store/role-permissions'
import { getFocusedDocumentPageKey, setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-container'
import { cx } from '@/ui/style/class-names'
import {
  PAGES_OVERVIEW_SIZES,
  PAGES_PADDING,
  type PagesRow,
  pagesOverviewColumnCount,
  pagesOverviewColumnWidth,
  pagesRows,
  thumbnailBox,
  thumbnailSizeIndex,
} from './grid-layout'
import { usePagesOverviewGridSize } from './grid-size'

/** How far beyond the edges thumbnails are drawn */
const AHEAD = 300

interface TileProps {
  readonly documentKey: DocumentKey
  readonly page: PageRecord
  readonly index: number
  readonly columnWidth: number
  readonly entryId: string
  readonly isActive: boolean
  readonly isFocused: boolean
  readonly hasMenu: boolean
}

/** One page of the grid. Clicks are heard by the list. */
const Tile = memo(function Tile(props: TileProps) {
  const { documentKey, page, index, columnWidth } = props
  if (!page.dimensions) return null
  const { width, height, scale } = thumbnailBox(page.dimensions, columnWidth)
  const size = thumbnailSizeIndex(columnWidth)
  const borderRadius = size + 2
  return (
    <div
      role="option"
      tabIndex={-1}
      id={props.entryId}
      aria-label={`Page ${index + 1} thumbnail`}
      aria-selected={props.isActive}
      data-active={props.isActive || undefined}
      data-page-index={index}
      className="group/tile flex min-w-0 cursor-pointer flex-col items-center justify-center outline-none"
    >
      <div className="relative transition-transform group-hover/tile:scale-[1.025]" style={{ width, height }}>
        <span
          className="absolute top-1/2 -translate-y-1/2 rounded-full bg-primary-500 opacity-0 transition-opacity delay-160 duration-80 group-aria-[current=page]/tile:opacity-100"
          style={{ height: 14 + (4 * size + 1) * 5, width: 4 + size / 2, right: '100%', marginRight: (size + 2) / 2 }}
        />
        <div className="absolute inset-0 overflow-hidden bg-white" style={{ borderRadius }}>
          <PageThumbnail documentKey={documentKey} page={page} width={page.dimensions.width * scale} />
        </div>
        <div
          className={cx(
            'pointer-events-none absolute inset-0',
            props.isFocused && 'ring-primary-500 ring-2',
            'group-focus-visible/walk:group-data-active/tile:outline-2 outline-offset-1 outline-primary-500',
          )}
          style={{ borderRadius }}
        />
        {!isMultiBookDocumentKey(documentKey) && (
          <span
            className="absolute top-0 right-0 flex items-center justify-center rounded-bl-md bg-back-100 font-medium tabular-nums text-fore-100"
            style={{
              fontSize: size + 8,
              height: size + 16,
              paddingInline: size / 4 + 5,
              minWidth: 1.6 * size + 22,
              borderTopRightRadius: borderRadius,
            }}
          >
            {index + 1}
          </span>
        )}
        {props.hasMenu && (
          <span
            data-page-menu
            className="absolute right-1 bottom-1 grid place-items-center rounded-md bg-back-100 text-fore-100 opacity-0 group-hover/tile:opacity-100 hover:bg-back-300 pointer-coarse:opacity-100"
            style={{ width: `${1 + size / 5}rem`, height: `${1 + size / 5}rem` }}
          >
            <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={0.8 * size + 8} />
          </span>
        )}
      </div>
      {page.label && (
        <span
          className="w-full truncate text-center text-2xs text-fore-200"
          style={{ height: PAGES_OVERVIEW_SIZES.label }}
        >
          {page.label}
        </span>
      )}
    </div>
  )
})

/** Marks the page in view. Written into the elements: the grid isn't drawn anew while the pages scroll. */
function CurrentPageMark({ grid }: { readonly grid: { readonly current: HTMLElement | null } }) {
  const viewport = useViewport()
  const marked = useRef<Element>(null)
  const update = () => {
    const index = viewport?.isReady ? viewport.viewer.getCurrentPage() : -1
    if (marked.current?.isConnected && marked.current.getAttribute('data-page-index') === `${index}`) return
    marked.current?.removeAttribute('aria-current')
    marked.current = grid.current?.querySelector(`[data-page-index="${index}"]`) ?? null
    marked.current?.setAttribute('aria-current', 'page')
  }
  // Thumbnails come and go with every render.
  useLayoutEffect(update)
  useViewportEvent(viewport, 'onTransform', update)
  useViewportEvent(viewport, 'onSceneChangeEvent', update)
  return null
}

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

const indexOf = (target: EventTarget): number | undefined => {
  const tile = target instanceof Element ? target.closest<HTMLElement>('[data-page-index]') : null
  return tile ? Number(tile.dataset.pageIndex) : undefined
}

interface PagesPanelProps {
  readonly documentKey: DocumentKey
}

/** All pages of the open document as thumbnails. Only those near the view are drawn. */
export function PagesPanel({ documentKey }: PagesPanelProps) {
  const pages = useStoreSelector(getDocumentPages(documentKey.documentId))
  const focusedPageId = useStoreSelector((state) => getFocusedDocumentPageKey(state)?.pageId)
  const [gridSize] = usePagesOverviewGridSize()
  const viewport = useViewport()
  const [width, setWidth] = useState(0)
  const measure = useResizeObserverRef<HTMLDivElement>(([entry]) => setWidth(entry?.contentRect.width ?? 0))
  const columns = pagesOverviewColumnCount(width - 2 * PAGES_PADDING, gridSize, pages.length)
  const columnWidth = pagesOverviewColumnWidth(width - 2 * PAGES_PADDING, columns)
  const rows = useMemo(() => pagesRows(pages, columns, columnWidth), [pages, columns, columnWidth])

  const frame = useRef<HTMLDivElement>(null)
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
  })

  const isDrawn = width > 0 && pages.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have other heights.
  useLayoutEffect(() => list.current?.virtualizer.measure(), [rows])
  const topPage = useRef<number>(undefined)
  const noteTopPage = () => {
    const { virtualizer } = list.current ?? {}
    const row = virtualizer?.getVirtualItemForOffset(virtualizer.scrollOffset ?? 0)
    topPage.current = row && rows[row.index]?.first
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page at the upper edge stays there in other columns.
  useLayoutEffect(() => {
    if (!isDrawn) return
    if (topPage.current === undefined) reveal(currentPage())
    else list.current?.virtualizer.scrollToIndex(rowOf(topPage.current), { align: 'start' })
  }, [columns, columnWidth, isDrawn])

  function onClick(event: MouseEvent) {
    const index = indexOf(event.target)
    if (index === undefined) return
    walk.setActive(index)
    const isMenu = event.target instanceof Element && event.target.closest('[data-page-menu]')
    if (isMenu) openMenu?.(index, event.clientX, event.clientY)
    else go(index)
  }
  function onContextMenu(event: MouseEvent) {
    event.preventDefault()
    event.stopPropagation()
    const index = indexOf(event.target) ?? walk.active
    const tile = document.getElementById(walk.entryId(index))?.getBoundingClientRect()
    // The menu key asks about the page that has the focus.
    const isByKey = event.button !== 2 && event.target === list.current?.element
    openMenu?.(index, isByKey && tile ? tile.left : event.clientX, isByKey && tile ? tile.bottom : event.clientY)
  }

  return (
    <div ref={frame} className="size-full">
      <div ref={measure} className="size-full">
        {isDrawn && (
          <VirtualizedContainer
            items={rows}
            _ref={list}
            estimateSize={(index) => rows[index]?.height ?? 0}
            gap={PAGES_OVERVIEW_SIZES.gap}
            paddingStart={PAGES_PADDING}
            paddingEnd={PAGES_PADDING}
            scrollPaddingStart={PAGES_PADDING}
            scrollPaddingEnd={PAGES_PADDING}
            overscan={Math.ceil(AHEAD / (columnWidth + PAGES_OVERVIEW_SIZES.gap))}
            scrollerProps={{
              ...walk.listProps,
              role: 'listbox',
              'aria-label': 'Pages',
              onClick,
              onContextMenu,
              onScroll: noteTopPage,
            }}
          >
            {(virtualizer) => [
              ...virtualizer.getVirtualItems().map(({ index: rowIndex, start, size }) => {
                const row = rows[rowIndex]
                return (
                  <div
                    key={row?.first}
                    className="absolute inset-x-2 grid items-center"
                    style={{
                      top: start,
                      height: size,
                      gap: PAGES_OVERVIEW_SIZES.gap,
                      gridTemplateColumns: `repeat(${columns}, ${columnWidth}px)`,
                    }}
                  >
                    {row?.pages.map((page, column) => {
                      const index = row.first + column
                      return (
                        <Tile
                          key={page.id}
                          documentKey={documentKey}
                          page={page}
                          index={index}
                          columnWidth={columnWidth}
                          entryId={walk.entryId(index)}
                          isActive={index === walk.active}
                          isFocused={page.id === focusedPageId}
                          hasMenu={openMenu !== undefined}
                        />
                      )
                    })}
                  </div>
                )
              }),
              <CurrentPageMark key="mark" grid={frame} />,
            ]}
          </VirtualizedContainer>
        )}
      </div>
    </div>
  )
}
