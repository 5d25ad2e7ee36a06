import { expect, test } from 'vitest'
import { dispatch, getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { addDocument, getDocumentById } from '@/documents/store/documents-slice'
import { connectCloud } from './cloud-connection'

test('what was opened as a guest belongs to whoever signs in with an account', () => {
  const ownerOf = (id: string) => getDocumentById(id)(getState())?.owner
  addDocument({ id: 'plan', ownerId: 'guest', owner: 'Guest' })
  addDocument({ id: 'shared', isCloud: true, ownerId: 'ben', owner: 'Ben' })
  setCurrentUser({ id: 'visitor' })
  dispatch('authTokenSet', 'token')
  connectCloud()
  expect(ownerOf('plan')).toBe('Guest')
  setCurrentUser({ id: 'ada', firstName: 'Ada', lastName: 'Byron', email: 'ada@test.example' })
  expect([ownerOf('plan'), ownerOf('shared')]).toEqual(['Ada Byron', 'Ben'])
})
