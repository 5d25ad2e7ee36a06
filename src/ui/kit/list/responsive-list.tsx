import { type ComponentProps, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { cx } from '../../style/class-names'

export interface ResponsiveListProps<T> extends Omit<ComponentProps<'div'>, 'children'> {
  items: readonly T[]
  renderItem: (item: T, index: number) => ReactNode
  /** Stands for the items that don't fit */
  renderRemainder?: (hidden: readonly T[]) => ReactNode
  renderEmpty?: () => ReactNode
  direction?: 'horizontal' | 'vertical'
  /** The end at which items are hidden */
  collapseAt?: 'start' | 'end'
  /** Pixels kept for the remainder */
  intersectPadding?: number
}

export interface Fit {
  /** First hidden item when collapsing at the end, first shown item when collapsing at the start */
  index: number
  /** Where that item stands, in pixels from the start */
  offset: number
}

interface Extent {
  size: number
  offset: number
}

export function fitItems(items: readonly Extent[], room: number, padding: number, collapseAt: 'start' | 'end'): Fit {
  let total = padding
  let index = collapseAt === 'end' ? items.length : 0
  const order = [...items.keys()]
  for (const i of collapseAt === 'end' ? order : order.reverse()) {
    total += items[i]?.size ?? 0
    if (total > room) {
      index = collapseAt === 'end' ? i : i + 1
      break
    }
  }
  return { index, offset: items[index]?.offset ?? 0 }
}

const ALL: Record<'start' | 'end', Fit> = {
  end: { index: Number.POSITIVE_INFINITY, offset: 0 },
  start: { index: 0, offset: 0 },
}

/** Shows as many items of a row or column as fit. All are drawn, for only what is drawn can be measured. */
export function ResponsiveList<T>({
  items,
  renderItem,
  renderRemainder,
  renderEmpty,
  direction = 'horizontal',
  collapseAt = 'end',
  intersectPadding = 0,
  className,
  ref,
  ...rest
}: ResponsiveListProps<T>) {
  const isHorizontal = direction === 'horizontal'
  const container = useRef<HTMLDivElement>(null)
  const wrappers = useRef<(HTMLElement | null)[]>([])
  const [fit, setFit] = useState(ALL[collapseAt])

  const measure = useCallback(() => {
    if (!container.current) return
    const room = isHorizontal ? container.current.offsetWidth : container.current.offsetHeight
    const extents = items.map((_, index): Extent => {
      const wrapper = wrappers.current[index]
      if (!wrapper) return { size: 0, offset: 0 }
      return isHorizontal
        ? { size: wrapper.offsetWidth, offset: wrapper.offsetLeft }
        : { size: wrapper.offsetHeight, offset: wrapper.offsetTop }
    })
    const next = fitItems(extents, room, intersectPadding, collapseAt)
    setFit((last) => (last.index === next.index && last.offset === next.offset ? last : next))
  }, [items, isHorizontal, intersectPadding, collapseAt])

  useLayoutEffect(measure, [measure])
  const containerRef = useMergedRefs(
    container,
    useResizeObserverRef<HTMLDivElement>(useDebouncedCallback(measure, 200)),
    ref,
  )

  const isHidden = (index: number) => (collapseAt === 'end' ? index >= fit.index : index < fit.index)
  const hidden = items.filter((_, index) => isHidden(index))
  const remainder = hidden.length > 0 ? renderRemainder?.(hidden) : null
  const hasRemainder = remainder !== null && remainder !== undefined
  // Shown items move up to the start, behind the room that is kept for the remainder.
  const shift = collapseAt === 'start' ? (hasRemainder ? intersectPadding : 0) - fit.offset : 0
  const at = isHorizontal ? 'left' : 'top'
  const remainderElement = hasRemainder && (
    <div className="absolute" style={{ [at]: collapseAt === 'end' ? fit.offset : 0 }}>
      {remainder}
    </div>
  )
  return (
    <div
      ref={containerRef}
      className={cx(
        'relative flex overflow-hidden',
        !isHorizontal && 'flex-col',
        className ?? (isHorizontal ? 'min-w-0' : 'min-h-0'),
      )}
      {...rest}
    >
      {items.length === 0 && renderEmpty?.()}
      {collapseAt === 'start' && remainderElement}
      {items.map((item, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a place in the row is measured, whichever item stands in it.
          key={index}
          ref={(element) => {
            wrappers.current[index] = element
          }}
          className="shrink-0"
          style={{
            visibility: isHidden(index) ? 'hidden' : undefined,
            transform: shift ? `translate${isHorizontal ? 'X' : 'Y'}(${shift}px)` : undefined,
          }}
        >
          {renderItem(item, index)}
        </div>
      ))}
      {collapseAt === 'end' && remainderElement}
    </div>
  )
}
ResponsiveList.displayName = 'ResponsiveListForwardRef'
