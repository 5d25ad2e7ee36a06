import { afterAll, beforeAll, expect, test } from 'vitest'
import { upload } from '../../../server/testing/documents'
import { actAsPage } from '../../../server/testing/page'
import { startStandInDrive } from '../../../server/testing/stand-in-drive'
import { type Caller, startTestServer } from '../../../server/testing/test-server'

const drive = await startStandInDrive()
const server = await startTestServer(drive.environment)
const { leave } = actAsPage(server)
const { HttpError } = await import('@/core/errors')
const { getState } = await import('@/core/store/access')
const { getCurrentUserId } = await import('@/core/user/current-user')
const { DOCUMENT_STATUS } = await import('@/documents/store/document-records')
const { findDocument, setDocument } = await import('@/documents/store/documents-slice')
const { receiveConsent } = await import('@/integrations/cloud-drives/authorization')
const { setAuthHooks } = await import('@/services/http-client')
const { handleExternalSyncError, reauthorizeFileSource } = await import('./write-back')

let ann: Caller
beforeAll(async () => {
  ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
  // Whoever it is agrees at once.
  const location = {
    set href(address: string) {
      const state = new URL(address).searchParams.get('state')
      void receiveConsent(new URLSearchParams(`code=given&state=${state}`))
    },
  }
  Object.assign(window, { open: () => ({ location }), screen: { width: 1000, height: 1000 } })
})
afterAll(async () => {
  leave()
  await server.stop()
  await drive.stop()
})

test('a document whose drive wants a new sign-in rests until the right person has signed in', async () => {
  const { id } = await upload(ann)
  const fileSource = { name: 'Dropbox', id: 'id:plan', sourceUserId: 'dbid:ann', syncEnabled: true }
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(fileSource) })
    .where('id', '=', id)
    .execute()
  setDocument({ id, title: 'Plan', isCloud: true, ownerId: getCurrentUserId(getState()), fileSource })
  const isSynced = async () => {
    const documents = server.db.selectFrom('documents').select('source').where('id', '=', id)
    return (await documents.executeTakeFirst())?.source?.syncEnabled
  }

  const body = JSON.stringify({ errors: [{ errorMessage: 'NoValidAccessToken' }] })
  await handleExternalSyncError(new HttpError(400, 'Bad Request', body), id)
  expect(await isSynced()).toBe(false)

  drive.state.account = 'ben'
  expect(await reauthorizeFileSource(id)).toBe(false)
  expect([findDocument(id)?.status, await isSynced()]).toEqual([DOCUMENT_STATUS.incorrectAccount, false])

  drive.state.account = 'ann'
  expect(await reauthorizeFileSource(id)).toBe(true)
  expect([findDocument(id)?.status, await isSynced()]).toEqual([0, true])
})
