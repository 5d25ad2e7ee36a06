import { formatDate, USUAL_DATE } from './dates'
import { batesNumber, formatNumberStyle, formatPageLabel, type PageNumbering, wholeNumber } from './page-labels'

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
