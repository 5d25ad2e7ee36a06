import { expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { answerRequests, refusal } from '@/services/fake-server'
import {
  addDocument,
  addDocuments,
  changeDocument,
  findDocument,
  getDeletedDocuments,
  getDocumentEntries,
  getDocumentsFetchStatus,
  markDocumentsDeleted,
  restoreDeletedDocuments,
  setDocumentFromFetch,
} from '../store/documents-slice'
import { addPages, changePages, deletePages, getDocumentPages } from '../store/pages-slice'
import { fetchDocumentAction, fetchDocumentsAction } from './document-fetching'
import { purgeDocuments } from './local-removal'
import { fetchDeletedDocumentsAction } from './trash'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const onServer = (id: string, title = id) => ({ id, title, ownerId: 'ada', role: 'Owner', version: 1 })

test('what happens to documents while the list is on its way is newer than the list', async () => {
  setCurrentUser({ id: 'ada' })
  for (const id of ['plan', 'deleted', 'gone'])
    addDocument({ id, title: id, isCloud: true, version: 1, cloudVersion: 1 })
  addDocument({ id: 'sent', title: 'On its way there', isUploading: true })
  answerRequests(() => {
    changeDocument('plan', { title: 'Ground floor', tags: ['Harbour'] })
    purgeDocuments(['deleted'])
    setDocumentFromFetch({ document: { id: 'linked', title: 'Opened by a link', isCloud: true }, pages: [] })
    return { documents: ['plan', 'deleted', 'sent', 'new'].map((id) => onServer(id)) }
  })
  await fetchDocumentsAction()
  expect(Object.keys(getDocumentEntries(getState())).toSorted()).toEqual(['linked', 'new', 'plan', 'sent'])
  expect(findDocument('plan')).toMatchObject({ title: 'Ground floor', tags: ['Harbour'], role: 'owner' })
  expect(findDocument('sent')).toEqual({ id: 'sent', title: 'On its way there', isUploading: true })

  answerRequests(() => {
    changeDocument('plan', { title: 'First floor' })
    return { document: { ...onServer('plan', 'Ground floor'), apv: 3, pages: [] } }
  })
  await fetchDocumentAction({ documentId: 'plan' })
  expect(findDocument('plan')).toMatchObject({ title: 'First floor', apv: 3 })
})

test('the trash that arrives before the end of a long list stays the trash', async () => {
  setCurrentUser({ id: 'ada', email: 'ada@example.com' })
  const deletedAt = '2026-01-02T03:04:05Z'
  addDocuments([
    { id: 'put back elsewhere', isCloud: true, deletedAt: 5 },
    { id: 'put back here', isCloud: true, deletedAt: 5 },
    { id: 'put back and heard of', isCloud: true, deletedAt: 5 },
    { id: 'deleted elsewhere', isCloud: true },
    { id: 'deleted here', isCloud: true },
  ])
  answerRequests(async (request) => {
    if (request === 'GET documents/deleted')
      return {
        documents: [
          { ...onServer('old'), deletedUtc: deletedAt },
          { ...onServer('put back here'), deletedUtc: deletedAt },
        ],
      }
    if (request !== 'GET documents') return null
    restoreDeletedDocuments(['put back and heard of'])
    await fetchDeletedDocumentsAction()
    restoreDeletedDocuments(['put back here'])
    changeDocument('deleted elsewhere', { deletedAt: 5 })
    markDocumentsDeleted(['deleted here'], Date.now())
    return { documents: ['put back elsewhere', 'deleted elsewhere', 'deleted here'].map((id) => onServer(id)) }
  })
  await fetchDocumentsAction({ force: true })
  const idsOf = (documents: readonly { readonly id: string }[]) => documents.map(({ id }) => id).toSorted()
  expect(idsOf(getDeletedDocuments(getState()))).toEqual(['deleted elsewhere', 'deleted here', 'old'])
  expect(
    idsOf(Object.values(getDocumentEntries(getState())).filter((document) => !document.deletedAt && document.isCloud)),
  ).toEqual(['put back and heard of', 'put back elsewhere', 'put back here'])
})

test('a list that could not be fetched is asked for again, without a word', async () => {
  vi.useFakeTimers()
  answerRequests(() => refusal(500))
  await fetchDocumentsAction({ force: true })
  expect(getDocumentsFetchStatus(getState())).toBe('failed')
  answerRequests(() => ({ documents: [onServer('new', 'There again')] }))
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  await vi.waitFor(() => expect(findDocument('new')).toMatchObject({ title: 'There again' }))
})

test('pages that come, change and go while a document is fetched stay so', async () => {
  const page = (id: string, index: number) => ({ id, index, cropBounds: [0, 9, 9, 0], rotation: 0, revision: 1 })
  const answer = { document: { id: 'doc', pages: [page('a', 0), page('b', 1024), page('c', 2048)] } }
  answerRequests(() => answer)
  await fetchDocumentAction({ documentId: 'doc' })
  answerRequests(() => {
    addPages('doc', [{ id: 'x', index: 0, order: 512 }])
    changePages('doc', { c: { order: -1 } })
    deletePages('doc', ['a'])
    return answer
  })
  await fetchDocumentAction({ documentId: 'doc' })
  const shown = getDocumentPages('doc')(getState()).map(({ id, index }) => `${id}${index}`)
  expect(shown).toEqual(['c0', 'x1', 'b2'])
})
