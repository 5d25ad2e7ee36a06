import type { InputEvent, WheelEvent } from 'react'
import { isFirefox } from '@/core/platform/platform'
import { usesDecimalComma, withoutThousandsSigns, withPlainDigits } from '@/core/values/numbers'
import { leaveField } from '../dialog/dialog-focus'

/**
 * Browsers take numbers in the language of their menus, whichever the user wants pages in, and silently leave out what it
 * doesn't know: 52,5 became 525. Firefox takes them in the page's own, which is English.
 */
const knowsComma = () => !isFirefox() && usesDecimalComma()

/** Not the letter in 1e3, but those in "feet" */
const UNITS_AND_SPACES = /(?!(?<!\p{L})e(?!\p{L}))[\p{L}\p{So}%'"’′″\s]/giu

/** Where a point parts thousands, 1.200 is taken for 1.2 all the same: whoever leaves the field sees that. */
function showUnderstood({ target }: Event): void {
  if (!(target instanceof HTMLInputElement)) return
  const { value, valueAsNumber } = target
  if (Number.isNaN(valueAsNumber) || value === String(valueAsNumber)) return
  target.valueAsNumber = valueAsNumber
  target.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * For number fields: half of the world writes and pastes decimals with a comma, and Safari takes no full-width digits.
 * Firefox takes letters and signs, too, after which the field counts as empty.
 */
export function typeNumber(event: InputEvent<HTMLInputElement>): void {
  event.currentTarget.addEventListener('blur', showUnderstood, { once: true })
  const plain = withoutThousandsSigns(withPlainDigits(event.data).replace(UNITS_AND_SPACES, ''))
  const known = /^-?\d*,\d*$/.test(plain) && !knowsComma() ? plain.replace(',', '.') : plain
  if (known === event.data) return
  event.preventDefault()
  if (known) document.execCommand('insertText', false, known)
}

/** Whoever turns the wheel has written their number, and scrolls on: a browser would count on in the field instead. */
export function leaveToScroll({ currentTarget }: WheelEvent<HTMLInputElement>): void {
  if (currentTarget === document.activeElement) leaveField(currentTarget)
}
