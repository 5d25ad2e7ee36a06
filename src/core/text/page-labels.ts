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

const wholeNumber = (text: string) => (/^\s*[+-]?\d+\s*$/.test(text) ? Number(text) : 0)

function batesNumber(start: string, offset: number, prefix: string, suffix: string): string {
  return prefix + String(wholeNumber(start) + offset).padStart(start.length, '0') + suffix
}

/** What is stamped on the page at `position` (from 0) among the numbered ones. */
export function pageNumberLabel(numbering: PageNumbering, position: number, pageCount: number): string {
  const { numberStyle, prefix, startAt, batesStartNumber, batesPrefix, batesSuffix } = numbering
  if (numberStyle === 'bates') return batesNumber(batesStartNumber, position, batesPrefix, batesSuffix)
  const number = formatNumberStyle(startAt + position, numberStyle)
  return formatPageLabel(prefix, number, formatNumberStyle(pageCount, numberStyle))
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const twoDigits = (number: number) => String(number).padStart(2, '0')

const DATE_PARTS: Readonly<Record<string, (date: Date) => string>> = {
  YYYY: (date) => String(date.getFullYear()),
  MMM: (date) => MONTHS[date.getMonth()] ?? '',
  MM: (date) => twoDigits(date.getMonth() + 1),
  DD: (date) => twoDigits(date.getDate()),
  HH: (date) => twoDigits(date.getHours()),
  hh: (date) => twoDigits(date.getHours() % 12 || 12),
  mm: (date) => twoDigits(date.getMinutes()),
  ss: (date) => twoDigits(date.getSeconds()),
  A: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
}
const DATE_PART = /YYYY|MMM|MM|DD|HH|hh|mm|ss|\bA\b/g
const USUAL_DATE = 'MM/DD/YYYY'

/** What names no part of a date is no format. */
export function formatDate(date: Date, format: string): string {
  const known = format.search(DATE_PART) >= 0 ? format : USUAL_DATE
  return known.replace(DATE_PART, (part) => DATE_PARTS[part]?.(date) ?? part)
}

interface PageOfTotal {
  num: number
  total: number
}
type Filter = (value: unknown, args: string[]) => unknown

const asPage = (value: unknown) => value as PageOfTotal
const FILTERS = new Map<string, Filter>([
  [
    'formatDate',
    (value, [format = USUAL_DATE]) => formatDate(value instanceof Date ? value : new Date(String(value)), format),
  ],
  [
    'number',
    (value, [style = 'decimal', start = '1', format = 'none', ...template]) => {
      const { num, total } = asPage(value)
      const number = formatNumberStyle(num + (wholeNumber(start) || 1) - 1, style)
      const label = format === 'custom' ? template.join(':') : format
      return format === 'none' ? number : formatPageLabel(label, number, formatNumberStyle(total, style))
    },
  ],
  [
    'bates',
    (value, [start = '000001', prefix = '', suffix = '']) => batesNumber(start, asPage(value).num - 1, prefix, suffix),
  ],
])

const MAX_FILTERS = 20

function parseArguments(text: string): string[] {
  try {
    const values: unknown[] = JSON.parse(`[${text}]`)
    return values.filter((value) => typeof value !== 'object').map(String)
  } catch {
    return []
  }
}

function applyFilter(value: unknown, step: string): unknown {
  const [name = ''] = step.split(':', 1)
  try {
    return FILTERS.get(name.trim())?.(value, parseArguments(step.slice(name.length + 1))) ?? value
  } catch {
    return value
  }
}

/** Whole texts in double quotes may hold a "|". */
const FILTER_STEP = /(?:"(?:\\.|[^"\\])*"|[^|])+/g

/**
 * Fills placeholders with what their sources are: {{date}} or {{page}}, mostly with filters behind them, as in
 * {{page | number: "roman-upper", 1, "page-n-of-p"}}.
 */
export function fillTemplate(
  template: string,
  sources: Readonly<Record<string, unknown>>,
  fillUnknown: (placeholder: string) => string,
): string {
  return template.replace(/\{\{([^}]*)\}\}/g, (placeholder, inside: string) => {
    const [, source = '', filters] = /^\s*([\w.]+)\s*(?:\|(.*))?$/s.exec(inside) ?? []
    if (!Object.hasOwn(sources, source)) return fillUnknown(placeholder)
    const steps = filters?.match(FILTER_STEP)?.slice(0, MAX_FILTERS) ?? []
    return String(steps.reduce(applyFilter, sources[source]))
  })
}

/** For headers and footers */
export const renderPageTemplate = (template: string, page: number, total: number): string =>
  fillTemplate(template, { date: new Date(), page: { num: page, total, toString: () => String(page) } }, () => '')

// A quote or brace within an argument would end the placeholder; the JSON escapes read back unchanged.
function placeholder(source: string, filter: string, args: readonly (string | number)[]): string {
  const texts = args.map((arg) =>
    typeof arg === 'number'
      ? arg
      : `"${JSON.stringify(arg).slice(1, -1).replaceAll('\\"', '\\u0022').replaceAll('}', '\\u007d')}"`,
  )
  return `{{ ${source} | ${filter}: ${texts.join(', ')} }}`
}

export function dateToken(format: string): string {
  return placeholder('date', 'formatDate', [format])
}

export interface PageNumberChoice extends PageNumbering {
  /** The template that counts when `prefix` is "custom". */
  customPrefix: string
}

export function buildPageNumberTemplate(choice: PageNumberChoice): string {
  const { numberStyle, startAt, prefix, customPrefix, batesStartNumber, batesPrefix, batesSuffix } = choice
  if (numberStyle === 'bates') {
    const around = batesPrefix || batesSuffix ? [batesPrefix, batesSuffix] : []
    return placeholder('page', 'bates', [batesStartNumber, ...around])
  }
  const format = prefix === 'none' ? [] : prefix === 'custom' ? ['custom', customPrefix] : [prefix]
  return placeholder('page', 'number', [numberStyle, startAt, ...format])
}

const PAGE_RANGES = /^\d+(?:\s*-\s*\d+)?(?:\s*,\s*\d+(?:\s*-\s*\d+)?)*$/

/** What is wrong with the typed ranges, or nothing. */
export function validatePageRanges(text: string, min?: number, max?: number): string | undefined {
  const trimmed = text.trim()
  if (!trimmed) return 'Required'
  if (!PAGE_RANGES.test(trimmed)) return 'Invalid format (e.g. 1-5, 10, 15-20)'
  for (const item of trimmed.split(',')) {
    const [start = 0, end = start] = item.split('-').map(Number)
    if (start > end) return 'Range start must be less than end (e.g. 1-5, not 5-1)'
    if (min !== undefined && start < min) return `Min page is ${min}`
    if (max !== undefined && end > max) return `Max page is ${max}`
  }
  return undefined
}

/** The typed pages that exist, each once, in ascending order. What makes no sense adds nothing. */
export function parsePageRanges(text: string | null | undefined, pageCount: number): number[] {
  const pages = new Set<number>()
  for (const part of (text ?? '').split(',')) {
    const range = /^(\d+)\s*-\s*(\d+)$/.exec(part.trim())
    const first = range ? Math.max(1, Number(range[1])) : Number.parseInt(part, 10)
    const last = range ? Math.min(pageCount, Number(range[2])) : first
    for (let page = first; page <= last; page += 1) if (page >= 1 && page <= pageCount) pages.add(page)
  }
  return [...pages].sort((a, b) => a - b)
}
