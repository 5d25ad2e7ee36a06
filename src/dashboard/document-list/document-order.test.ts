import { expect, test } from 'vitest'
import { sortDocuments } from './document-order'

test('what was made last stands first, though nobody has opened it; its parts stand in their order', () => {
  const parts = [10, 2, 1].map((part) => ({ id: `${part % 4}`, title: `Plan-split-${part}`, createdAt: 5 }))
  const documents = [{ id: 'opened', title: 'A', createdAt: 1, openedAt: 4 }, ...parts, { id: 'old', createdAt: 2 }]
  const sorted = sortDocuments(documents, 'lastOpenedDesc').map(({ id, title }) => title ?? id)
  expect(sorted).toEqual(['Plan-split-1', 'Plan-split-2', 'Plan-split-10', 'A', 'old'])
})
