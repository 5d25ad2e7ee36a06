import { expect, test } from 'vitest'
import { setCurrentUser } from '@/core/user/current-user'
import type { DocumentRecord } from '@/documents/store/document-records'
import { sortDocuments } from './document-order'

test('what was made last stands first, though nobody has opened it; its parts stand in their order', () => {
  const parts = [10, 2, 1].map(
    (part): DocumentRecord => ({ id: `${part % 4}`, title: `Plan-split-${part}`, role: 'owner', createdAt: 5 }),
  )
  const shared: DocumentRecord = { id: 'shared', title: 'Of somebody else', role: 'reader', createdAt: 6 }
  const documents = [shared, { id: 'opened', title: 'Opened', createdAt: 1, openedAt: 4 }, ...parts]
  const titles = sortDocuments(documents, 'lastOpenedDesc').map(({ title }) => title)
  expect(titles).toEqual(['Plan-split-1', 'Plan-split-2', 'Plan-split-10', 'Opened', 'Of somebody else'])
})

test('what was made without an account stands with the documents of whoever has signed in since', () => {
  setCurrentUser({ id: 'zoe', firstName: 'Zoe', lastName: 'Young' })
  const documents: DocumentRecord[] = [
    { id: '1', title: 'Made here', ownerId: 'guest', owner: 'Guest' },
    { id: '2', title: 'Of Tom', ownerId: 'tom', owner: 'Tom' },
  ]
  expect(sortDocuments(documents, 'authorAsc').map(({ title }) => title)).toEqual(['Of Tom', 'Made here'])
})
