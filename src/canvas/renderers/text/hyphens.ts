import type { ClipboardEvent } from 'react'

// Browsers break a line behind a hyphen, and no style keeps them from it. The page breaks lines at white space alone. So
// the text area, whose letters nobody sees, holds hyphens of the same width that keep their neighbours together.

const KEEPS_TOGETHER = '\u2011'

export const toAreaText = (text: string): string => text.replaceAll('-', KEEPS_TOGETHER)
export const fromAreaText = (text: string): string => text.replaceAll(KEEPS_TOGETHER, '-')

/** For what is typed or pasted. Only a command leaves the field's own undo alone. */
export function insertWithHyphens(event: InputEvent): void {
  // An input method would be interrupted: its hyphens are replaced when it has done.
  if (event.isComposing || !event.cancelable || !event.data?.includes('-')) return
  event.preventDefault()
  document.execCommand('insertText', false, toAreaText(event.data))
}

export function copyWithHyphens(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const { value, selectionStart, selectionEnd } = event.currentTarget
  const copied = value.slice(selectionStart, selectionEnd)
  if (!copied.includes(KEEPS_TOGETHER)) return
  event.preventDefault()
  event.clipboardData.setData('text/plain', fromAreaText(copied))
  if (event.type === 'cut') document.execCommand('delete')
}

export function replaceHyphens(area: HTMLTextAreaElement): void {
  // The command writes wherever the keys go.
  if (document.activeElement !== area) return
  const { selectionStart, selectionEnd } = area
  for (let at = area.value.indexOf('-'); at >= 0; at = area.value.indexOf('-', at + 1)) {
    area.setSelectionRange(at, at + 1)
    document.execCommand('insertText', false, KEEPS_TOGETHER)
  }
  area.setSelectionRange(selectionStart, selectionEnd)
}
