/** The chosen documents, in the order in which they were chosen */
export interface Selection {
  readonly ids: ReadonlySet<string>
  /** Where a range begins */
  readonly anchor: string | null
}

export interface SelectionProps {
  readonly selection: Selection
  readonly setSelection: (change: (current: Selection) => Selection) => void
}

export const NO_SELECTION: Selection = { ids: new Set(), anchor: null }

export const selectDocuments = (ids: readonly string[]): Selection => ({
  ids: new Set(ids),
  anchor: ids.at(-1) ?? null,
})

/** A plain click: this one alone, or nothing when it was chosen */
export const selectOnly = ({ ids }: Selection, id: string): Selection =>
  ids.has(id) ? NO_SELECTION : selectDocuments([id])

export function toggleSelected({ ids }: Selection, id: string): Selection {
  const next = new Set(ids)
  if (next.delete(id)) return { ids: next, anchor: null }
  return { ids: next.add(id), anchor: id }
}

/** All from the anchor to this one, as they are shown; chosen ones are let go. */
export function selectRange({ ids, anchor }: Selection, id: string, shown: readonly string[]): Selection {
  const to = shown.indexOf(id)
  const known = anchor === null ? -1 : shown.indexOf(anchor)
  const from = known < 0 ? to : known
  const range = shown.slice(Math.min(from, to), Math.max(from, to) + 1)
  // Files are merged in this order: also from below to above, a range is as it is shown, and stands where it began.
  const placed = [...ids].flatMap((chosen) => (chosen === shown[from] ? range : range.includes(chosen) ? [] : chosen))
  if (!ids.has(id)) return { ids: new Set([...placed, ...range]), anchor: id }
  const next = new Set(ids)
  for (const chosen of range) next.delete(chosen)
  // The next range begins where this one has left chosen documents.
  return { ids: next, anchor: shown[to < from ? Math.max(0, to - 1) : to === 0 ? 0 : to + 1] ?? null }
}

/** Shift and an arrow: the next one is added; on the way back, the last one is let go. */
export function extendSelection({ ids }: Selection, from: string, to: string): Selection {
  const next = new Set(ids)
  if (ids.has(from) && ids.has(to)) next.delete(from)
  else next.add(from).add(to)
  return { ids: next, anchor: to }
}

export const selectAll = ({ anchor }: Selection, ids: readonly string[]): Selection => ({ ids: new Set(ids), anchor })

export function keepSelected(selection: Selection, isThere: (id: string) => boolean): Selection {
  const kept = [...selection.ids].filter(isThere)
  return kept.length === selection.ids.size ? selection : { ...selection, ids: new Set(kept) }
}

export function isAllSelected({ ids }: Selection, shown: readonly string[]): boolean {
  return shown.length > 0 && shown.length === ids.size && shown.every((id) => ids.has(id))
}
