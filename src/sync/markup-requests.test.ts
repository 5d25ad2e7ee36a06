import { afterAll, expect, test } from 'vitest'
import { normalizeAnnotation } from '@/annotations/records'
import { makePageKey } from '@/core/values/document-keys'
import { upload } from '../../server/testing/documents'
import { startTestServer } from '../../server/testing/test-server'

const server = await startTestServer()
Object.assign(globalThis, { customEnv: { apiUrl: `${server.url}/api/v1` } })
const { setAuthHooks } = await import('@/services/http-client')
const { buildCommandBatch } = await import('./server-annotations/outgoing-commands')
const { postBulkAnnotationCommands, postPageCommands } = await import('./markup-requests')

afterAll(() => server.stop())

test('the server takes what is written here, by the page and by the document', async () => {
  const ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token })
  const place = await upload(ann)
  const pageKey = makePageKey({ pageId: place.page, documentKey: { documentId: place.id } })
  const line = normalizeAnnotation({ type: 'line', id: 'line', layerId: 'personal' })
  const add = await buildCommandBatch(pageKey, [{ id: 'first', type: 'add', annotation: line }])
  const accepted = { cmdId: 'first', isSuccess: true, annotId: 'line', layerId: 'personal' }
  expect(await postPageCommands(pageKey, add)).toEqual([accepted])

  const changes = await buildCommandBatch(pageKey, [
    { type: 'update', annotation: { ...line, subject: 'Door', revision: 2 }, expectsRevision: true },
    { type: 'update', annotation: { ...line, subject: 'Window', revision: 2 }, expectsRevision: true },
    { type: 'del', annotation: line },
  ])
  expect(await postBulkAnnotationCommands(pageKey, { [place.page]: changes })).toMatchObject({
    [place.page]: [
      { isSuccess: true },
      { isSuccess: false, errorCode: 'Stale', stored: { currentRevision: 2, annotation: { subject: 'Door' } } },
      { isSuccess: true },
    ],
  })
})
