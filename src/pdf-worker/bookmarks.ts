import { newId } from '@/core/values/ids'
import {
  type DestinationFit,
  type OutlineItem,
  type PageDestination,
  readOutline,
  writeOutline,
} from '@/engine/destinations'
import type { EngineDocument } from '@/engine/document'
import type { BookmarkDestination, BookmarkFitMode, EngineBookmark, EngineBookmarkInput } from './contract'

type Place = 'left' | 'top' | 'right' | 'bottom' | 'scale'

/** Each fit of the file format: its name here, and what its numbers mean in their order. */
const FITS: Readonly<Record<DestinationFit, readonly [BookmarkFitMode, ...Place[]]>> = {
  XYZ: ['zoom', 'left', 'top', 'scale'],
  Fit: ['full'],
  FitH: ['width', 'top'],
  FitV: ['height', 'left'],
  FitR: ['rectangle', 'left', 'bottom', 'right', 'top'],
  FitB: ['box'],
  FitBH: ['widthBox', 'top'],
  FitBV: ['heightBox', 'left'],
}

function toFitMode(target: PageDestination | undefined): BookmarkDestination {
  const [fitMode, ...places] = FITS[target?.fit ?? 'Fit']
  const numbers = places.flatMap((place, index) => {
    // No zoom of its own means: as the reader has it.
    const value = target?.values[index] ?? (place === 'scale' ? 0 : null)
    return value === null ? [] : [[place, value] as const]
  })
  return { fitMode, ...Object.fromEntries(numbers) }
}

/** Bookmarks that lead nowhere lead to the first page. */
export function getDocumentBookmarks(document: EngineDocument): EngineBookmark[] {
  const bookmarks: EngineBookmark[] = []
  const add = (items: readonly OutlineItem[], parent: string | null) => {
    for (const { title, target, children } of items) {
      const id = newId()
      const pageNumber = (target?.pageIndex ?? 0) + 1
      bookmarks.push({ id, title, parent, index: bookmarks.length, pageNumber, ...toFitMode(target) })
      add(children, id)
    }
  }
  add(readOutline(document), null)
  return bookmarks
}

/** Bookmarks stored by earlier versions name two modes the other way round. */
const OLD_NAMES: Readonly<Record<string, BookmarkFitMode>> = { boxWidth: 'widthBox', boxHeight: 'heightBox' }

function toDestination(pageIndex: number, bookmark: BookmarkDestination): PageDestination {
  const mode = OLD_NAMES[bookmark.fitMode] ?? bookmark.fitMode
  const fit = (Object.keys(FITS) as DestinationFit[]).find((key) => FITS[key][0] === mode) ?? 'Fit'
  const [, ...places] = FITS[fit]
  // A rectangle has no unknown sides.
  const missing = (place: Place) => (place === 'scale' || fit === 'FitR' ? 0 : null)
  return { pageIndex, fit, values: places.map((place) => bookmark[place] ?? missing(place)) }
}

const bookmarkKey = (title: string, { pageIndex, fit, values }: PageDestination) =>
  JSON.stringify([title, pageIndex, fit, values])

/** The outline's items by what the application knows of them. */
function knownItems(document: EngineDocument): Map<string, OutlineItem[]> {
  const known = new Map<string, OutlineItem[]>()
  const add = (items: readonly OutlineItem[]) => {
    for (const item of items) {
      const key = bookmarkKey(item.title, toDestination(item.target?.pageIndex ?? 0, toFitMode(item.target)))
      known.set(key, [...(known.get(key) ?? []), item])
      add(item.children)
    }
  }
  add(readOutline(document))
  return known
}

const areSame = (items: readonly OutlineItem[], present: readonly OutlineItem[]): boolean =>
  items.length === present.length &&
  items.every(({ entry, children }, index) => {
    const other = present[index]
    return entry !== undefined && entry === other?.entry && areSame(children, other.children)
  })

/**
 * Replaces all bookmarks of the file. Those of pages that it lacks are left out, with everything under them. Those that
 * it has already keep what only the file knows: colours, folded chapters, addresses on the web.
 */
export function applyBookmarksToDocument(document: EngineDocument, bookmarks: EngineBookmarkInput): void {
  const known = knownItems(document)
  const childrenOf = (parent: string, above: readonly string[]): OutlineItem[] =>
    (Object.hasOwn(bookmarks, parent) ? (bookmarks[parent] ?? []) : [])
      // Records may be broken so that a bookmark lies under itself.
      .filter(({ id, pageIndex }) => document.pageTree.pages[pageIndex] && !above.includes(id))
      .map((bookmark) => {
        const { id, title, pageIndex } = bookmark
        const target = toDestination(pageIndex, bookmark)
        const item = known.get(bookmarkKey(title, target))?.shift() ?? { title, target }
        return { ...item, children: childrenOf(id, [...above, id]) }
      })
  const items = childrenOf('null', [])
  if (!areSame(items, readOutline(document))) writeOutline(document, items)
}
