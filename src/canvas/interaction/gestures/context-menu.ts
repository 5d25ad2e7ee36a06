import { eventClientPoint } from '@/core/geometry/event-points'
import type { PagePoint } from '@/core/geometry/points'
import type { PageKey } from '@/core/values/document-keys'
import { setSelectionMenuContextMenuPoint } from '@/documents/store/viewer-state'

/** What the canvas' own menu offers depends on what was under the pointer. */
export interface ContextMenuRequest {
  /** In the window */
  readonly left: number
  readonly top: number
  readonly kind: 'text' | 'page'
  readonly pageKey: PageKey
  readonly pagePoint: PagePoint
}

export const isOnDocumentText = ({ target }: Pick<Event, 'target'>): boolean =>
  target instanceof Element && target.closest('[data-document-text]') !== null

/** The menu of the selection belongs to the screen, which waits for a place to show it. */
export function askForSelectionMenu(event: MouseEvent | TouchEvent): void {
  const { x: left, y: top } = eventClientPoint(event)
  setSelectionMenuContextMenuPoint({ left, top })
}
