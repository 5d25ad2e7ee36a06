import { type MouseEvent, useRef } from 'react'
import { useLongPress } from '@/core/hooks/long-press'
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

/** Under a finger, a tap opens and a long press selects; then taps add more. */
export function useTouchGestures({ documentId, isSelecting }: Entry) {
  const { open, batch } = useEntryActions()
  return {
    ...useLongPress(() => batch(documentId, false)),
    onClick: () => (isSelecting ? batch(documentId, false) : open(documentId)),
  }
}

/** A folder opens at the first click. The second half of a double one would press what stands in its place by then. */
export function useSteadyClicks() {
  const pressed = useRef<Element>(null)
  function guard(event: MouseEvent): void {
    const entry = (event.target as Element).closest('[role=option]')
    if (event.detail > 1 && entry !== pressed.current) event.stopPropagation()
    else pressed.current = entry
  }
  return { onClickCapture: guard, onDoubleClickCapture: guard }
}

/** What is pressed inside an entry does nothing to the entry. */
export const stopPress = {
  onClick: (event: MouseEvent) => event.stopPropagation(),
  onDoubleClick: (event: MouseEvent) => event.stopPropagation(),
}
