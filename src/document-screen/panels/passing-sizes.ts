import { useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'
import type { PanelSize } from './panel-layout'

// Sizes that come and go with what is on the screen. They change at every frame while a hand drags, so they stay out of
// the store, in which thousands of markups would hear of them.

interface PassingSizes {
  /** What a panel's edge is being dragged to; only where it is let go is kept. */
  readonly dragged: { readonly panelId: string; readonly size: PanelSize } | undefined
  /** What titles and buttons take: no panel gets narrower than its header. */
  readonly headerWidths: Readonly<Record<string, number>>
}

let sizes: PassingSizes = { dragged: undefined, headerWidths: {} }
const listeners = new Listeners()

function change(changes: Partial<PassingSizes>): void {
  sizes = { ...sizes, ...changes }
  listeners.trigger()
}

export const getPassingSizes = (): PassingSizes => sizes
export const usePassingSizes = (): PassingSizes => useSyncExternalStore(listeners.add, getPassingSizes)

export const setDraggedSize = (dragged: PassingSizes['dragged']): void => change({ dragged })

const getDynamicMin = (panelId: string): number | undefined => sizes.headerWidths[panelId]
export function setDynamicMin(panelId: string, width: number): void {
  if (getDynamicMin(panelId) !== width) change({ headerWidths: { ...sizes.headerWidths, [panelId]: width } })
}
