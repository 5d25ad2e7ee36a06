import type { SyntheticEvent } from 'react'

/**
 * Props for lists whose options take the focus under the pointer too. The browser then draws the line that belongs to the
 * keyboard alone; the mark that this leaves tells the style sheet who moves the focus.
 */
export const KEY_FOCUS = {
  onKeyDownCapture: ({ currentTarget }: SyntheticEvent<HTMLElement>) =>
    currentTarget.setAttribute('data-key-focus', ''),
  onPointerMoveCapture: ({ currentTarget }: SyntheticEvent<HTMLElement>) =>
    currentTarget.removeAttribute('data-key-focus'),
}

/** For what a menu over the pages does when it closes: its button gets the focus back only from the keys. */
export function keepFocusForKeys(event: Event): void {
  if (event.target instanceof Element && !event.target.hasAttribute('data-key-focus')) event.preventDefault()
}

/** For a window beside the pages: whoever opens it by the pointer goes on with the page, and the keys belong there. */
export function takeFocusForKeys(event: Event): void {
  if (!document.activeElement?.matches(':focus-visible')) event.preventDefault()
}
