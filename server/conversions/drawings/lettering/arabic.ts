// Arabic letters change with their neighbours. Fonts for screens know by themselves how; on a page, each is drawn as told.

/** Alone, behind another letter, before one, and between two; some never hold on to the next one. */
const forms = new Map<string, string[]>()
for (const [first, last] of [
  [0xfe80, 0xfefc],
  [0xfb50, 0xfbff],
] as const)
  for (let code = first; code <= last; code++) {
    const form = String.fromCodePoint(code)
    const letters = form.normalize('NFKC')
    const known = forms.get(letters) ?? []
    if (known.length < 4) forms.set(letters, [...known, form])
  }

const MARKS = /[\u064b-\u065f\u0670]/
const STROKE = '\u0640'
/** Lam and alef are written as one. */
const LETTERS = /\u0644[\u0622\u0623\u0625\u0627]|./gsu

const joinsNext = (letter = '') => letter === STROKE || (forms.get(letter)?.length ?? 0) > 2
const joinsBefore = (letter = '') => letter === STROKE || (forms.get(letter)?.length ?? 0) > 1

/** The letters as they are drawn, still in the order in which they are read */
export function joinArabic(text: string): string {
  if (!/[\u0620-\u06d3]/.test(text)) return text
  const letters = text.match(LETTERS) ?? []
  const beside = (index: number, step: number): string | undefined => {
    const other = letters[index + step]
    return other && MARKS.test(other) ? beside(index + step, step) : other
  }
  return letters
    .map((letter, index) => {
      const own = forms.get(letter)
      if (!own) return letter
      const isBehind = joinsBefore(letter) && joinsNext(beside(index, -1))
      const isBefore = joinsNext(letter) && joinsBefore(beside(index, 1))
      return own[(isBefore ? 2 : 0) + (isBehind ? 1 : 0)] ?? letter
    })
    .join('')
}
