import { withPlainDigits } from '../values/numbers'

const PAGE_RANGES = /^\d+(?:\s*-\s*\d+)?(?:\s*,\s*\d+(?:\s*-\s*\d+)?)*$/

/** Word processors and letters write "3–7" with a longer dash, which nobody tells from a hyphen. */
const withHyphens = (text: string) => withPlainDigits(text).replace(/[‐-―]/g, '-')

/** What is wrong with the typed ranges, or nothing. */
export function validatePageRanges(text: string, min?: number, max?: number): string | undefined {
  const trimmed = withHyphens(text).trim()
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
  for (const part of withHyphens(text ?? '').split(',')) {
    const range = /^(\d+)\s*-\s*(\d+)$/.exec(part.trim())
    const first = range ? Math.max(1, Number(range[1])) : Number.parseInt(part, 10)
    const last = range ? Math.min(pageCount, Number(range[2])) : first
    for (let page = first; page <= last; page += 1) if (page >= 1 && page <= pageCount) pages.add(page)
  }
  return [...pages].sort((a, b) => a - b)
}
