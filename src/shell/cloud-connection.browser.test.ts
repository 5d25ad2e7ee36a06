import { expect, test, vi } from 'vitest'
import { NetworkRequestError } from '@/core/errors'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { createVirtualDocumentAction, getVirtualDocument } from '@/documents/operations/document-edits'
import { getDocumentWishes, wishForPlace } from '@/documents/store/document-wishes'
import { addDocument, getDocumentEntries, getDocumentsFetchStatus } from '@/documents/store/documents-slice'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { leaveDocumentsToDevice, putDocumentsAside } from '@/documents/store/waiting-documents'
import { deleteDocument, fetchAllDocuments } from '@/services/document-requests'
import { connectCloud } from './cloud-connection'

const hub = vi.hoisted(() => ({ starters: new Set<() => void>() }))
vi.mock('@/services/document-requests', { spy: true })
vi.mock('@/sync/live-hub', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  onHubConnectionStart(start: () => void) {
    hub.starters.add(start)
    return () => hub.starters.delete(start)
  },
}))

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

test('what was deleted reaches the server as soon as it can be reached, also if it was away from the start', async () => {
  const isAway = new NetworkRequestError('AWAY')
  vi.mocked(fetchAllDocuments).mockRejectedValue(isAway)
  vi.mocked(deleteDocument).mockRejectedValue(isAway)
  signOut('eve')
  wishForPlace(['plan'], 'trash')
  signIn('kim')
  await expect.poll(() => getDocumentsFetchStatus(getState())).toBe('failed')
  expect(getDocumentWishes(getState())).toHaveProperty('plan')
  vi.mocked(fetchAllDocuments).mockResolvedValue([])
  vi.mocked(deleteDocument).mockResolvedValue(undefined)
  for (const start of hub.starters) start()
  await expect.poll(() => getDocumentWishes(getState())).toEqual({})
})
