import { type RefObject, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { mouseClientPoint } from '@/core/geometry/event-points'
import type { Point } from '@/core/geometry/points'
import { useAppRoot } from '@/ui/kit/app-root'
import { type TileDragHandlers, ToolDisc } from '../tool-picker/tool-tile'

/** How far beside the toolbar a tile still falls onto it */
const REACH = 24

/** Before which of its tools the point lies; null beside the toolbar */
function findPlace(bar: Element | null, { x, y }: Point, isHorizontal: boolean): number | null {
  const box = bar?.getBoundingClientRect()
  if (!bar || !box) return null
  if (x < box.left - REACH || x > box.right + REACH || y < box.top - REACH || y > box.bottom + REACH) return null
  const tools = [...bar.querySelectorAll('[data-favorite-tool]')].map((tool) => tool.getBoundingClientRect())
  return tools.filter((tool) => (isHorizontal ? tool.x + tool.width / 2 < x : tool.y + tool.height / 2 < y)).length
}

/** Until the pointer has moved */
const OUTSIDE = 'translate(-100%, -100%)'

interface TileDrag {
  readonly tool: ToolDefinition
  readonly place: number | null
}

/** Tiles of the picker can be dragged onto the toolbar, which makes room where they would fall. */
export function useTileDrag(
  bar: RefObject<Element | null>,
  isHorizontal: boolean,
  isPickerOpen: boolean,
  onAdd: (tool: ToolDefinition, place: number) => void,
) {
  const root = useAppRoot()
  const copy = useRef<HTMLDivElement>(null)
  const frame = useRef(0)
  const [drag, setDrag] = useState<TileDrag | null>(null)

  useEffect(() => {
    // The tile is gone with the picker, and nothing tells of its end.
    if (!isPickerOpen) setDrag(null)
  }, [isPickerOpen])

  const dragOf = (tool: ToolDefinition): TileDragHandlers => ({
    onStart: () => setDrag({ tool, place: null }),
    onMove(_moved, _step, event) {
      const at = mouseClientPoint(event)
      cancelAnimationFrame(frame.current)
      frame.current = requestAnimationFrame(() => {
        copy.current?.style.setProperty('transform', `translate(${at.x}px, ${at.y}px) translate(-50%, -50%)`)
        const place = findPlace(bar.current, at, isHorizontal)
        setDrag((now) => (now && now.place !== place ? { tool, place } : now))
      })
    },
    onStop(event) {
      cancelAnimationFrame(frame.current)
      const place =
        drag && event.type === 'pointerup' ? findPlace(bar.current, mouseClientPoint(event), isHorizontal) : null
      setDrag(null)
      if (place !== null) onAdd(tool, place)
    },
  })

  const picture =
    drag &&
    createPortal(
      <div
        ref={copy}
        className="dark pointer-events-none fixed top-0 left-0 z-[100000] text-fore-100"
        style={{ transform: OUTSIDE }}
      >
        <ToolDisc tool={drag.tool} className="shadow-lg" />
      </div>,
      root ?? document.body,
    )
  return { dragOf, place: drag?.place, picture }
}
