import { defaultRangeExtractor } from '@tanstack/react-virtual'
import { type ComponentProps, type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import type { Point } from '@/core/geometry/points'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import type { PageCard } from '../page-ranges'
import { type DragOptions, type FlownCard, usePageDrag } from './page-drag'

const SLIDE = { duration: 150, easing: 'ease-out' } as const

interface SlidingProps {
  readonly left: number
  readonly top: number
  /** Only while the user drags: a window that changes its size moves nothing about. */
  readonly isSliding: boolean
  readonly children: ReactNode
}

/** Goes to a new place in a glide. The cell around it is there at once, for the drag asks where the places are. */
function Sliding({ left, top, isSliding, children }: SlidingProps) {
  const element = useRef<HTMLDivElement>(null)
  const last = useRef({ left, top })
  useLayoutEffect(() => {
    const from = last.current
    last.current = { left, top }
    if (!isSliding || (from.left === left && from.top === top)) return
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    element.current?.animate(
      { transform: [`translate(${from.left - left}px, ${from.top - top}px)`, 'none'] },
      { ...SLIDE },
    )
  }, [left, top, isSliding])
  return (
    <div ref={element} className="size-full">
      {children}
    </div>
  )
}

/** Pixels by which each card of the stack looks out from under the one before; from the third on, they lie together. */
const STACK_STEP = 6
const SHOWN_STEPS = 3

interface FlyingProps {
  readonly from: Point
  readonly step: number
  readonly children: ReactNode
}

function Flying({ from, step, children }: FlyingProps) {
  const element = useRef<HTMLDivElement>(null)
  const offset = Math.min(step, SHOWN_STEPS) * STACK_STEP
  useLayoutEffect(() => {
    const start = `translate(${from.x - offset}px, ${from.y - offset}px)`
    element.current?.animate({ transform: [start, 'none'] }, { duration: 150, easing: 'linear' })
  }, [from, offset])
  return (
    <div ref={element} className="absolute size-full" style={{ left: offset, top: offset, zIndex: -step }}>
      {children}
    </div>
  )
}

const Slot = (props: ComponentProps<'div'>) => (
  <div className="rounded-lg border border-primary-500/50 border-dashed bg-ink-55/60" {...props} />
)

export interface CardGridHandle {
  readonly reveal: (index: number) => void
}

interface CardGridProps extends DragOptions {
  readonly columns: number
  readonly cellWidth: number
  readonly cellHeight: number
  readonly gap?: number
  readonly padding?: number
  readonly scrollerProps?: ComponentProps<typeof VirtualizedContainer>['scrollerProps']
  readonly _ref?: Ref<CardGridHandle>
  /** Draws a card; its grip is the caller's. */
  readonly children: (card: PageCard, index: number) => ReactNode
}

/** Cards that can be dragged elsewhere. Only those near the view are drawn. */
export function CardGrid(props: CardGridProps) {
  const { columns, cellWidth, cellHeight, gap = 0, padding = 0, scrollerProps, _ref, children } = props
  const { cards, drag, handlers } = usePageDrag(props)
  const list = useRef<VirtualListHandle<number>>(null)
  useImperativeHandle(_ref, () => ({
    reveal: (index) => list.current?.virtualizer.scrollToIndex(Math.floor(index / columns), { align: 'auto' }),
  }))
  const rows = Array.from({ length: Math.ceil(cards.length / columns) }, (_, row) => row)
  const heldRow = drag ? Math.floor(cards.findIndex(({ id }) => id === drag.heldId) / columns) : -1
  const drawFlown = ({ card, from }: FlownCard, index: number) => (
    <Flying key={card.id} from={from} step={index + 1}>
      {children(card, -1)}
    </Flying>
  )
  return (
    <DragReorder
      {...handlers}
      scroller={list}
      data-dragging-items={drag ? '' : undefined}
      className="group/grid size-full min-h-0"
    >
      <VirtualizedContainer
        items={rows}
        layoutKey={`${cellHeight} ${gap}`}
        _ref={list}
        estimateSize={() => cellHeight}
        gap={gap}
        paddingStart={padding}
        paddingEnd={padding}
        scrollPaddingStart={padding}
        scrollPaddingEnd={padding}
        overscan={2}
        rangeExtractor={(range) => {
          const drawn = defaultRangeExtractor(range)
          // The dragged card stays the same element, wherever the list has scrolled.
          return heldRow < 0 || drawn.includes(heldRow) ? drawn : [...drawn, heldRow].sort((a, b) => a - b)
        }}
        scrollerProps={scrollerProps}
      >
        {(virtualizer) =>
          virtualizer.getVirtualItems().flatMap(({ index: row, start: top }) =>
            cards.slice(row * columns, (row + 1) * columns).map((card, column) => {
              const left = padding + column * (cellWidth + gap)
              const isHeld = card.id === drag?.heldId
              return (
                // All are neighbours: a card that is dragged into another row stays the same element.
                <div key={card.id} className="absolute" style={{ left, top, width: cellWidth, height: cellHeight }}>
                  <DragReorder.Item
                    value={card.id}
                    component="div"
                    className="size-full"
                    getBoxNode={(node) => node?.parentElement ?? null}
                    placeholderComponent={Slot}
                  >
                    <Sliding left={left} top={top} isSliding={drag !== null && !isHeld}>
                      {children(card, row * columns + column)}
                    </Sliding>
                    {isHeld && drag.flown.map(drawFlown)}
                  </DragReorder.Item>
                </div>
              )
            }),
          )
        }
      </VirtualizedContainer>
    </DragReorder>
  )
}
