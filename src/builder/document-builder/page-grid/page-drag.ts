import { useMemo, useState } from 'react'
import { type Point, subtractPoints } from '@/core/geometry/points'
import { useLatestRef } from '@/core/hooks/values'
import { shallowEqualArrays } from '@/core/values/lists'
import type { ReorderHandlers } from '@/ui/kit/drag/reorder-drag'
import { moveValue } from '@/ui/kit/drag/use-reordered-list'
import type { PageCard } from '../page-ranges'

/** A selected card that has gone to the dragged one */
export interface FlownCard {
  readonly card: PageCard
  /** Where it lay, seen from the dragged card */
  readonly from: Point
}

interface PageDrag {
  readonly heldId: string
  /** All pages that are on their way */
  readonly moving: ReadonlySet<string>
  readonly flown: readonly FlownCard[]
  readonly start: readonly string[]
  /** The cards as they would lie after a drop here */
  readonly order: readonly string[]
}

/** Puts pages in front of another one, or at the end. */
type MovePages = (pageIds: readonly string[], before: string | null) => unknown

export interface DragOptions {
  readonly cards: readonly PageCard[]
  /** The pages of a dragged card with those that go along */
  readonly withSelected?: (pageIds: readonly string[]) => readonly string[]
  readonly onMove: MovePages
}

const placeOf = (node: HTMLElement | null): Point => {
  const { x = 0, y = 0 } = node?.getBoundingClientRect() ?? {}
  return { x, y }
}

/** The first page behind the dragged card that stays where it is */
function findNext({ order, heldId, moving }: PageDrag, byId: ReadonlyMap<string, PageCard>): string | null {
  for (const id of order.slice(order.indexOf(heldId) + 1)) {
    const staying = byId.get(id)?.pageIds.find((pageId) => !moving.has(pageId))
    if (staying) return staying
  }
  return null
}

/** The cards as the user drags them. Pages never end up inside a folded range, for cards move past each other only. */
export function usePageDrag({ cards, withSelected = (pageIds) => pageIds, onMove }: DragOptions) {
  const [drag, setDrag] = useState<PageDrag | null>(null)
  const byId = useMemo(() => new Map(cards.map((card) => [card.id, card])), [cards])
  const latest = useLatestRef({ cards, withSelected, onMove, drag, byId })
  const [handlers] = useState(
    (): ReorderHandlers<string> => ({
      onDrag(item, items) {
        const { cards: all, withSelected: join, byId: known } = latest.current
        const moving = new Set(join(known.get(item.value)?.pageIds ?? []))
        const goesAlong = (card: PageCard) => card.id !== item.value && card.pageIds.every((id) => moving.has(id))
        const place = placeOf(item.getNode())
        const flown = [...items].flatMap((other) => {
          const card = known.get(other.value as string)
          return card && goesAlong(card) ? [{ card, from: subtractPoints(placeOf(other.getNode()), place) }] : []
        })
        const order = all.filter((card) => !goesAlong(card)).map(({ id }) => id)
        setDrag({ heldId: item.value, moving, flown, start: order, order })
      },
      onReorder: (change) => setDrag((current) => current && { ...current, order: moveValue(current.order, change) }),
      onCancel: () => setDrag(null),
      async onDropDone() {
        const { drag: dropped, byId: known, onMove: move } = latest.current
        try {
          if (dropped && !shallowEqualArrays(dropped.order, dropped.start)) {
            await move([...dropped.moving], findNext(dropped, known))
          }
        } finally {
          setDrag(null)
        }
      },
    }),
  )
  const shown = useMemo(() => (drag ? drag.order.flatMap((id) => byId.get(id) ?? []) : cards), [drag, byId, cards])
  return { cards: shown, drag, handlers }
}
