import type { InputEvent } from 'react'

/**
 * Browsers take numbers in the language of their menus, whichever the user wants pages in, and silently leave out what it
 * doesn't know: 52,5 became 525.
 */
const knowsComma = () => (0.5).toLocaleString().includes(',')

/** For number fields: half of the world writes and pastes decimals with a comma. */
export function readDecimalComma(event: InputEvent<HTMLInputElement>): void {
  if (!/^\d*,\d*$/.test(event.data) || knowsComma()) return
  event.preventDefault()
  document.execCommand('insertText', false, event.data.replace(',', '.'))
}
