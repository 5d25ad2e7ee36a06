import { expect, test } from 'vitest'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { createVirtualDocumentAction, getVirtualDocument } from '@/documents/operations/document-edits'
import { addDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { leaveDocumentsToDevice, putDocumentsAside } from '@/documents/store/waiting-documents'
import { connectCloud } from './cloud-connection'

const signIn = (id: string) => {
  setCurrentUser({ id, firstName: id, email: `${id}@test.example` })
  dispatch('authTokenSet', `token of ${id}`)
}
const signOut = (id: string) => {
  setWholeState(putDocumentsAside(getState(), id))
  dispatch('authTokenSet', null)
  setCurrentUser(null)
}
const listed = () => Object.keys(getDocumentEntries(getState())).toSorted()

test('what was made without an account stays for everybody, and what somebody made waits for them alone', () => {
  connectCloud()
  addDocument({ id: 'of the device', ownerId: 'guest', owner: 'Guest' })
  addDocument({ id: 'found again' })
  signIn('ada')
  expect(listed()).toEqual(['found again', 'of the device'])
  addDocument({ id: 'of ada', ownerId: 'ada' })
  addDocument({ id: 'on its way to her cloud', ownerId: 'guest', isUploading: true })
  signOut('ada')
  expect(listed()).toEqual(['found again', 'of the device'])
  signIn('ben')
  expect(listed()).toEqual(['found again', 'of the device'])
  signOut('ben')
  signIn('ada')
  expect(listed()).toEqual(['found again', 'of ada', 'of the device', 'on its way to her cloud'])
})

test('documents of an account that is deleted stay on the device', () => {
  signIn('ian')
  addDocument({ id: 'of ian', ownerId: 'ian' })
  leaveDocumentsToDevice('ian')
  signOut('ian')
  expect(listed()).toContain('of ian')
})

test('pages that somebody was putting together come back after somebody else has looked at the builder', () => {
  signIn('eve')
  const view = createVirtualDocumentAction()
  setDocumentPages(view, [{ id: 'page', index: 0 }])
  signOut('eve')
  expect(getVirtualDocument(getState())).toBeUndefined()
  createVirtualDocumentAction()
  signIn('eve')
  expect(getVirtualDocument(getState())?.id).toBe(view)
})
