/** Those of letters. In Indian scripts, Thai and Japanese, further marks make other words. */
const ACCENTS = /[\u0300-\u036f]/g
const PLAIN = /^[ -_a-~]*$/

/** Signs that keyboards lack, and documents have, by those that look the same and are typed for them */
const LOOKALIKES = {
  "'": '`\u00b4\u02b9\u02bb-\u02bf\u05f3\u2018-\u201b\u2032\u2035\u2039\u203a\uff07\uff40',
  '"': '\u00ab\u00bb\u02ba\u02ee\u05f4\u201c-\u201f\u2033\u2036\u301d-\u301f\uff02',
  '-': '\u05be\u2010-\u2015\u2043\u2212\ufe58\ufe63\uff0d',
}
const SIGNS = Object.entries(LOOKALIKES).map(([typed, signs]) => ({ typed, pattern: new RegExp(`[${signs}]`, 'g') }))
/** Soft hyphens, joiners, marks of direction */
const UNSEEN = /\p{Default_Ignorable_Code_Point}/gu

/** The text as somebody would type it who sees it */
export const toTypedSigns = (text: string): string =>
  PLAIN.test(text)
    ? text
    : SIGNS.reduce((signs, { typed, pattern }) => signs.replace(pattern, typed), text).replace(UNSEEN, '')

/** For a regular expression: all texts that are typed like this one */
export const toTypedPattern = (text: string): string =>
  Array.from(toTypedSigns(text), (sign) =>
    sign in LOOKALIKES
      ? `[${sign}${LOOKALIKES[sign as keyof typeof LOOKALIKES]}]`
      : sign.replace(/[.*+?^${}()|[\]\\]/, '\\$&'),
  ).join(`${UNSEEN.source}*`)

/**
 * What a search compares on both sides: neither case nor accents count, nor how a system writes them. Capitals, for they
 * join what small letters tell apart: i and ı, σ and ς, ß and ss.
 */
export const toSearchText = (text: string): string =>
  (PLAIN.test(text) ? text : toTypedSigns(text).normalize('NFKD').replace(ACCENTS, '')).toUpperCase()

const withoutSpaces = (text: string) => toSearchText(text).replaceAll(' ', '')

export const includesIgnoringSpaces = ({ string = '', substring = '' }: { string?: string; substring?: string }) =>
  withoutSpaces(string).includes(withoutSpaces(substring))

/** The text in pieces, of which every second one is what was searched. */
export function splitAtFound(text: string, search: string): readonly string[] {
  const wanted = toSearchText(search)
  if (!wanted) return [text]
  // Where each letter that is compared comes from: "ß" gives two, and an accent none.
  let compared = ''
  const places: number[] = []
  let place = 0
  for (const letter of text) {
    const letters = toSearchText(letter)
    compared += letters
    for (let count = letters.length; count > 0; count--) places.push(place)
    place += letter.length
  }
  const pieces: string[] = []
  let end = 0
  for (let at = compared.indexOf(wanted); at >= 0; at = compared.indexOf(wanted, at)) {
    const start = places[at] ?? 0
    at += wanted.length
    while (places[at] === places[at - 1] && at < places.length) at++
    const next = places[at] ?? text.length
    pieces.push(text.slice(end, start), text.slice(start, next))
    end = next
  }
  return [...pieces, text.slice(end)]
}
