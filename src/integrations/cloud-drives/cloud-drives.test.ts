import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { actAsPage } from '../../../server/testing/page'
import { startStandInDrive } from '../../../server/testing/stand-in-drive'
import { startTestServer } from '../../../server/testing/test-server'

const drive = await startStandInDrive()
const server = await startTestServer(drive.environment)
const { stored, leave } = actAsPage(server)
const { setAuthHooks } = await import('@/services/http-client')
const { getState } = await import('@/core/store/access')
const { authorizeDrive, authorizeDriveHere, receiveConsent } = await import('./authorization')
const { downloadCloudFile } = await import('./cloud-files')
const { disconnectDriveAccount, findUsableAccount, getDriveAccounts } = await import('./connected-accounts')
const { readHandedFiles } = await import('./handed-files')

beforeAll(async () => {
  const ann = await server.register('ann')
  setAuthHooks({ getAuthToken: async () => ann.token ?? '' })
})
afterAll(async () => {
  leave()
  await server.stop()
  await drive.stop()
})

/** The user agrees on the vendor's page, which comes back with a code. */
function consentWindow(answer: (state: string) => string) {
  const location = {
    set href(address: string) {
      const state = new URL(address).searchParams.get('state') ?? ''
      void receiveConsent(new URLSearchParams(answer(state)))
    },
  }
  return { location } as unknown as Window
}

test('an account is connected once its user agrees; its token is kept nowhere', async () => {
  expect(
    await authorizeDrive(
      'dropbox',
      {},
      consentWindow((state) => `error=access_denied&state=${state}`),
    ),
  ).toBeNull()
  const account = await authorizeDrive(
    'dropbox',
    {},
    consentWindow((state) => `code=given&state=${state}`),
  )
  expect(account).toMatchObject({ providerUserId: 'dbid:ann', status: 'Active' })
  expect(await findUsableAccount('dropbox', 'dbid:ann')).toMatchObject({ token: expect.stringMatching(/^token \d$/) })
  expect(JSON.stringify([getState().integrations, ...stored.values()])).not.toContain('token 1')
  await disconnectDriveAccount('dropbox', 'dbid:ann')
  expect(getDriveAccounts('dropbox')(getState())['dbid:ann']?.status).toBe('Disconnected')
  expect(await findUsableAccount('dropbox', 'dbid:ann')).toBeNull()
})

test.each([
  ['code=given', '/integrations/dropbox/open?state=1'],
  ['error=access_denied', '/'],
  ['code=wrong', '/'],
])('who answers "%s" goes on at %s', async (answer, next) => {
  let asked = ''
  const replace = (address: string) => {
    asked = address
  }
  Object.assign(window.location, { replace })
  authorizeDriveHere('dropbox', {}, { pathname: '/integrations/dropbox/open', search: '?state=1' })
  const state = new URL(asked).searchParams.get('state')
  expect(await receiveConsent(new URLSearchParams(`${answer}&state=${state}`))).toBe(next)
})

test('a file that lies with another host is fetched there without the token', async () => {
  const account = await authorizeDrive(
    'dropbox',
    {},
    consentWindow((state) => `code=given&state=${state}`),
  )
  const usable = await findUsableAccount('dropbox', account?.providerUserId ?? '')
  if (!usable) throw new Error('No account')
  const file = { id: 'i', driveId: 'd', name: 'Plan.pdf', mimeType: 'application/pdf' }
  expect(await (await downloadCloudFile('onedrive', usable, file)).text()).toBe(drive.state.file.content)
})

test('a code that nobody here has asked for connects nothing', async () => {
  const requests = vi.spyOn(globalThis, 'fetch')
  await receiveConsent(new URLSearchParams('code=given&state=made-up'))
  expect(requests).not.toHaveBeenCalled()
  requests.mockRestore()
})

const { files: SERVICE } = JSON.parse(drive.environment.DRIVE_ADDRESSES).onedrive
test.each<[string, unknown, unknown]>([
  ['ids', { userId: 'u', ids: ['a', 7] }, { userId: 'u', files: [{ id: 'a' }] }],
  [
    'items',
    { userId: 'u', items: [`${SERVICE}/drives/d%21/items/i`] },
    { userId: 'u', files: [{ id: 'i', driveId: 'd!' }] },
  ],
  ['a stranger’s address', { userId: 'u', items: ['https://evil.example/v1.0/drives/d/items/i'] }, null],
  ['nothing', { userId: 'u', ids: [] }, null],
  ['nobody', { ids: ['a'] }, null],
])('"open with" hands over %s', (_, state, files) => {
  expect(readHandedFiles(JSON.stringify(state))).toEqual(files)
})
