import { type SyntheticEvent, useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { type BusEvent, nativeEventOf, useBusEvent } from '../../kit/event-bus'
import type { CloseOptions, DialogInstance, DialogState } from './dialog-state'

/** The ways out of a dialog that its owner may shut. */
export interface ClosingRules {
  withoutEscape?: boolean | undefined
  withoutClickout?: boolean | undefined
  withoutScrollout?: boolean | undefined
  /** Decides whether a click or scroll outside closes the dialog. */
  onClickOut?: ((event: BusEvent) => unknown) | undefined
}

/** Tells which events came out of the dialog's content, also out of menus and dialogs that are rendered elsewhere. */
export function useInsideEvents() {
  const [inside] = useState(() => new WeakSet<Event>())
  const mark = (event: SyntheticEvent) => void inside.add(event.nativeEvent)
  return {
    marks: { onClickCapture: mark, onScrollCapture: mark },
    isInside: (event: BusEvent) => inside.has(nativeEventOf(event)),
  }
}

/** Closes the innermost dialog on Escape, and every one that a click or scroll lies outside of. */
export function useClosing(
  { withoutEscape, withoutClickout, withoutScrollout, onClickOut }: ClosingRules,
  dialog: DialogState,
  instance: DialogInstance,
  isInside: (event: BusEvent) => boolean,
) {
  const closeOnEscape = useStableCallback((event: BusEvent) => {
    const { key, defaultPrevented } = nativeEventOf(event) as KeyboardEvent
    // A menu inside the dialog that closes on this key has said so.
    if (key !== 'Escape' || defaultPrevented || withoutEscape) return
    if ([...instance.childDialogs].some((child) => child.isOpen)) return
    dialog.close({ escape: true })
  })
  const closeFromOutside = (event: BusEvent, options: CloseOptions) => {
    if (isInside(event) || (onClickOut && !onClickOut(event))) return
    dialog.close({ ...options, event })
  }
  const closeOnClick = useStableCallback((event: BusEvent) => {
    if (!withoutClickout) closeFromOutside(event, { isClickOut: true })
  })
  const closeOnScroll = useStableCallback((event: BusEvent) => {
    if (withoutClickout || withoutScrollout) return
    // The bus hears of a scroll before the dialog's content does.
    queueMicrotask(() => closeFromOutside(event, { isScrollOut: true }))
  })
  useBusEvent('onKeyDown', closeOnEscape)
  useBusEvent('onClick', closeOnClick)
  useBusEvent('onScroll', closeOnScroll)
}
