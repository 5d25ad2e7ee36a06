import { useEffect, useRef, useState } from 'react'
import { autoscrollSpeed } from '@/core/geometry/autoscroll'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useWindowEvent } from '@/core/hooks/effects'
import type { SiblingPosition } from '@/core/values/sibling-order'
import type { ListVirtualizer } from '@/ui/kit/list/virtualized-list'
import type { LayerRow } from '../layer-model/layer-rows'
import { ROW_HEIGHT } from './layer-row'

export interface DropPlace {
  readonly layerId: string
  readonly position: SiblingPosition
}

/** A row's upper and lower quarter put a layer beside it, what is between puts it inside. */
const EDGE = 0.25

/** Where a dragged layer goes that is held over a row, given how far down it; nothing where it can't go. */
export function dropPlace(
  rows: readonly LayerRow[],
  over: number,
  share: number,
  draggedId: string,
): DropPlace | undefined {
  const beside = (row: LayerRow | undefined, position: 'before' | 'after'): DropPlace | undefined =>
    row && row.layer.id !== draggedId ? { layerId: row.layer.id, position } : undefined
  const row = rows[over]
  if (!row) return undefined
  // The layers that every document has stay on top.
  if (row.layer.isStatic) {
    return beside(
      rows.find(({ layer }) => !layer.isStatic),
      'before',
    )
  }
  if (share > 1) {
    return beside(
      rows.findLast(({ depth }) => depth === 0),
      'after',
    )
  }
  // No layer goes below itself.
  let depth = row.depth + 1
  for (let above = over; above >= 0; above--) {
    const ancestor = rows[above]
    if (!ancestor || ancestor.depth >= depth) continue
    if (ancestor.layer.id === draggedId) return undefined
    depth = ancestor.depth
  }
  const layerId = row.layer.id
  if (share < EDGE) return { layerId, position: 'before' }
  if (share <= 1 - EDGE) return { layerId, position: 'lastChild' }
  return { layerId, position: row.hasChildren && row.isExpanded ? 'firstChild' : 'after' }
}

/** Pixels from the edge of the list in which it scrolls by itself, and pixels a second */
const SCROLL_EDGE = 36
const SCROLL_SPEED = 600

interface LayerDragOptions {
  readonly rows: readonly LayerRow[]
  readonly getVirtualizer: () => ListVirtualizer | undefined
  readonly onDrop: (layerId: string, place: DropPlace) => void
}

/** Puts the layers of a list in another order by dragging them. */
export function useLayerDrag({ rows, getVirtualizer, onDrop }: LayerDragOptions) {
  const [drop, setDrop] = useState<DropPlace>()
  const pressed = useRef<string>(undefined)
  const dragged = useRef<{ readonly id: string; y: number; place?: DropPlace | undefined; frame: number }>(undefined)

  const follow = useStableCallback(() => {
    const { current: drag } = dragged
    const virtualizer = getVirtualizer()
    const scroller = virtualizer?.scrollElement
    if (!drag || !virtualizer || !scroller) return
    const offset = drag.y - scroller.getBoundingClientRect().top + scroller.scrollTop
    const over = virtualizer.getVirtualItemForOffset(offset)
    // The first one has a line above it.
    const place = over && dropPlace(rows, over.index, 1 - (over.end - offset) / ROW_HEIGHT, drag.id)
    if (place?.layerId === drag.place?.layerId && place?.position === drag.place?.position) return
    drag.place = place
    setDrop(place)
  })
  const scroll = useStableCallback((last: number, now: number) => {
    const { current: drag } = dragged
    const scroller = getVirtualizer()?.scrollElement
    if (!drag || !scroller) return
    const { top, bottom } = scroller.getBoundingClientRect()
    const elapsed = Math.min(now - last, 50) / 1000
    const back = autoscrollSpeed(drag.y, top, bottom, elapsed, SCROLL_EDGE, SCROLL_SPEED)
    if (back !== 0) {
      scroller.scrollTop -= back
      follow()
    }
    drag.frame = requestAnimationFrame((next) => scroll(now, next))
  })
  const end = useStableCallback(() => {
    const { current: drag } = dragged
    dragged.current = undefined
    if (!drag) return
    cancelAnimationFrame(drag.frame)
    setDrop(undefined)
    return drag
  })
  useEffect(() => () => void end(), [end])
  // Before a window around the list hears of it, and closes.
  useWindowEvent(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !end()) return
      event.preventDefault()
      event.stopPropagation()
    },
    { capture: true },
  )

  return {
    drop,
    /** For the `DragAndDrop` around the list */
    grip: {
      /** Says which layer the pointer is on. */
      press(layerId: string | undefined) {
        pressed.current = layerId
      },
      onStart() {
        if (pressed.current === undefined) return
        const frame = requestAnimationFrame((now) => scroll(now, now))
        dragged.current = { id: pressed.current, y: Number.NaN, frame }
      },
      onMove(_moved: unknown, _step: unknown, { clientY }: PointerEvent) {
        if (!dragged.current) return
        dragged.current.y = clientY
        follow()
      },
      onStop({ type }: PointerEvent) {
        const drag = end()
        if (drag?.place && type !== 'pointercancel') onDrop(drag.id, drag.place)
      },
    },
  }
}
