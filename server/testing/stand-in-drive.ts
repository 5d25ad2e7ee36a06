import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

/** Answers as one of the drives does, as far as this server asks. */
export async function startStandInDrive() {
  const state = {
    file: { rev: '1', modified: new Date(0).toISOString(), content: 'as it was' },
    tokens: 0,
    isRevoked: false,
    isReadOnly: false,
  }
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const body = Buffer.concat(chunks).toString()
    const answer = (value: unknown, status = 200) => response.writeHead(status).end(JSON.stringify(value))
    const { pathname } = new URL(request.url ?? '', 'http://drive')
    if (pathname === '/token') {
      const form = new URLSearchParams(body)
      if (form.get('code') === 'wrong' || state.isRevoked) return answer({ error: 'invalid_grant' }, 400)
      state.tokens++
      return answer({
        access_token: `token ${state.tokens}`,
        expires_in: 60,
        ...(form.get('code') && { refresh_token: 'refresh' }),
      })
    }
    if (request.headers.authorization !== `Bearer token ${state.tokens}`) return answer({}, 401)
    const version = { rev: state.file.rev, server_modified: state.file.modified }
    if (pathname === '/users/get_current_account')
      return answer({ account_id: 'dbid:ann', email: 'Ann@Drive.example', name: { display_name: 'Ann' } })
    if (pathname === '/files/get_metadata') return answer({ ...version, sharing_info: { read_only: state.isReadOnly } })
    if (state.isReadOnly) return answer({}, 403)
    state.file = { rev: `${Number(state.file.rev) + 1}`, modified: new Date().toISOString(), content: body }
    return answer({ rev: state.file.rev, server_modified: state.file.modified })
  })
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve))
  const url = `http://localhost:${(server.address() as AddressInfo).port}`
  return {
    state,
    environment: {
      DROPBOX_CLIENT_ID: 'quillory',
      DROPBOX_SECRET: 'secret',
      DRIVE_ADDRESSES: JSON.stringify({ dropbox: { token: `${url}/token`, files: url, content: url } }),
    },
    stop: () => new Promise((resolve) => server.close(resolve)),
  }
}
