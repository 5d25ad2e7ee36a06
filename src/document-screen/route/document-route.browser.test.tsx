/*
 * Tests in a browser which screen DocumentRoute shows, and when it moves on by itself. `open` puts
 * a record into the store, connects a mocked server if the test gives one, and mounts the route.
 * The tests then settle the server's answers, change the store or emit events, and look at the
 * headings or count the calls. Store and server are shared by the tests, so each document gets a
 * new id and the server is disconnected after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createDeferred } from '@/core/async/calls'
import { ForbiddenError, NetworkRequestError, NotFoundError } from '@/core/errors'
import { getHistory, HistoryRouter, pushLocation } from '@/core/navigation/browser-history'
import { dispatch, getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { type CloudDocuments, setCloudDocuments } from '@/documents/operations/cloud-documents'
import { emitDocumentApvReady, emitDocumentDeleted } from '@/documents/store/document-events'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocument, getDocumentById, setDocumentsFromFetch, updateDocument } from '@/documents/store/documents-slice'
import { headDocument } from '@/services/document-requests'
import { mount } from '@/ui/kit/mount'
import { DocumentRoute } from './document-route'

// With `spy`, the real functions stay in place until a test gives one of them an answer, as is
// done with headDocument below.
vi.mock('@/services/document-requests', { spy: true })

afterEach(() => setCloudDocuments(undefined))

const heading = (name: string) => page.getByRole('heading', { name, exact: true })
const screen = (documentId: string) => (
  <HistoryRouter>
    <DocumentRoute params={{ documentId }} />
  </HistoryRouter>
)

const nothing = async () => undefined
/**
 * Each call succeeds unless the test replaces it, so a test names only what it is about.
 */
const connect = (server: Partial<CloudDocuments>) =>
  setCloudDocuments({ bringUpToDate: nothing, migrate: nothing, fetchWhole: nothing, ...server })

/**
 * Without `fields` the document stays unknown to the store; without `server` nothing is connected.
 * The console is silenced because failed checks are logged there.
 */
function open(fields: Partial<DocumentRecord> | undefined, server?: Partial<CloudDocuments>) {
  vi.spyOn(console, 'error').mockReturnValue()
  const id = newId()
  if (fields) addDocument({ id, title: 'Plan', ...fields })
  if (server) connect(server)
  return { id, draw: mount(screen(id)) }
}

const failing = (failure: Error) => ({ bringUpToDate: () => Promise.reject(failure) })

// Versions are measured against 3, the newest one known, so 4 is too new. The refused document has
// the same heading as the missing one because both reasons share their title. The withdrawn one is
// never asked about: its record alone decides.
test.each<[string, Partial<DocumentRecord> | undefined, Partial<CloudDocuments> | undefined, string]>([
  ['unknown here, without a server', undefined, undefined, 'We can’t find this document'],
  ['unknown to the server', undefined, failing(new NotFoundError('A', '')), 'We can’t find this document'],
  ['refused', { isCloud: true, apv: 3 }, failing(new ForbiddenError('A', '')), 'We can’t find this document'],
  ['withdrawn', { isCloud: true, apv: 3, accessRevoked: true }, {}, 'Document unavailable'],
  ['made by a newer version', { isCloud: true, apv: 4 }, {}, 'Update required to view document'],
  ['out of reach', { isCloud: true, apv: 3 }, failing(new Error('offline')), 'Could not open this document'],
])('a document that is %s says so', async (_name, fields, server, text) => {
  open(fields, server)
  await expect.element(heading(text)).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Close and return to dashboard' })).toBeVisible()
})

test('an old document waits until the server has brought it up to date; a failure ends that, and can be tried again', async () => {
  // The first attempt fails and brings up "Try again". The second succeeds, yet the migrating
  // screen stays until the event about the version arrives.
  const migrate = vi.fn<CloudDocuments['migrate']>().mockRejectedValueOnce(new Error('busy')).mockResolvedValue()
  const { id } = open({ isCloud: true, apv: 2 }, { migrate })
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(heading('This document is being migrated')).toBeVisible()
  updateDocument(id, (document) => ({ ...document, apv: 3 }))
  emitDocumentApvReady({ documentId: id })()
  await expect.element(heading('This document is being migrated')).not.toBeInTheDocument()
  // The route listens for this event and sets the failure itself, without looking at the record.
  emitDocumentDeleted({ documentId: id })()
  await expect.element(heading('We can’t find this document')).toBeVisible()
})

test('a document whose connection was lost says so, and opens by itself once the server answers', async () => {
  // Only the first call fails, and as a network error, which is the kind that makes the route wait
  // for the server.
  const bringUpToDate = vi.fn<CloudDocuments['bringUpToDate']>().mockRejectedValueOnce(new NetworkRequestError('A'))
  open({ isCloud: true, apv: 3, hasRemoteResources: true }, { bringUpToDate })
  await expect.element(page.getByText('The connection to the server was lost.')).toBeVisible()
  // Nothing is asked again before headDocument has its answer; the second call then comes without
  // a click.
  expect(bringUpToDate).toHaveBeenCalledOnce()
  vi.mocked(headDocument).mockResolvedValue({ status: 200, headers: {} })
  await vi.waitFor(() => expect(bringUpToDate).toHaveBeenCalledTimes(2))
})

test.each<[string, Partial<DocumentRecord> | undefined, string]>([
  ['was refused', undefined, 'We can’t find this document'],
  ['was withdrawn', { isCloud: true, apv: 3, accessRevoked: true }, 'Document unavailable'],
])('a document that %s opens by itself as soon as somebody is let in', async (_name, fields, text) => {
  dispatch('authTokenSet', 'token')
  const bringUpToDate = vi.fn<CloudDocuments['bringUpToDate']>().mockResolvedValue()
  // Only the document without a record is asked about at first, so only that case needs a refusal.
  // The withdrawn one settles without a call.
  if (!fields) bringUpToDate.mockRejectedValueOnce(new ForbiddenError('A', ''))
  const { id } = open(fields, { bringUpToDate })
  await expect.element(heading(text)).toBeVisible()
  // Forgets the earlier calls, so that the count below covers only what the list sets off.
  bringUpToDate.mockClear()
  // The owner has said yes: the document is in the server's list.
  setDocumentsFromFetch([{ id, title: 'Plan', isCloud: true, apv: 3 }])
  // The two cases get here differently: a record that appears makes the route retry, while a
  // withdrawal that ends makes the check run again. Either way there must be one call, not two.
  await vi.waitFor(() => expect(bringUpToDate).toHaveBeenCalledExactlyOnceWith(id))
  await expect.element(heading(text)).not.toBeInTheDocument()
})

test('a document of the server is fetched as soon as the page is connected, which comes after the first screen', async () => {
  dispatch('authTokenSet', 'token')
  // Being signed in is enough for the check to start as "checking", but with no server connected
  // it can only wait.
  const { id } = open({ isCloud: true, apv: 3 })
  const bringUpToDate = vi.fn<CloudDocuments['bringUpToDate']>().mockResolvedValue()
  connect({ bringUpToDate })
  await vi.waitFor(() => expect(bringUpToDate).toHaveBeenCalledExactlyOnceWith(id))
  // The token lies in the shared store and would leave the next test signed in.
  dispatch('authTokenSet', null)
})

test('what the server says of a document that was left is not said of the next one', async () => {
  const answer = createDeferred()
  const { draw } = open({ isCloud: true, apv: 3 }, { bringUpToDate: () => answer.promise })
  const next = newId()
  addDocument({ id: next, title: 'Next', isCloud: true, apv: 3, hasRemoteResources: true })
  // Connected before the switch, so the next document gets its answer at once while the first call
  // is still waiting.
  connect({})
  draw(screen(next))
  // The refusal comes only now, when the next document is already shown.
  answer.reject(new NotFoundError('A', ''))
  await expect.element(page.getByRole('navigation', { name: 'Document' })).toBeVisible()
  expect([heading('We can’t find this document').query(), getDocumentById(next)(getState())?.title]).toEqual([
    null,
    'Next',
  ])
})

test('a guest who comes back without having signed in isn’t sent there again', async () => {
  const { id } = open({})
  // Only the parameters about uploading have to go; the page stays in the address.
  pushLocation(`/?uploadToCloud=${id}&shareDocument=true&page=2`)
  await vi.waitFor(() => expect(getHistory().location.search).toBe('?page=2'))
})
