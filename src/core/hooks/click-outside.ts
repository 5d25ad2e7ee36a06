import type { RefObject } from 'react'
import { useDocumentEvent } from './effects'

/** Belongs to what is open, though it stands elsewhere in the document. */
const BELONGS = [
  '[data-dialog]',
  '[data-overlay]',
  '[role="dialog"]',
  '[role="alertdialog"]',
  '[role="listbox"]',
  '[role="menu"]',
  '[data-sidebar-panel-toggle]',
  '[data-slot-resize-handle]',
  '[data-hover-card]',
  '[data-footer]',
  '[data-panel-container]',
].join()

/** Tells of a press beside the element, before anything else hears of it. */
export function useClickOutside(element: RefObject<Element | null>, onClickOutside: (() => void) | undefined): void {
  useDocumentEvent(
    'pointerdown',
    ({ target }) => {
      if (!onClickOutside || !element.current || !(target instanceof Element)) return
      if (!element.current.contains(target) && !target.closest(BELONGS)) onClickOutside()
    },
    { capture: true },
  )
}
