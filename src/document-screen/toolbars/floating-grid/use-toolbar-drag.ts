import { type RefObject, useEffect, useRef, useState } from 'react'
import { mouseClientPoint } from '@/core/geometry/event-points'
import type { Point } from '@/core/geometry/points'
import { type Box, nearestPlacement, placeOf, type ToolbarPlacement } from './placement'

export interface ToolbarDrag {
  /** Where the toolbar would stand when it is let go now */
  readonly target: ToolbarPlacement
  readonly length: number
}

interface ToolbarDragOptions {
  readonly room: RefObject<HTMLElement | null>
  /** Holds the toolbar and moves with it. */
  readonly holder: RefObject<HTMLElement | null>
  readonly placement: ToolbarPlacement
  readonly onPlace: (placement: ToolbarPlacement) => void
}

const SNAP = ['left', 'top', 'width', 'height'].map((name) => `${name} 300ms ease-in-out`).join(', ')

function put(element: HTMLElement, box: Box, moved: Point = { x: 0, y: 0 }, transition = 'none'): void {
  for (const name of ['left', 'top', 'width', 'height'] as const) element.style[name] = `${box[name]}px`
  element.style.transform = `translate(${moved.x}px, ${moved.y}px)`
  element.style.transition = transition
}

/** The toolbar follows the pointer and jumps into the places that it comes near to. */
export function useToolbarDrag({ room, holder, placement, onPlace }: ToolbarDragOptions) {
  const [drag, setDrag] = useState<ToolbarDrag | null>(null)
  const start = useRef<{ readonly box: Box; readonly length: number }>(undefined)
  const target = useRef(placement)
  const frame = useRef(0)
  useEffect(() => () => cancelAnimationFrame(frame.current), [])

  const boxIn = (element: Element, around: DOMRect): Box => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return { left: left - around.left, top: top - around.top, width, height }
  }

  return {
    drag,
    start() {
      const bar = holder.current?.firstElementChild
      if (!room.current || !holder.current || !bar) return
      const box = boxIn(bar, room.current.getBoundingClientRect())
      start.current = { box, length: Math.max(box.width, box.height) }
      target.current = placement
      put(holder.current, box)
      setDrag({ target: placement, length: start.current.length })
    },
    move(moved: Point, _step: Point, event: PointerEvent) {
      cancelAnimationFrame(frame.current)
      frame.current = requestAnimationFrame(() => {
        if (!room.current || !holder.current || !start.current) return
        const around = room.current.getBoundingClientRect()
        const { box, length } = start.current
        const { x, y } = mouseClientPoint(event)
        const next = nearestPlacement({ x: x - around.left, y: y - around.top }, around, length) ?? placement
        const isNew = next !== target.current
        target.current = next
        if (isNew) setDrag({ target: next, length })
        if (next === placement) return put(holder.current, box, moved)
        if (!isNew) return
        // From where it is seen now
        put(holder.current, boxIn(holder.current, around))
        holder.current.getBoundingClientRect()
        put(holder.current, placeOf(next, around, length), undefined, SNAP)
      })
    },
    stop() {
      cancelAnimationFrame(frame.current)
      if (!start.current) return
      start.current = undefined
      holder.current?.removeAttribute('style')
      setDrag(null)
      if (target.current !== placement) onPlace(target.current)
    },
  }
}
