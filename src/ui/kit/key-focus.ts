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
