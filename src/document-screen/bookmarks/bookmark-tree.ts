import { orderIndexFor, type SiblingPosition } from '@/core/values/sibling-order'
import type { BookmarkRecord } from '@/documents/store/bookmarks'

type Bookmarks = readonly BookmarkRecord[]

export interface BookmarkSearch {
  /** With all above them, so that each is found in its place */
  readonly matches: Bookmarks
  readonly ancestors: ReadonlySet<string>
}

export function searchBookmarks(bookmarks: Bookmarks, text: string): BookmarkSearch {
  if (!text) return { matches: bookmarks, ancestors: new Set() }
  const byId = new Map(bookmarks.map((bookmark) => [bookmark.id, bookmark]))
  const wanted = text.toLowerCase()
  const found = new Set<string>()
  const ancestors = new Set<string>()
  for (const { id, title, parent } of bookmarks) {
    if (!title.toLowerCase().includes(wanted)) continue
    found.add(id)
    for (let above = byId.get(parent ?? ''); above && !ancestors.has(above.id); above = byId.get(above.parent ?? '')) {
      ancestors.add(above.id)
    }
  }
  return { matches: bookmarks.filter(({ id }) => found.has(id) || ancestors.has(id)), ancestors }
}

/** The bookmarks below each one, in order; those of the top level below null */
export type BookmarksByParent = ReadonlyMap<string | null, Bookmarks>

export function groupBookmarks(bookmarks: Bookmarks): BookmarksByParent {
  const groups = new Map<string | null, BookmarkRecord[]>()
  for (const bookmark of bookmarks) {
    const siblings = groups.get(bookmark.parent)
    if (siblings) siblings.push(bookmark)
    else groups.set(bookmark.parent, [bookmark])
  }
  for (const siblings of groups.values()) siblings.sort((a, b) => a.index - b.index)
  return groups
}

export interface BookmarkRow {
  readonly bookmark: BookmarkRecord
  readonly depth: number
  readonly hasChildren: boolean
  readonly isExpanded: boolean
}

/** What is seen of the tree, from top to bottom */
export function bookmarkRows(groups: BookmarksByParent, expanded: ReadonlySet<string>): BookmarkRow[] {
  const rows: BookmarkRow[] = []
  const add = (parent: string | null, depth: number) => {
    for (const bookmark of groups.get(parent) ?? []) {
      const hasChildren = groups.has(bookmark.id)
      const isExpanded = hasChildren && expanded.has(bookmark.id)
      rows.push({ bookmark, depth, hasChildren, isExpanded })
      if (isExpanded) add(bookmark.id, depth + 1)
    }
  }
  add(null, 0)
  return rows
}

// ---- new ones ----

const BOOKMARK_ADD_POSITIONS = { FIRST: 'first', AFTER: 'after', CHILD: 'child', LAST: 'last' } as const
export type BookmarkAddPosition = (typeof BOOKMARK_ADD_POSITIONS)[keyof typeof BOOKMARK_ADD_POSITIONS]

const BOOKMARK_POSITION_PLACEMENTS: Readonly<Record<BookmarkAddPosition, SiblingPosition>> = {
  first: 'before',
  last: 'after',
  after: 'after',
  child: 'firstChild',
}

export interface BookmarkPlace {
  readonly parent: string | null
  /** Among its siblings */
  readonly position: number
}

export function placeForBookmark(
  bookmarks: Bookmarks,
  position: BookmarkAddPosition,
  selectedId: string | undefined,
): BookmarkPlace {
  const items = bookmarks.map(({ id, parent, index = 0 }) => ({ id, parentId: parent, index }))
  const isBesideSelected = position === 'after' || position === 'child'
  const reference = isBesideSelected ? selectedId : null
  const { index, parentId = null } = orderIndexFor(items, reference, BOOKMARK_POSITION_PLACEMENTS[position])
  return { parent: parentId, position: index }
}
