import { useMemo } from 'react'
import { stringHash } from '@/core/values/text'
import { useDocumentUserIds } from '@/documents/store/documents-slice'

export const USER_COLOR_PALETTE = [
  ...['#5bd183', '#3496c7', '#e65c5c', '#74dadf', '#ee98e6', '#f9d55f', '#395c45', '#585797', '#940b41'],
  ...['#617883', '#a0749f', '#d1b5ab', '#b25d5d', '#b7ca9e', '#204eff', '#e9aa25', '#3aa55e', '#ff937e'],
  ...['#69976d', '#e358ad', '#cc832f', '#614470', '#b48ddc', '#91ae24', '#e21359', '#7b3d3d', '#00ae7e'],
  ...['#5e6470', '#6d7bd0', '#424834', '#97ab71', '#3d8c90', '#7e2575', '#333a48', '#cb7e99', '#4ab5ce'],
  ...['#235d68', '#e15d8a', '#dab53b', '#70764b', '#2c70cd', '#6aa39e', '#be9970', '#8c83c8', '#9e7c21'],
  ...['#603050', '#81c26b', '#9fb0ac', '#dba907', '#c75441', '#1d54b8', '#39776b', '#735a92', '#626e7f'],
  ...['#8ab78a', '#e99b23', '#405589', '#71303d', '#5bbb74', '#e26490', '#5997e7', '#c49f7b'],
] as const

export const userColorAt = (position: number): string =>
  USER_COLOR_PALETTE[position % USER_COLOR_PALETTE.length] ?? USER_COLOR_PALETTE[0]

const settled = new Map<string, Map<string, string>>()

/**
 * A colour of their own for all who have a document. It comes from the person, so that everybody sees the same, and
 * whoever comes later changes nobody's.
 */
export function settleUserColors(documentId: string, userIds: readonly string[]): ReadonlyMap<string, string> {
  const known = settled.get(documentId) ?? new Map<string, string>()
  const missing = userIds.filter((id) => !known.has(id))
  if (missing.length === 0 && settled.has(documentId)) return known
  const colors = new Map(known)
  const taken = new Set(colors.values())
  for (const id of missing.toSorted()) {
    let position = Math.abs(stringHash(id)) % USER_COLOR_PALETTE.length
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
