import { type RefObject, useRef } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { useAnnotationBlock } from './annotation-blocks'

/** Belongs to what is open, though it stands elsewhere in the document. */
const BELONGS = [
  '[data-dialog]',
  '[data-overlay]',
  '[role="dialog"]',
  '[role="alertdialog"]',
  '[role="listbox"]',
  '[role="menu"]',
  '[aria-live]',
  '[data-sidebar-panel-toggle]',
  '[data-slot-resize-handle]',
  '[data-hover-card]',
  '[data-footer]',
  // They have moved aside, and would move back under the finger.
  '[data-utility-bar]',
  '[data-floating-slot]',
  '[data-selection-menu]',
  '[data-panel-container]',
].join()

/** What floats over the pages may move when a panel closes. */
const MOVES = '[data-floating-grid]'

/** Closes what is open by a press beside it, before anything else hears of that press; if need be, once that is let go. */
export function usePressBeside(element: RefObject<Element | null>, close: (() => void) | undefined): void {
  useAnnotationBlock(close !== undefined)
  const isWaiting = useRef(false)
  const press = ({ target }: Event) => {
    isWaiting.current = false
    if (!close || !element.current || !(target instanceof Element)) return
    if (element.current.contains(target) || target.closest(BELONGS)) return
    if (target.closest(MOVES)) isWaiting.current = true
    else close()
  }
  const release = () => {
    if (isWaiting.current) close?.()
    isWaiting.current = false
  }
  const options = { capture: true }
  useDocumentEvent('pointerdown', press, options)
  useDocumentEvent('pointerup', release, options)
  useDocumentEvent('pointercancel', release, options)
}
