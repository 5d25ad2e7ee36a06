import type { ClipboardEvent } from 'react'

// Browsers break a line behind hyphens, dashes, question marks and the like, and before some, and no style keeps them from
// it. The page breaks lines at white space alone. So the text area, whose letters nobody sees, holds joiners between such a
// sign and the letter beside it: they have no width, and the caret doesn't stop at them.

const JOINER = '\u200d'
/**
 * Browsers take digits for emojis, which a joiner ties to the sign before it: the caret couldn't stand between the two. This
 * accent parts them, and lines don't break beside it.
 */
const ACCENT = '\u035c'
/** Behind a hyphen, this parts them, too. An accent would turn numbers around in Hebrew and Arabic. */
const NON_JOINER = '\u200c'
/** The fonts of arrows, signs for formulas, and Chinese and Japanese letters lack the accent. Selected, it can be seen. */
function joinerBehind(letter: string, next: string): string {
  if (letter >= '\u2190' || /\p{L}/u.test(next)) return JOINER
  return JOINER + (letter === '-' ? NON_JOINER : ACCENT)
}

/** As in dates and prices */
const NO_BREAK = String.raw`(?![/±\p{Sc}]\p{Nd})`
/** Joiners behind emojis are the user's own. Behind arrows and signs for formulas, lines break only before Chinese letters. */
const BREAKS_BEHIND = String.raw`(?:[-/?]|(?![\0-\x7f]|\p{Extended_Pictographic}|\p{Emoji_Modifier}|[\u2190-\u2fff][\0-\u2000])[\p{P}\p{S}])`
const BREAKS_BEFORE = String.raw`(?:[—´]|(?![\0-\x7f])\p{Ps})`
const LETTER = `[^\\s${JOINER}${ACCENT}${NON_JOINER}]`
const JOINTS = new RegExp(`${NO_BREAK}${BREAKS_BEHIND}(?=${LETTER})|${LETTER}(?=${BREAKS_BEFORE})`, 'gu')
/** Also before a plain letter, where the sign is gone. Behind Indian letters with marks, joiners are the user's own. */
const JOINED = new RegExp(
  `${JOINER}(?:[${ACCENT}${NON_JOINER}]|(?=(?<!\\p{M}.)\\w|${BREAKS_BEFORE}))|(?<=${BREAKS_BEHIND})${JOINER}`,
  'gu',
)

export const toAreaText = (text: string): string =>
  text.replace(JOINTS, (letter, place: number) => letter + joinerBehind(letter, text.charAt(place + letter.length)))
export const fromAreaText = (text: string): string => text.replace(JOINED, '')

/** Only a command leaves the field's own undo alone. */
const insert = (text: string) => document.execCommand('insertText', false, text)

/** For what is typed, pasted or deleted */
export function keepWordsWhole(event: InputEvent): void {
  // An input method would be interrupted: its words are looked at when it has done.
  const { target: area, data, inputType } = event
  if (event.isComposing || !event.cancelable || !(area instanceof HTMLTextAreaElement)) return
  const { value, selectionStart: start, selectionEnd: end } = area
  const [joined] = /.\u200d[\u035c\u200c]?$/su.exec(value.slice(0, start)) ?? []
  if (inputType === 'deleteContentBackward' && start === end && joined) {
    // The letter goes with its joiner, which nobody sees.
    const around = joined + value.charAt(start)
    if (fromAreaText(around) === around) return
    event.preventDefault()
    area.setSelectionRange(start - joined.length, start)
    document.execCommand('delete')
  } else if (data) {
    const [before, after] = [value.slice(0, start).slice(-1), value.slice(end, end + 1)]
    const joined = toAreaText(before + data + after).slice(before.length, after ? -after.length : undefined)
    // Where a letter stood behind the sign, there is only a joiner.
    const text = /\P{M}\u200d$/u.test(value.slice(0, start)) && /^\p{Nd}/u.test(data) ? NON_JOINER + joined : joined
    if (text === data) return
    event.preventDefault()
    insert(text)
  }
}

export function copyWithoutJoiners(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const { value, selectionStart, selectionEnd } = event.currentTarget
  const copied = value.slice(selectionStart, selectionEnd)
  const text = fromAreaText(copied)
  if (copied === text) return
  event.preventDefault()
  event.clipboardData.setData('text/plain', text)
  if (event.type === 'cut') document.execCommand('delete')
}

/** For what an input method has written */
export function joinWords(area: HTMLTextAreaElement): void {
  // The command writes wherever the keys go.
  if (document.activeElement !== area) return
  const { value, selectionStart, selectionEnd } = area
  const places = Array.from(value.matchAll(JOINTS), ({ 0: letter, index }) => index + letter.length)
  for (const place of places.toReversed()) {
    area.setSelectionRange(place, place)
    insert(joinerBehind(value.charAt(place - 1), value.charAt(place)))
  }
  const moved = (position: number) => toAreaText(value.slice(0, position)).length
  if (places.length > 0) area.setSelectionRange(moved(selectionStart), moved(selectionEnd))
}
