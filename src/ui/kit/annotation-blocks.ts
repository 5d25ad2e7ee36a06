import { useEffect, useId, useState } from 'react'
import { createBlockerSet, useBlocker } from '@/core/hooks/blockers'

/**
 * What is open and closes by a press beside it holds a key here, by itself: whoever presses a page meanwhile has closed
 * it, and done nothing else.
 */
export const annotationBlocks = createBlockerSet()

/** Popovers hold a key here instead: where the tool in hand draws, the press that closes them begins the next markup. */
export const openPopovers = createBlockerSet()

export const useAnnotationBlock = (isActive: boolean): void => useBlocker(useId(), isActive, annotationBlocks)

/** Long enough for the click that follows a tap */
const CLICK_MS = 100

/** Popovers wait for the click of a press beside them. A finger that was dragged never clicks. */
function endPress(event: PointerEvent): void {
  if (event.pointerType !== 'mouse') setTimeout(() => document.dispatchEvent(new MouseEvent('click')), CLICK_MS)
}

interface Popup {
  readonly open?: boolean | undefined
  readonly defaultOpen?: boolean | undefined
  readonly onOpenChange?: ((isOpen: boolean) => void) | undefined
}

/** For the root of whatever the primitives close by a press beside it. Gives what the root is told. */
export function useClosingPress(
  { open, defaultOpen = false, onOpenChange }: Popup,
  isHidden = false,
  blocks = annotationBlocks,
) {
  const [isOwnOpen, setIsOwnOpen] = useState(defaultOpen)
  const isOpen = open ?? isOwnOpen
  useBlocker(useId(), isOpen && !isHidden, blocks)
  useEffect(() => {
    if (!isOpen) return
    document.addEventListener('pointerup', endPress)
    return () => document.removeEventListener('pointerup', endPress)
  }, [isOpen])
  return (next: boolean) => {
    setIsOwnOpen(next)
    onOpenChange?.(next)
  }
}
