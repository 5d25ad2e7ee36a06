import { eventClientPoint } from '@/core/geometry/event-points'
import type { PagePoint } from '@/core/geometry/points'
import type { PageKey } from '@/core/values/document-keys'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { setSelectionMenuContextMenuPoint } from '@/documents/store/viewer-state'

/** What the canvas' own menu offers depends on what was under the pointer. */
export interface ContextMenuRequest {
  /** In the window */
  readonly left: number
  readonly top: number
  readonly kind: 'text' | 'page' | 'thumbnail' | 'annotations'
  readonly pageKey: PageKey
  readonly pagePoint: PagePoint
  /** The markups that it is about */
  readonly annotationIds: readonly string[] | null
  /** The user may only read the document. */
  readonly cannotWrite: boolean
  /** The open file, for what is done to its pages */
  readonly pdfDocument: DocumentHandle | null
}

export const isOnDocumentText = ({ target }: Pick<Event, 'target'>): boolean =>
  target instanceof Element && target.closest('[data-document-text]') !== null

/** The menu key, or Shift and F10: no button asks, no finger or pen, and no click with Control as on Apple systems. */
export const isAskedByKey = ({ button, ctrlKey, pointerType }: MouseEvent & { readonly pointerType?: string }) =>
  button !== 2 && !ctrlKey && pointerType !== 'touch' && pointerType !== 'pen'

/** Stands for a press in the middle of what can be seen of an element. */
export function eventInMiddleOf(element: Element): MouseEvent {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  const middle = (from: number, to: number, size: number) =>
    (Math.min(Math.max(from, 0), size) + Math.min(Math.max(to, 0), size)) / 2
  return new MouseEvent('contextmenu', {
    clientX: middle(left, right, innerWidth),
    clientY: middle(top, bottom, innerHeight),
  })
}

/** The menu of the selection belongs to the screen, which waits for a place to show it. */
export function askForSelectionMenu(event: MouseEvent | TouchEvent): void {
  const { x: left, y: top } = eventClientPoint(event)
  setSelectionMenuContextMenuPoint({ left, top })
}
