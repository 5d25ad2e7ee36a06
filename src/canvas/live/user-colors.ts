import { useMemo } from 'react'
import { useDocumentUserIds } from '@/documents/store/documents-slice'
import { positionOfPerson, USER_COLOR_PALETTE, userColorAt } from '@/ui/kit/person-color'

const settled = new Map<string, Map<string, string>>()

/**
 * A colour of their own for all who have a document. It comes from the person, so that everybody sees the same, and
 * whoever comes later changes nobody's.
 */
function settleUserColors(documentId: string, userIds: readonly string[]): ReadonlyMap<string, string> {
  const known = settled.get(documentId) ?? new Map<string, string>()
  const missing = userIds.filter((id) => !known.has(id))
  if (missing.length === 0 && settled.has(documentId)) return known
  const colors = new Map(known)
  const taken = new Set(colors.values())
  for (const id of missing.toSorted()) {
    let position = positionOfPerson(id)
    const isFree = () => taken.size >= USER_COLOR_PALETTE.length || !taken.has(userColorAt(position))
    while (!isFree()) position++
    const color = userColorAt(position)
    taken.add(color)
    colors.set(id, color)
  }
  settled.set(documentId, colors)
  return colors
}

/** For `PersonColors`, and whatever wears the colours of people */
export function useUserColors(documentId: string): ReadonlyMap<string, string> {
  const userIds = useDocumentUserIds({ documentId })
  return useMemo(() => settleUserColors(documentId, userIds), [documentId, userIds])
}
