import { beforeEach, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { answerRequests, refusal } from '@/services/fake-server'
import { getMessagesList } from '@/ui/toasts/toasts-slice'
import { getDocumentWishes } from '../store/document-wishes'
import { addDocuments, findDocument } from '../store/documents-slice'
import { updateDocumentTagsAction } from './document-edits'
import { fetchDocumentAction } from './document-fetching'
import { deleteDocumentsAction, deleteDocumentsPermanentlyAction, restoreDocumentsAction } from './trash'
import { sendDocumentWishes } from './wish-sender'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const ids = Array.from({ length: 120 }, (_, index) => `d${index}`)
let requests: string[]
let answer: (request: string) => unknown

const isInTrash = (id: string) => Boolean(findDocument(id)?.deletedAt)
const changes = () => requests.filter((request) => !request.startsWith('GET'))

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  requests = []
  answer = () => null
  answerRequests((request, body) => {
    requests.push(body ? `${request} ${JSON.stringify(body)}` : request)
    return request.startsWith('GET') ? refusal(503) : answer(request)
  })
  setCurrentUser({ id: 'ann', email: 'ann@example.com' })
  addDocuments(ids.map((id) => ({ id, title: id, isCloud: true, ownerId: 'ann', tags: [] })))
})

// First, for whatever else fails waits for the same moment.
test('what failed goes on by itself, though no new connection tells of the network', async () => {
  vi.useFakeTimers()
  const told: string[] = []
  const stopListening = store.subscribe(() => void told.push(...getMessagesList(getState())))
  answer = () => refusal(502)
  await deleteDocumentsAction(ids)
  stopListening()
  // It would come and go with each try.
  expect(told).toEqual([])
  expect(getDocumentWishes(getState())).toHaveProperty('d1')
  answer = () => null
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  await vi.waitFor(() => expect(getDocumentWishes(getState())).toEqual({}))
})

test('what the line breaks off goes on later, and only that', async () => {
  answer = () => (changes().length > 70 ? refusal(502) : null)
  expect((await deleteDocumentsAction(ids)).failures).toEqual([])
  expect(ids.every(isInTrash)).toBe(true)
  const left = Object.keys(getDocumentWishes(getState()))
  expect(left).toHaveLength(50)

  requests = []
  answer = () => null
  await sendDocumentWishes()
  expect(changes().toSorted()).toEqual(left.map((id) => `DELETE documents/${id}`).toSorted())
  expect(getDocumentWishes(getState())).toEqual({})
})

test('the last wish holds, and what is refused comes back', async () => {
  answer = () => refusal(502)
  await deleteDocumentsAction(['d1', 'd2'])
  await restoreDocumentsAction(['d1'])
  answer = (request) => (request.includes('d2') ? refusal(403) : null)
  requests = []
  await deleteDocumentsAction(['d3'])
  expect(changes().toSorted()).toEqual(['DELETE documents/d2', 'DELETE documents/d3', 'POST documents/d1/restore'])
  expect(['d1', 'd3'].map(isInTrash)).toEqual([false, true])
})

test('only what was shown is deleted for good', async () => {
  await deleteDocumentsAction(['d1', 'd2'])
  requests = []
  await deleteDocumentsPermanentlyAction(['d1'])
  expect(changes()).toEqual(['POST documents/deleted/empty {"documentIds":["d1"]}'])
  expect([findDocument('d1'), isInTrash('d2')]).toEqual([null, true])
})

test('what was deleted without a connection and then for good is gone on the server, too', async () => {
  answer = () => refusal(502)
  await deleteDocumentsAction(['d1'])
  await deleteDocumentsPermanentlyAction(['d1'])
  requests = []
  answer = () => null
  await sendDocumentWishes()
  expect(changes()).toEqual(['DELETE documents/d1', 'POST documents/deleted/empty {"documentIds":["d1"]}'])
})

test('other windows, which have copies, do nothing of it again', async () => {
  const dispatched = vi.spyOn(store, 'dispatch')
  await deleteDocumentsAction(['d1'])
  const told = dispatched.mock.calls.map(([action]) => action).filter(({ type }) => type?.startsWith('documentWishes/'))
  for (const action of told) store.dispatch({ ...structuredClone(action), isFromBroadcast: true })
  expect(getDocumentWishes(getState())).toEqual({})
})

test('tags that are given without a connection are sent with the next one', async () => {
  answer = () => refusal(502)
  await updateDocumentTagsAction(['d1'], ['new', 'wrong'], [])
  await updateDocumentTagsAction(['d1'], ['more'], ['wrong'])
  expect(findDocument('d1')?.tags).toEqual(['more', 'new'])
  requests = []
  answer = () => null
  await sendDocumentWishes()
  expect(changes()).toEqual(['POST documents/d1/tags {"AddTags":["new","more"],"RemoveTags":["wrong"]}'])
})

test('tags on their way stay when the document is fetched meanwhile', async () => {
  const tags: string[] = []
  let fetched: Promise<void> | undefined
  answerRequests(async (request, body) => {
    if (request.startsWith('GET'))
      return {
        document: { id: 'd1', title: 'd1', ownerId: 'ann', role: 'Owner', version: 1, tags: [...tags], pages: [] },
      }
    fetched = fetchDocumentAction({ documentId: 'd1' })
    await new Promise((resolve) => setTimeout(resolve))
    tags.push(...(body as { AddTags: string[] }).AddTags)
    return null
  })
  await updateDocumentTagsAction(['d1'], ['red'], [])
  await fetched
  expect(findDocument('d1')?.tags).toEqual(['red'])
})
