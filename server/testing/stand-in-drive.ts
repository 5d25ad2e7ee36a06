import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { ONE_PAGE } from './documents'

/** Any page may ask a drive. */
const FOR_PAGES = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, content-type, dropbox-api-arg',
}

/** The vendors' pickers: whatever is in the drive is chosen at once. */
const PICKER = `
  window.Dropbox = {
    isBrowserSupported: () => true,
    choose: ({ success }) => success([{ id: 'id:plan', link: 'https://drive.example/plan.pdf' }]),
  }
  window.OneDrive = {
    open: ({ success }) => success({ value: [{ id: 'plan', parentReference: { driveId: 'library' } }] }),
  }`

const LIBRARY_FILE = {
  id: 'plan',
  name: 'Library.pdf',
  file: { mimeType: 'application/pdf' },
  parentReference: { driveId: 'library', driveType: 'documentLibrary' },
}

/** Answers as one of the drives does, as far as the server and the page ask, and as the files of another one. */
export async function startStandInDrive() {
  const state = {
    /** Who agrees on its consent page, or has agreed last */
    account: 'ann',
    isRefusing: false,
    file: { rev: '1', modified: new Date(0).toISOString(), content: ONE_PAGE, owner: undefined as string | undefined },
    tokens: 0,
    isRevoked: false,
    /** Something on the way answers in its place. */
    isShadowed: false,
    /** What happens right after somebody has looked at the file, or while a token is renewed */
    meanwhile: {} as { looking?: () => unknown; renewing?: () => unknown },
    isReadOnly: false,
  }
  const happen = async (when: keyof typeof state.meanwhile) => {
    const { [when]: act, ...others } = state.meanwhile
    state.meanwhile = others
    await act?.()
  }
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const body = Buffer.concat(chunks).toString()
    const send = (text: string, status = 200) => response.writeHead(status, FOR_PAGES).end(text)
    const answer = (value: unknown, status?: number) => send(JSON.stringify(value), status)
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://drive')
    if (request.method === 'OPTIONS') return send('')
    if (pathname === '/authorize') {
      const consent = new URLSearchParams({ state: searchParams.get('state') ?? '' })
      consent.set(...((state.isRefusing ? ['error', 'access_denied'] : ['code', 'given']) as [string, string]))
      return response.writeHead(302, { Location: `${searchParams.get('redirect_uri')}?${consent}` }).end()
    }
    if (pathname === '/picker.js') return response.writeHead(200, { 'Content-Type': 'text/javascript' }).end(PICKER)
    if (pathname === '/token') {
      if (state.isShadowed) return send('<h1>Sign in to this network</h1>', 403)
      const form = new URLSearchParams(body)
      if (form.get('grant_type') === 'refresh_token') await happen('renewing')
      if (form.get('code') === 'wrong' || state.isRevoked) return answer({ error: 'invalid_grant' }, 400)
      state.tokens++
      return answer({
        access_token: `token ${state.tokens}`,
        expires_in: 60,
        ...(form.get('code') && { refresh_token: 'refresh' }),
      })
    }
    // The host of the files takes nobody's token.
    if (pathname === '/storage') return request.headers.authorization ? answer({}, 400) : send(state.file.content)
    if (!request.headers.authorization?.startsWith('Bearer token ')) return answer({}, 401)
    // The second vendor's account has no drive of its own, only the files of its company.
    if (pathname === '/me') return answer({ id: 'ann', mail: 'ann@company.example', displayName: 'Ann' })
    if (pathname === '/me/drive') return answer({}, 404)
    if (pathname === '/sites/root') return answer({ webUrl: 'https://company.example/' })
    if (pathname.endsWith('/createUploadSession')) return answer({ uploadUrl: `${url}/storage` })
    if (pathname.startsWith('/drives/'))
      return answer({ ...LIBRARY_FILE, '@microsoft.graph.downloadUrl': `${url}/storage` })
    const { account, file } = state
    const name = `${account.charAt(0).toUpperCase()}${account.slice(1)}`
    if (pathname === '/users/get_current_account')
      return answer({ account_id: `dbid:${account}`, email: `${name}@Drive.example`, name: { display_name: name } })
    if (file.owner && file.owner !== account) return answer({ error_summary: 'path/not_found/..' }, 409)
    if (pathname === '/files/get_metadata') {
      await happen('looking')
      return answer({
        name: 'Plan.pdf',
        size: file.content.length,
        rev: file.rev,
        server_modified: file.modified,
        sharing_info: { read_only: state.isReadOnly },
      })
    }
    if (pathname === '/files/download') return send(file.content)
    if (state.isReadOnly) return answer({}, 403)
    const { mode } = JSON.parse(String(request.headers['dropbox-api-arg'] ?? '{}'))
    if (mode?.update && mode.update !== file.rev) return answer({ error_summary: 'path/conflict/file/..' }, 409)
    state.file = { ...file, rev: `${Number(file.rev) + 1}`, modified: new Date().toISOString(), content: body }
    return answer({ rev: state.file.rev, server_modified: state.file.modified })
  })
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve))
  const url = `http://localhost:${(server.address() as AddressInfo).port}`
  const addresses = { authorize: `${url}/authorize`, token: `${url}/token`, files: url, picker: `${url}/picker.js` }
  return {
    state,
    environment: {
      DROPBOX_CLIENT_ID: 'quillory',
      DROPBOX_SECRET: 'secret',
      DRIVE_ADDRESSES: JSON.stringify({ dropbox: { ...addresses, content: url }, onedrive: addresses }),
    },
    stop: () => new Promise((resolve) => server.close(resolve)),
  }
}
