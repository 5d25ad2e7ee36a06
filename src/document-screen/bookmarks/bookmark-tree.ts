import { toSearchText } from '@/core/text/search-text'
import { groupedBy } from '@/core/values/lists'
import { bySiblingOrder, orderIndexFor, type SiblingPosition } from '@/core/values/sibling-order'
import type { BookmarkRecord } from '@/documents/store/bookmarks'

type Bookmarks = readonly BookmarkRecord[]

interface BookmarkSearch {
  /** With all above them, so that each is found in its place */
  readonly matches: Bookmarks
  readonly ancestors: ReadonlySet<string>
}

export function searchBookmarks(bookmarks: Bookmarks, text: string): BookmarkSearch {
  if (!text) return { matches: bookmarks, ancestors: new Set() }
  const byId = new Map(bookmarks.map((bookmark) => [bookmark.id, bookmark]))
  const wanted = toSearchText(text)
  const found = new Set<string>()
  const ancestors = new Set<string>()
  for (const { id, title, parent } of bookmarks) {
    if (!toSearchText(title).includes(wanted)) continue
    found.add(id)
    for (let above = byId.get(parent ?? ''); above && !ancestors.has(above.id); above = byId.get(above.parent ?? '')) {
      ancestors.add(above.id)
    }
  }
  return { matches: bookmarks.filter(({ id }) => found.has(id) || ancestors.has(id)), ancestors }
}

/** The bookmarks below each one, in order; those of the top level below null */
type BookmarksByParent = ReadonlyMap<string | null, Bookmarks>

export function groupBookmarks(bookmarks: Bookmarks): BookmarksByParent {
  const groups = groupedBy(bookmarks, ({ parent }) => parent)
  for (const siblings of groups.values()) siblings.sort(bySiblingOrder)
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

const PLACEMENTS = {
  first: 'before',
  last: 'after',
  after: 'after',
  child: 'firstChild',
} as const satisfies Record<string, SiblingPosition>

export type BookmarkAddPosition = keyof typeof PLACEMENTS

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
  const { index, parentId = null } = orderIndexFor(items, reference, PLACEMENTS[position])
  return { parent: parentId, position: index }
}
