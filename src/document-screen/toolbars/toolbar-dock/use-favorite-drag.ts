import { type RefObject, useRef, useState } from 'react'
import { removeFavoriteToolbarTool } from '@/canvas/toolbox/tool-changes'
import type { ReorderHandlers, ReorderItem } from '@/ui/kit/drag/reorder-drag'
import { useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { putFavoriteBefore } from './favorite-commands'

/** How near the middle of a tool must come to the trash */
const TRASH_REACH = 16

function isOver(item: ReorderItem<string>, trash: Element | null): boolean {
  const node = item.getNode()?.getBoundingClientRect()
  const box = trash?.getBoundingClientRect()
  if (!node || !box) return false
  const [x, y] = [node.x + node.width / 2, node.y + node.height / 2]
  const isBetween = (at: number, start: number, end: number) => at > start - TRASH_REACH && at < end + TRASH_REACH
  return isBetween(x, box.left, box.right) && isBetween(y, box.top, box.bottom)
}

/** A tool goes where it is dragged: to another place on its toolbar, or away. */
export function useFavoriteDrag(
  toolbarId: string,
  toolIds: readonly string[],
  trash: RefObject<Element | null>,
  onGrab: () => void,
) {
  const dragged = useRef('')
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const [isOverTrash, setIsOverTrash] = useState(false)
  const [order, reorder] = useReorderedList(toolIds, (next) => {
    const nextId = next[next.indexOf(dragged.current) + 1]
    putFavoriteBefore(toolbarId, dragged.current, nextId)
  })
  const end = () => {
    setDraggedId(null)
    setIsOverTrash(false)
  }
  const handlers: ReorderHandlers<string> = {
    ...reorder,
    onDrag(item) {
      onGrab()
      dragged.current = item.value
      setDraggedId(item.value)
    },
    onMove: (item) => setIsOverTrash(isOver(item, trash.current)),
    onDrop(item) {
      // It doesn't come back to where it was.
      if (isOverTrash) item.getNode()?.style.setProperty('opacity', '0')
    },
    onDropDone(item, items) {
      if (isOverTrash) {
        reorder.onCancel?.(item, items)
        removeFavoriteToolbarTool({ toolbarId, toolId: item.value }).catch(() => undefined)
      } else reorder.onDropDone?.(item, items)
      end()
    },
    onCancel(item, items) {
      reorder.onCancel?.(item, items)
      end()
    },
  }
  return { order, handlers, draggedId, isOverTrash }
}
