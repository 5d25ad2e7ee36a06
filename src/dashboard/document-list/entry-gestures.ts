import type { MouseEvent } from 'react'
import { useEntryActions } from './document-actions'

interface Entry {
  readonly documentId: string
  readonly isTouch: boolean
  readonly isSelecting: boolean
}

/** By mouse, a click selects and a double one opens; under a finger, a tap opens and a long press selects. */
export function useEntryGestures({ documentId, isTouch, isSelecting }: Entry) {
  const { open, select, batch } = useEntryActions()
  if (isTouch) {
    return {
      onClick: () => (isSelecting ? batch(documentId, false) : open(documentId)),
      onContextMenu(event: MouseEvent) {
        event.preventDefault()
        if (!isSelecting) select(documentId)
      },
    }
  }
  return {
    onClick({ shiftKey, metaKey, ctrlKey }: MouseEvent) {
      if (shiftKey || metaKey || ctrlKey) batch(documentId, shiftKey)
      else select(documentId)
    },
    onDoubleClick: () => open(documentId),
  }
}

/** What is pressed inside an entry does nothing to the entry. */
export const stopPress = {
  onClick: (event: MouseEvent) => event.stopPropagation(),
  onDoubleClick: (event: MouseEvent) => event.stopPropagation(),
}
