/** Those of letters. In Indian scripts, Thai and Japanese, further marks make other words. */
const ACCENTS = /[\u0300-\u036f]/g
const PLAIN = /^[ -~]*$/

/**
 * What a search compares on both sides: neither case nor accents count, nor how a system writes them. Capitals, for they
 * join what small letters tell apart: i and ı, σ and ς, ß and ss.
 */
export const toSearchText = (text: string): string =>
  (PLAIN.test(text) ? text : text.normalize('NFKD').replace(ACCENTS, '')).toUpperCase()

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
