import { splitAtMatches, toTypedSigns, typedFor } from '@/core/text/search-text'
import { escapeRegExp } from '@/core/values/text'
import type { HitPlace, SearchResults } from '@/documents/opening/text-search'
import type { SearchHit, SearchOptions } from '@/pdf-worker/contract'

export interface PageOfHits {
  readonly pageIndex: number
  readonly hits: readonly SearchHit[]
  /** How many hits the pages before it have */
  readonly before: number
}

export interface GroupedHits {
  readonly count: number
  readonly perPage: readonly PageOfHits[]
}

export function groupSearchResults(results: SearchResults | undefined): GroupedHits {
  let count = 0
  // Whole numbers are the first keys of an object, in ascending order.
  const perPage = Object.entries(results ?? {}).map(([index, hits]) => {
    const page = { pageIndex: Number(index), hits, before: count }
    count += hits.length
    return page
  })
  return { count, perPage }
}

/** The place of a hit among all of them; the first one while there is none. */
export function positionOf({ perPage }: GroupedHits, place: HitPlace | null | undefined): number {
  const page = perPage.find(({ pageIndex }) => pageIndex === place?.pageIndex)
  return page && place ? page.before + Math.min(place.index, page.hits.length - 1) : 0
}

export function placeAt({ perPage }: GroupedHits, position: number): HitPlace | undefined {
  const page = perPage.find(({ before, hits }) => position < before + hits.length)
  return page && { pageIndex: page.pageIndex, index: position - page.before }
}

/** Cuts the text around a hit: every second piece is what was searched. */
export type HitSplitter = (text: string) => readonly string[]

export function splitterOfHits(search: string | undefined, options: SearchOptions | null | undefined): HitSplitter {
  const typed = toTypedSigns((search ?? '').normalize('NFC')).trim()
  if (!typed) return (text) => [text]
  const { caseSensitive, wholeWord } = options ?? {}
  // As the search finds them: "topic 7" also in "topics 17"
  const between = wholeWord ? String.raw`\s+` : String.raw`\S*\s+\S*?`
  const words = typed.split(/\s+/).map(escapeRegExp).join(between)
  // The browser's own word boundary knows English letters only.
  const inWord = String.raw`[\p{L}\p{N}_]`
  const pattern = new RegExp(wholeWord ? `(?<!${inWord})${words}(?!${inWord})` : words, caseSensitive ? 'gu' : 'giu')
  return (text) => splitAtMatches(text, pattern, typedFor(typed))
}
