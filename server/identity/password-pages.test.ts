import { createHash } from 'node:crypto'
import { createContext, runInContext } from 'node:vm'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { signIn, startTestServer, TEST_PASSWORD } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

const send = async (path: string, fields?: Record<string, string>) => {
  const response = await fetch(`${server.url}/identity/password${path}`, {
    ...(fields && { method: 'POST', body: new URLSearchParams(fields) }),
  })
  return { status: response.status, page: await response.text() }
}
const links = async () => {
  const mails = await server.db.selectFrom('mails').selectAll().execute()
  return [...JSON.stringify(mails).matchAll(/identity\/password(\/[\w-]+)/g)].map(([, link = '']) => link)
}

it('lets whoever has the mails choose a new password, once, and ends all sessions', async () => {
  const ann = await server.register('ann')
  // Whoever has got in somehow would like to keep the account.
  await ann('POST', '/identity/api/v2/profile', { email: 'thief@test.example' })
  const known = await send('', { email: 'ANN@test.example' })
  expect(await send('', { email: 'nobody@test.example' })).toEqual(known)
  await expect.poll(links).toHaveLength(1)
  const [link = ''] = await links()
  // Mail programs leave out a hyphen at its end.
  expect(link).toMatch(/^\/[\da-f]+$/)
  expect(await send(link, { password: 'short' })).toMatchObject({ status: 400 })
  expect(await send(link, { password: `${TEST_PASSWORD}!` })).toMatchObject({ status: 200 })
  expect(await send(link, { password: 'another one of mine' })).toMatchObject({ status: 400 })
  expect(await ann('GET', '/api/v1/documents')).toMatchObject({ status: 401 })
  await expect(signIn(server.url, server.settings.clientId, 'ann@test.example', false)).rejects.toThrow()
  const openLinkTo = async (recipient: string) => {
    const mails = server.db.selectFrom('mails').select('text').where('recipient', '=', recipient).orderBy('created')
    return (await fetch(/http\S+/.exec((await mails.executeTakeFirstOrThrow()).text)?.[0] ?? '')).text()
  }
  expect(await openLinkTo('thief@test.example')).toContain('Not confirmed')
  // The new password has confirmed it.
  expect(await openLinkTo('ann@test.example')).toContain('Your address is confirmed')
})

it('leads whoever goes back to a sign-in that is over to the application', async () => {
  const visit = (init: RequestInit) => fetch(`${server.url}/identity/sign-in/over`, { redirect: 'manual', ...init })
  const [back, sent] = [await visit({}), await visit({ method: 'POST', body: new URLSearchParams() })]
  expect([back.status, back.headers.get('location'), sent.status]).toEqual([303, '/', 400])
})

it('lets the browser run what keeps impatient people from sending a form again, until they come back to it', async () => {
  const response = await fetch(`${server.url}/identity/password`)
  const [, script = ''] = /<script>(onsubmit[^<]+)</.exec(await response.text()) ?? []
  const hash = createHash('sha256').update(script).digest('base64')
  expect(response.headers.get('Content-Security-Policy')).toContain(`script-src 'sha256-${hash}'`)

  const button = { disabled: false }
  const page = createContext({ setTimeout: () => undefined })
  runInContext(script, page)
  page.onsubmit?.({ target: { querySelector: () => button } })
  expect(button.disabled).toBe(true)
  page.onpageshow?.()
  expect(button.disabled).toBe(false)
})
