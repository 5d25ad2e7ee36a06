import { type MouseEvent, type PointerEvent, useEffect, useRef } from 'react'
import { useEntryActions } from './document-actions'

interface Entry {
  readonly documentId: string
  readonly isSelecting: boolean
}

/** By mouse, a click selects and a double one opens. */
export function useMouseGestures(documentId: string) {
  const { open, select, batch } = useEntryActions()
  return {
    onClick({ shiftKey, metaKey, ctrlKey }: MouseEvent) {
      if (shiftKey || metaKey || ctrlKey) batch(documentId, shiftKey)
      else select(documentId)
    },
    onDoubleClick: () => open(documentId),
  }
}

const LONG_PRESS_MS = 500
/** Pixels that a resting finger may move */
const JITTER = 10

/** Under a finger, a tap opens and a long press selects; then taps add more. */
export function useTouchGestures({ documentId, isSelecting }: Entry) {
  const { open, batch } = useEntryActions()
  const press = useRef<{ timer?: ReturnType<typeof setTimeout>; x: number; y: number; isLong: boolean }>(null)
  const cancel = () => clearTimeout(press.current?.timer)
  useEffect(() => () => clearTimeout(press.current?.timer), [])
  const choose = () => {
    cancel()
    // Some browsers tell of the same press by a context menu.
    if (press.current?.isLong) return
    press.current = { x: 0, y: 0, ...press.current, isLong: true }
    batch(documentId, false)
  }
  return {
    onPointerDown({ clientX: x, clientY: y, pointerType, isPrimary }: PointerEvent) {
      cancel()
      press.current = { x, y, isLong: false }
      if (pointerType !== 'mouse' && isPrimary) press.current.timer = setTimeout(choose, LONG_PRESS_MS)
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { x = 0, y = 0 } = press.current ?? {}
      if (Math.hypot(clientX - x, clientY - y) > JITTER) cancel()
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      choose()
    },
    onClick() {
      // The finger that has selected it is let go.
      if (press.current?.isLong) press.current.isLong = false
      else if (isSelecting) batch(documentId, false)
      else open(documentId)
    },
  }
}

/** What is pressed inside an entry does nothing to the entry. */
export const stopPress = {
  onClick: (event: MouseEvent) => event.stopPropagation(),
  onDoubleClick: (event: MouseEvent) => event.stopPropagation(),
}
