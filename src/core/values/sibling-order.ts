export interface SiblingItem {
  id: string
  parentId?: string | null
  /** Its place among the items of one parent; smaller comes first. */
  index: number
}

export type SiblingPosition = 'before' | 'after' | 'firstChild' | 'lastChild'

export interface SiblingPlace {
  index: number
  parentId?: string
}

/** Two people may give the same place to what they add at one moment: everybody sees them in the same order all the same. */
export const bySiblingOrder = (a: Pick<SiblingItem, 'id' | 'index'>, b: Pick<SiblingItem, 'id' | 'index'>): number =>
  a.index - b.index || (a.id < b.id ? -1 : 1)

/**
 * Where an item must go to stand before, after or inside the target. Its index falls between those of its new
 * neighbours, so that moving one item never changes another.
 */
export function orderIndexFor(
  items: readonly SiblingItem[],
  targetId: string | null | undefined,
  position: SiblingPosition,
  { delta = 1024 }: { delta?: number } = {},
): SiblingPlace {
  const target = targetId ? items.find(({ id }) => id === targetId) : undefined
  const isInside = position === 'firstChild' || position === 'lastChild'
  if (isInside && !target) return { index: 0 }

  const parentId = (isInside ? target?.id : target?.parentId) || undefined
  const siblings = items.filter((item) => (item.parentId || undefined) === parentId).sort(bySiblingOrder)
  const place = (index: number): SiblingPlace => (parentId === undefined ? { index } : { index, parentId })
  const first = siblings[0]
  const last = siblings.at(-1)
  if (!first || !last) return place(0)

  if (isInside || !target) {
    const isAtStart = position === 'firstChild' || (position === 'before' && !targetId)
    return place(isAtStart ? first.index - delta : last.index + delta)
  }
  const step = position === 'before' ? -1 : 1
  const neighbour = siblings[siblings.indexOf(target) + step]
  return place(neighbour ? (target.index + neighbour.index) / 2 : target.index + step * delta)
}
