export type NumberStyle = 'decimal' | 'roman-lower' | 'roman-upper' | 'alpha-lower' | 'alpha-upper'

const NUMERALS: readonly [number, string][] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
]

function toRoman(number: number): string {
  let rest = number
  let text = ''
  for (const [value, numeral] of NUMERALS) {
    for (; rest >= value; rest -= value) text += numeral
  }
  return text
}

/** A, B … Z, AA, AB … as spreadsheets number their columns. */
function toLetters(number: number): string {
  let text = ''
  for (let rest = number; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    text = String.fromCharCode(65 + ((rest - 1) % 26)) + text
  }
  return text
}

export function formatNumberStyle(number: number, style: string): string {
  if (style === 'roman-upper') return toRoman(number)
  if (style === 'roman-lower') return toRoman(number).toLowerCase()
  if (style === 'alpha-upper') return toLetters(number)
  if (style === 'alpha-lower') return toLetters(number).toLowerCase()
  return String(number)
}

const LABEL_TEMPLATES = new Map([
  ['none', '{n}'],
  ['page-n', 'Page {n}'],
  ['page-n-of-p', 'Page {n} of {p}'],
  ['n-of-p', '{n} of {p}'],
  ['n-slash-p', '{n} / {p}'],
  ['dash-1-dash', '- {n} -'],
])

/** Any format that has no name of its own is a template with "{n}" and "{p}". */
export function formatPageLabel(format: string, page: string, total: string): string {
  const template = LABEL_TEMPLATES.get(format) ?? format
  const complete = template.includes('{n}') ? template : `${template}{n}`
  return complete.replace(/\{[np]\}/g, (mark) => (mark === '{n}' ? page : total))
}

export interface PageNumbering {
  numberStyle: NumberStyle | 'bates'
  /** A format of `formatPageLabel`; Bates numbers have none. */
  prefix: string
  startAt: number
  /** Its length is the least number of digits. */
  batesStartNumber: string
  batesPrefix: string
  batesSuffix: string
}

export const wholeNumber = (text: string) => (/^\s*[+-]?\d+\s*$/.test(text) ? Number(text) : 0)

export function batesNumber(start: string, offset: number, prefix: string, suffix: string): string {
  return prefix + String(wholeNumber(start) + offset).padStart(start.length, '0') + suffix
}

/** What is stamped on the page at `position` (from 0) among the numbered ones. */
export function pageNumberLabel(numbering: PageNumbering, position: number, pageCount: number): string {
  const { numberStyle, prefix, startAt, batesStartNumber, batesPrefix, batesSuffix } = numbering
  if (numberStyle === 'bates') return batesNumber(batesStartNumber, position, batesPrefix, batesSuffix)
  const number = formatNumberStyle(startAt + position, numberStyle)
  return formatPageLabel(prefix, number, formatNumberStyle(pageCount, numberStyle))
}
