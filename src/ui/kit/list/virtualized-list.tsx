import {
  defaultRangeExtractor,
  type Range,
  type ScrollToOptions,
  useVirtualizer,
  type VirtualItem,
  type Virtualizer,
  type VirtualizerOptions,
} from '@tanstack/react-virtual'
import {
  type ComponentProps,
  type CSSProperties,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { retry } from '@/core/async/calls'
import { NotFoundError, UnexpectedError } from '@/core/errors'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '../../style/class-names'
import { ScrollArea } from '../scroll-area'

export type ListVirtualizer = Virtualizer<HTMLDivElement, Element>

export interface VirtualListHandle<T> {
  /** Scrolls to the first item that matches. Resolves when it can be seen; a later call ends this one quietly. */
  findAndScrollToItem: (matches: (item: T) => boolean, options?: ScrollToOptions) => Promise<void>
  readonly element: HTMLDivElement | null
  readonly virtualizer: ListVirtualizer
}

type PassedOptions =
  | 'enabled'
  | 'overscan'
  | 'onChange'
  | 'paddingEnd'
  | 'gap'
  | 'debug'
  | 'isRtl'
  | 'lanes'
  | 'getItemKey'
  | 'initialRect'
  | 'scrollMargin'
  | 'initialOffset'
  | 'measureElement'
  | 'rangeExtractor'
  | 'scrollPaddingStart'
  | 'scrollPaddingEnd'
type Options = VirtualizerOptions<HTMLDivElement, Element>

export interface VirtualizedContainerProps<T> extends Partial<Pick<Options, PassedOptions>> {
  items: readonly T[]
  children: (virtualizer: ListVirtualizer, viewport: RefObject<HTMLDivElement | null>) => ReactNode
  estimateSize?: Options['estimateSize']
  orientation?: 'vertical' | 'horizontal'
  _ref?: Ref<VirtualListHandle<T>>
  initialFindAndScrollToItem?: (item: T) => boolean
  /** Stays at the top left while the list scrolls. */
  stickyHeader?: ReactNode
  /** Gives a vertical list a horizontal bar, too. */
  bothScrollbarsVisible?: boolean
  contentMinWidth?: number | string
  itemContainerProps?: ComponentProps<'div'>
  /** Another one says that entries have other heights than before. */
  layoutKey?: unknown
  /** For the element that scrolls and has the focus */
  scrollerProps?: Omit<ComponentProps<'div'>, 'ref'> | undefined
  /** Keeps what is seen in place while items above it change, as browsers do. */
  anchor?: boolean
  paddingStart?: number
  className?: string
  style?: CSSProperties
}

const nextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))

const UNSEEN = 'NOT_FOUND_VIRT_LIST_ITEM'

function useFindAndScroll<T>(
  items: readonly T[],
  virtualizer: ListVirtualizer,
  drawnRange: RefObject<Range | null>,
): VirtualListHandle<T>['findAndScrollToItem'] {
  const latestItems = useLatestRef(items)
  const latestRequest = useRef(0)
  useEffect(
    () => () => {
      latestRequest.current = Number.POSITIVE_INFINITY
    },
    [],
  )

  return function findAndScrollToItem(matches, options) {
    latestRequest.current += 1
    const request = latestRequest.current
    const isOutdated = () => request !== latestRequest.current

    async function scrollOnce() {
      if (isOutdated()) return
      const index = latestItems.current.findIndex(matches)
      if (index < 0) throw new NotFoundError(UNSEEN, 'Could not find item in virtualized list.')
      virtualizer.scrollToIndex(index, options)
      await nextFrame()
      if (isOutdated()) return
      const range = drawnRange.current
      if (!range) throw new UnexpectedError('Start/End index not set.')
      const indexNow = latestItems.current.findIndex(matches)
      if (indexNow < range.startIndex || indexNow > range.endIndex) {
        throw new NotFoundError(UNSEEN, 'Item found but not within the visible range.')
      }
      // Items that were measured on the way have moved it.
      virtualizer.scrollToIndex(indexNow, options)
    }
    return retry(scrollOnce, { attempts: 3, timeout: 100 })
  }
}

/** A scrolling list that draws only what can be seen. */
export function VirtualizedContainer<T>({
  items,
  children,
  estimateSize = () => 32,
  orientation = 'vertical',
  _ref,
  initialFindAndScrollToItem,
  stickyHeader,
  bothScrollbarsVisible = false,
  contentMinWidth,
  itemContainerProps,
  layoutKey,
  scrollerProps,
  anchor = false,
  paddingStart = 0,
  rangeExtractor = defaultRangeExtractor,
  className,
  style,
  enabled,
  overscan,
  onChange,
  paddingEnd,
  gap,
  debug,
  isRtl,
  lanes,
  getItemKey,
  initialRect,
  scrollMargin,
  initialOffset,
  measureElement,
  scrollPaddingStart,
  scrollPaddingEnd,
  ...rest
}: VirtualizedContainerProps<T>) {
  const viewport = useRef<HTMLDivElement>(null)
  const drawnRange = useRef<Range>(null)
  const [headerHeight, setHeaderHeight] = useState(0)
  const headerRef = useResizeObserverRef<HTMLDivElement>(([entry]) =>
    setHeaderHeight((entry?.target as HTMLElement | undefined)?.offsetHeight ?? 0),
  )
  const isHorizontal = orientation === 'horizontal'
  const passed = {
    ...{ enabled, overscan, onChange, paddingEnd, gap, debug, isRtl, lanes, getItemKey, initialRect, scrollMargin },
    ...{ initialOffset, measureElement, scrollPaddingStart, scrollPaddingEnd },
  }
  const virtualizer = useVirtualizer<HTMLDivElement, Element>({
    // Arrows that lead up stop below the header, which would cover the entry.
    scrollPaddingStart: stickyHeader ? headerHeight : 0,
    // The virtualiser takes a given nothing for a value.
    ...(Object.fromEntries(Object.entries(passed).filter(([, value]) => value !== undefined)) as Partial<Options>),
    count: items.length,
    getScrollElement: () => viewport.current,
    estimateSize,
    horizontal: isHorizontal,
    paddingStart: paddingStart + (stickyHeader ? headerHeight : 0),
    rangeExtractor(range) {
      drawnRange.current = range
      return rangeExtractor(range)
    },
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the virtualiser asks for heights only once.
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, layoutKey])

  const findAndScrollToItem = useFindAndScroll(items, virtualizer, drawnRange)
  useImperativeHandle(_ref, () => ({
    findAndScrollToItem,
    get element() {
      return viewport.current
    },
    virtualizer,
  }))
  const initial = useRef({ findAndScrollToItem, matches: initialFindAndScrollToItem })
  useEffect(() => {
    const { matches, findAndScrollToItem: find } = initial.current
    if (matches) find(matches).catch(() => {})
  }, [])

  const totalSize = virtualizer.getTotalSize()
  const contentSize = isHorizontal ? { width: totalSize, height: '100%' } : { height: totalSize, width: '100%' }
  return (
    <ScrollArea.Root
      data-virtualized-list-container
      className={cx('relative size-full overflow-hidden', className)}
      style={style}
      {...rest}
    >
      <ScrollArea.Viewport
        tabIndex={0}
        {...scrollerProps}
        ref={viewport}
        className={cx('contain-strict [&>div]:!block', scrollerProps?.className)}
        style={{ overflowAnchor: anchor ? 'auto' : 'none' }}
      >
        <div
          {...itemContainerProps}
          className={cx('relative', itemContainerProps?.className)}
          style={{ ...contentSize, minWidth: contentMinWidth, ...itemContainerProps?.style }}
        >
          {children(virtualizer, viewport)}
          {stickyHeader && (
            <div ref={headerRef} className="sticky top-0 left-0 z-1 w-fit min-w-full">
              {stickyHeader}
            </div>
          )}
        </div>
      </ScrollArea.Viewport>
      <ScrollArea.Scrollbar orientation={orientation} />
      {bothScrollbarsVisible && !isHorizontal && (
        <>
          <ScrollArea.Scrollbar orientation="horizontal" />
          <ScrollArea.Corner />
        </>
      )}
    </ScrollArea.Root>
  )
}
VirtualizedContainer.displayName = 'VirtualizedContainer'

interface VirtualListItem<T> {
  item: T
  virtualItem: VirtualItem
  virtualizer: ListVirtualizer
  key: VirtualItem['key']
}

export interface VirtualizedListProps<T> extends Omit<VirtualizedContainerProps<T>, 'children'> {
  children: (row: VirtualListItem<T>) => ReactNode
}

/** The same for items of known height, each put in its place. */
export function VirtualizedList<T>({ items, children, ...rest }: VirtualizedListProps<T>) {
  return (
    <VirtualizedContainer items={items} data-virtualized-list {...rest}>
      {(virtualizer) =>
        virtualizer.getVirtualItems().map((virtualItem) => (
          <div
            key={virtualItem.key}
            className="absolute top-0 left-0 w-full"
            style={{ height: virtualItem.size, transform: `translateY(${virtualItem.start}px)` }}
          >
            {children({ item: items[virtualItem.index] as T, virtualItem, virtualizer, key: virtualItem.key })}
          </div>
        ))
      }
    </VirtualizedContainer>
  )
}
VirtualizedList.displayName = 'VirtualizedList'
