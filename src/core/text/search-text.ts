import { escapeRegExp } from '../values/text'

/** Those of letters. In Indian scripts, Thai and Japanese, further marks make other words. */
const ACCENTS = /[\u0300-\u036f]/g
const PLAIN = /^[ -_a-~]*$/

/** Signs that keyboards lack, and documents have, by those that look the same and are typed for them */
const LOOKALIKES = {
  "'": '`\u00b4\u02b9\u02bb-\u02bf\u05f3\u2018-\u201b\u2032\u2035\u2039\u203a\uff07\uff40',
  '"': '\u00ab\u00bb\u02ba\u02ee\u05f4\u201c-\u201f\u2033\u2036\u301d-\u301f\uff02',
  '-': '\u05be\u2010-\u2015\u2043\u2212\ufe58\ufe63\uff0d',
  // As in ½
  '/': '\u2044',
  // Keyboards have either one: the letter or the sign of a unit.
  μ: '\u00b5',
  // In Turkish, both have a dot or none, and a small "i" is typed for a capital with a dot.
  I: '\u0130',
  i: '\u0131',
}
const SIGNS = Object.entries(LOOKALIKES).map(([typed, signs]) => ({ typed, pattern: new RegExp(`[${signs}]`, 'g') }))
/** Soft hyphens, joiners, marks of direction, and the dot that a small "i" keeps of its Turkish capital */
const UNSEEN = /\p{Default_Ignorable_Code_Point}|(?<=i)\u0307/gu

/** The text as somebody would type it who sees it */
export const toTypedSigns = (text: string): string =>
  PLAIN.test(text)
    ? text
    : SIGNS.reduce((signs, { typed, pattern }) => signs.replace(pattern, typed), text).replace(UNSEEN, '')

/**
 * What somebody types to find a letter of a document: a plain one for those of formulas, for raised and for wide ones.
 * Whoever searches for such a letter finds only that.
 */
export function typedFor(search: string): (letter: string) => string {
  /** A page has few letters, each of them many times. */
  const known = new Map<string, string>()
  return (letter) => {
    let typed = known.get(letter)
    if (typed === undefined) {
      typed = toTypedSigns(letter)
      if (!search.includes(letter)) typed = toTypedSigns(typed.normalize('NFKC'))
      known.set(letter, typed)
    }
    return typed
  }
}

/**
 * What a search compares on both sides: neither case nor accents count, nor how a system writes them. Capitals, for they
 * join what small letters tell apart: i and ı, σ and ς, ß and ss.
 */
export const toSearchText = (text: string): string =>
  (PLAIN.test(text) ? text : toTypedSigns(text).normalize('NFKD').replace(ACCENTS, '')).toUpperCase()

const withoutSpaces = (text: string) => toSearchText(text).replaceAll(' ', '')

export const includesIgnoringSpaces = ({ string = '', substring = '' }: { string?: string; substring?: string }) =>
  withoutSpaces(string).includes(withoutSpaces(substring))

/**
 * The text in pieces, of which every second one matches the pattern as its letters are compared. The pattern is global.
 */
export function splitAtMatches(
  text: string,
  pattern: RegExp,
  toCompared: (letter: string) => string,
): readonly string[] {
  // Where each letter that is compared comes from: "ß" gives two, and an accent none.
  let compared = ''
  const places: number[] = []
  let place = 0
  for (const letter of text) {
    const letters = toCompared(letter)
    compared += letters
    for (let count = letters.length; count > 0; count--) places.push(place)
    place += letter.length
  }
  const pieces: string[] = []
  let end = 0
  for (const { index, 0: match } of compared.matchAll(pattern)) {
    const start = places[index] ?? 0
    // The rest of a letter that was found already
    if (start < end) continue
    let at = index + match.length
    while (places[at] === places[at - 1] && at < places.length) at++
    const next = places[at] ?? text.length
    pieces.push(text.slice(end, start), text.slice(start, next))
    end = next
  }
  return [...pieces, text.slice(end)]
}

/** The text in pieces, of which every second one is what was searched. */
export function splitAtFound(text: string, search: string): readonly string[] {
  const wanted = toSearchText(search)
  return wanted ? splitAtMatches(text, new RegExp(escapeRegExp(wanted), 'g'), toSearchText) : [text]
}
