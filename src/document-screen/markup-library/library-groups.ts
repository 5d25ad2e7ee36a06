import { createNearMatcher } from '@/core/text/near-match'
import { uniqueValues } from '@/core/values/lists'
import type { LibraryMarkup } from '@/sync/markup-library/saved-markups'
import type { LibraryView } from './library-view'

type Markups = readonly LibraryMarkup[]

// ---- in which order ----

const collator = new Intl.Collator()

const numberOf = ({ name }: LibraryMarkup): number => (name.trim() === '' ? Number.NaN : Number(name))

/** Numbers by their value, then words; equal names by their id, so that the order is the same everywhere. */
export function sortByName(markups: Markups): Markups {
  const keyed = markups.map((markup) => ({ markup, number: numberOf(markup) }))
  keyed.sort((a, b) => {
    const [isNumber, isOtherNumber] = [Number.isFinite(a.number), Number.isFinite(b.number)]
    if (isNumber !== isOtherNumber) return isNumber ? -1 : 1
    const order = isNumber ? a.number - b.number : collator.compare(a.markup.name, b.markup.name)
    return order || (a.markup.id < b.markup.id ? -1 : 1)
  })
  return keyed.map(({ markup }) => markup)
}

// ---- in which groups ----

interface LibraryGroup {
  /** Nothing for the only group there is */
  readonly title: string | undefined
  readonly subtitle?: string
  /** Its title is no tag, so it can't be closed. */
  readonly isFixed?: boolean
  readonly markups: Markups
}

export const UNTAGGED = 'Untagged'

export const tagsOf = (markups: Markups): readonly string[] => uniqueValues(markups.flatMap(({ tags }) => tags))

const groupsOfTags = (markups: Markups, tags: readonly string[]): LibraryGroup[] =>
  tags.toSorted().map((tag) => ({ title: tag, markups: markups.filter((markup) => markup.tags.includes(tag)) }))

export interface FoundMarkups {
  readonly groups: readonly LibraryGroup[]
  /** Each once: all, or those whose names match */
  readonly markups: Markups
}

/** What the library shows, of markups that are sorted already */
export function findMarkups(
  all: Markups,
  { search, grouping }: Pick<LibraryView, 'search' | 'grouping'>,
): FoundMarkups {
  if (search.trim()) {
    const isMatch = createNearMatcher(search)
    const markups = all.filter(({ name }) => isMatch(name))
    const tagged = groupsOfTags(all, tagsOf(all).filter(isMatch))
    if (markups.length + tagged.length === 0) return { groups: [], markups }
    const subtitle = `Markups matching "${search.trim()}"`
    return { groups: [{ title: 'Search results', subtitle, isFixed: true, markups }, ...tagged], markups }
  }
  if (grouping === 'name')
    return { groups: all.length > 0 ? [{ title: undefined, isFixed: true, markups: all }] : [], markups: all }
  const untagged = all.filter(({ tags }) => tags.length === 0)
  const groups = groupsOfTags(all, tagsOf(all))
  return { groups: untagged.length > 0 ? [...groups, { title: UNTAGGED, markups: untagged }] : groups, markups: all }
}

// ---- as lines ----

/** A line of the list: the title of a group, or as many markups as stand beside each other */
export interface LibraryLine {
  readonly key: string
  readonly group: LibraryGroup
  readonly isOpen: boolean
  /** Nothing for a title */
  readonly markups?: Markups
  /** How many titles and markups come before */
  readonly before: number
}

export function toLines(
  groups: readonly LibraryGroup[],
  columns: number,
  collapsed: readonly string[],
): readonly LibraryLine[] {
  const lines: LibraryLine[] = []
  let before = 0
  groups.forEach((group, place) => {
    const { title, isFixed, markups } = group
    const isOpen = isFixed || !collapsed.includes(title ?? '')
    if (title !== undefined) lines.push({ key: `${place}`, group, isOpen, before: before++ })
    for (let from = 0; isOpen && from < markups.length; from += columns) {
      const row = markups.slice(from, from + columns)
      lines.push({ key: `${place} ${from}`, group, isOpen, markups: row, before })
      before += row.length
    }
  })
  return lines
}

/** Which line an entry stands in, and where */
export function placeOf(lines: readonly LibraryLine[], entry: number): readonly [line: number, column: number] {
  const line = lines.findLastIndex(({ before }) => before <= entry)
  return [line, entry - (lines[line]?.before ?? 0)]
}

const STEPS: Readonly<Record<string, readonly [lines: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** Where an arrow leads. Titles are as wide as the list, so the way down goes on below its beginning. */
export function entryBeside(lines: readonly LibraryLine[], entry: number, key: string): number | undefined {
  const step = STEPS[key]
  if (!step) return undefined
  if (step[0] === 0) return entry + step[1]
  const [at, column] = placeOf(lines, entry)
  const line = lines[at + step[0]]
  return line ? line.before + Math.min(column, (line.markups?.length ?? 1) - 1) : entry
}
