import { afterAll, beforeAll, expect, test } from 'vitest'
import { upload } from '../../../server/testing/documents'
import { actAsPage } from '../../../server/testing/page'
import { startStandInDrive } from '../../../server/testing/stand-in-drive'
import { type Caller, startTestServer } from '../../../server/testing/test-server'

const drive = await startStandInDrive()
const server = await startTestServer(drive.environment)
const { leave } = actAsPage(server)
const { DOCUMENT_STATUS } = await import('@/documents/store/document-records')
const { findDocument, addDocument } = await import('@/documents/store/documents-slice')
const { receiveConsent } = await import('@/integrations/cloud-drives/authorization')
const { setAuthHooks } = await import('@/services/http-client')
const { reauthorizeFileSource } = await import('./write-back')

let ann: Caller
let answer = 'code=given'
beforeAll(async () => {
  ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
  const location = {
    set href(address: string) {
      const state = new URL(address).searchParams.get('state')
      void receiveConsent(new URLSearchParams(`${answer}&state=${state}`))
    },
  }
  Object.assign(window, { open: () => ({ location }), screen: { width: 1000, height: 1000 } })
})
afterAll(async () => {
  leave()
  await server.stop()
  await drive.stop()
})

test('only the person whose file it is can sign in to its drive again; who refuses ends its syncing', async () => {
  const { id } = await upload(ann)
  const fileSource = { name: 'Dropbox', id: 'id:plan', sourceUserId: 'dbid:ann', syncEnabled: true }
  await server.db
    .updateTable('documents')
    .set({ source: JSON.stringify(fileSource) })
    .where('id', '=', id)
    .execute()
  addDocument({ id, title: 'Plan', isCloud: true, ownerId: 'ann', fileSource })
  const signIn = async () => {
    const isDone = await reauthorizeFileSource(id)
    const { status, fileSource: source } = findDocument(id) ?? {}
    return [isDone, status, source?.syncEnabled]
  }
  drive.state.account = 'ben'
  expect(await signIn()).toEqual([false, DOCUMENT_STATUS.incorrectAccount, true])
  drive.state.account = 'ann'
  expect(await signIn()).toEqual([true, 0, true])
  answer = 'error=access_denied'
  expect(await signIn()).toEqual([false, 0, false])
})
