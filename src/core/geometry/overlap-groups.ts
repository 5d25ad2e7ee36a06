import { groupedBy } from '../values/lists'
import type { EdgeRect } from './rectangles'

/** Puts together what is linked by overlapping or touching rectangles, however many steps lie between. */
export function groupByOverlap<Item>(items: readonly Item[], boundsOf: (item: Item) => EdgeRect): Item[][] {
  const entries = items.map((item, index) => ({ item, index, bounds: boundsOf(item) }))
  // Each entry points to another one of its group, the last of them to itself.
  const links = Uint32Array.from(items, (_, index) => index)
  const find = (index: number): number => {
    let root = index
    while (links[root] !== root) {
      links[root] = links[links[root] ?? root] ?? root
      root = links[root] ?? root
    }
    return root
  }

  // Those that may still reach the next rectangle, walking from left to right.
  let open: typeof entries = []
  for (const entry of entries.toSorted((a, b) => a.bounds.left - b.bounds.left)) {
    const { left, top, bottom } = entry.bounds
    open = open.filter(({ bounds }) => bounds.right >= left)
    for (const { index, bounds } of open) {
      if (bounds.bottom >= top && bounds.top <= bottom) links[find(index)] = find(entry.index)
    }
    open.push(entry)
  }

  const groups = groupedBy(entries, ({ index }) => find(index))
  return [...groups.values()].map((group) => group.map(({ item }) => item))
}
