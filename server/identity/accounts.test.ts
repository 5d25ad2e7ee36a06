import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { signIn, startTestServer, TEST_PASSWORD } from '../testing/test-server'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ BEHIND_PROXY: '1', PAGE_ORIGINS: 'capacitor://localhost https://app.example' })
})
afterAll(() => server.stop())

/** Behind a proxy, the server prints its mails. */
const printed = vi.spyOn(console, 'warn')

function linkTo(recipient: string): string {
  const mails = printed.mock.calls.map(String).filter((text) => text.includes(`mail to ${recipient}:`))
  return /http\S+/.exec(mails.at(-1) ?? '')?.[0] ?? ''
}

it('confirms an address by the button on the page that its link shows, also where nobody is signed in', async () => {
  const ann = await server.register('ann')
  const isConfirmed = async () => (await ann('GET', '/identity/userinfo')).body.email_verified
  const link = linkTo('ann@test.example')
  // Programs that look through mails open every link.
  expect(await (await fetch(link)).text()).toContain('<form method="post">')
  expect(await isConfirmed()).toBe(false)
  for (const method of ['POST', 'POST', 'GET'])
    expect(await (await fetch(link, { method })).text()).toContain('Your address is confirmed')
  expect(await isConfirmed()).toBe(true)
})

const press = (link: string, password = TEST_PASSWORD) =>
  fetch(link, { method: 'POST', body: new URLSearchParams({ password }) })

it('leaves an address as it is when the link of an earlier one is opened again', async () => {
  const eve = await server.register('eve')
  const moveTo = async (email: string) => {
    await eve('POST', '/identity/api/v2/profile', { email })
    const link = linkTo(email)
    await press(link)
    return link
  }
  const earlier = await moveTo('eve@old.example')
  await moveTo('eve@new.example')
  expect((await press(earlier)).status).toBe(400)
  expect((await eve('GET', '/identity/userinfo')).body.email).toBe('eve@new.example')
})

it('takes the first of several mails to one address as well as the last', async () => {
  const mia = await server.register('mia')
  const profile = '/identity/api/v2/profile'
  await mia('POST', profile, { secondaryEmail: 'mia@other.example' })
  const first = linkTo('mia@other.example')
  await mia('POST', `${profile}/resend-secondary-email-confirmation`)
  const links = [first, linkTo('mia@other.example')]
  expect(new Set(links).size).toBe(2)
  for (const link of links) expect(await (await press(link)).text()).toContain('Your address is confirmed')
  expect((await mia('GET', profile)).body.secondaryEmailConfirmed).toBe(true)
})

it('gives an account to nobody who got the mail for an address that was typed wrong', async () => {
  const lea = await server.register('lea')
  const type = async (email: string) => {
    await lea('POST', '/identity/api/v2/profile', { email })
    return linkTo(email)
  }
  const wrong = await type('lea@frim.example')
  expect((await press(wrong, 'a guess of mine')).status).toBe(400)
  const right = await type('lea@firm.example')
  expect((await press(wrong)).status).toBe(400)
  expect((await press(right)).status).toBe(200)
  const again = await type('lea@frim.example')
  // The form of the profile still shows the address that holds.
  await type('lea@firm.example')
  expect((await press(again)).status).toBe(400)
  expect((await lea('GET', '/identity/userinfo')).body.email).toBe('lea@firm.example')
})

it('asks anew before somebody signs in with what was their second address', async () => {
  const ida = await server.register('ida')
  const address = 'ida@other.example'
  for (const what of ['secondaryEmail', 'email']) {
    await ida('POST', '/identity/api/v2/profile', { [what]: address })
    const link = linkTo(address)
    expect(await (await fetch(link)).text()).toContain('<form method="post">')
    await press(link)
  }
  expect((await ida('GET', '/identity/userinfo')).body.email).toBe(address)
})

it('keeps all settings that are saved at once, up to a limit for all of them', async () => {
  const ben = await server.register('ben')
  const save = (settings: object) => ben('POST', '/api/v1/users/me/settings', { settings })
  const names = Array.from({ length: 20 }, (_, index) => `setting${index}`)
  await Promise.all(names.map((name) => save({ [name]: true })))
  expect(Object.keys((await ben('GET', '/api/v1/users/me/settings')).body.settings).sort()).toEqual(names.sort())
  const long = 'x'.repeat(200_000)
  expect([(await save({ long })).status, (await save({ longer: long })).status]).toEqual([200, 400])
  expect((await save({ setting0: false })).status).toBe(200)
})

it('signs out whoever chose to, also on a phone, and asks whoever comes by a foreign link', async () => {
  const cleo = await server.register('cleo')
  const { cookie, id_token } = cleo.tokens
  const visit = async (query: string) =>
    (await fetch(`${server.url}/identity/logout${query}`, { headers: { cookie } })).text()
  const confirm = (page: string) => {
    const body = new URLSearchParams({ xsrf: /name="xsrf" value="(\w+)"/.exec(page)?.[1] ?? '', logout: 'yes' })
    return fetch(`${server.url}/identity/logout/confirm`, {
      method: 'POST',
      body,
      headers: { cookie },
      redirect: 'manual',
    })
  }
  expect(await visit('')).not.toContain('submit()')
  expect((await confirm('')).status).toBe(400)
  expect(await cleo('GET', '/api/v1/documents')).toMatchObject({ status: 200 })
  const own = `?id_token_hint=${id_token}&post_logout_redirect_uri=${encodeURIComponent('com-quillory://pdf/')}`
  const page = await visit(own)
  expect(page).toContain('submit()')
  expect((await confirm(page)).headers.get('Location')).toBe('com-quillory://pdf/')
  expect(await cleo('GET', '/api/v1/documents')).toMatchObject({ status: 401 })
})

it('signs in the next person where the last one could only leave without a connection', async () => {
  const ina = await server.register('ina')
  await server.register('jon')
  const next = await signIn(server.url, server.settings.clientId, 'jon@test.example', false, ina.tokens)
  const jon = server.callerWith(next.access_token)
  expect((await jon('GET', '/identity/userinfo')).body.email).toBe('jon@test.example')
  expect((await ina('GET', '/api/v1/documents')).status).toBe(401)
})

it('keeps people signed in who could not renew that while the disk was full', async () => {
  const { refresh_token } = (await server.register('lea')).tokens
  const fields = { grant_type: 'refresh_token', refresh_token, client_id: server.settings.clientId }
  const renew = async () =>
    (await fetch(`${server.url}/identity/token`, { method: 'POST', body: new URLSearchParams(fields) })).status
  const fill = [
    `create function no_room() returns trigger language plpgsql as 'begin raise disk_full; end'`,
    `create trigger no_room before insert on oidc for each row when (new.model = 'RefreshToken') execute function no_room()`,
  ]
  for (const step of fill) await sql.raw(step).execute(server.db)
  expect(await renew()).toBe(500)
  await sql`drop function no_room cascade`.execute(server.db)
  const later = () => sql`update oidc set consumed = consumed - interval '1 hour'`.execute(server.db)
  await later()
  expect(await renew()).toBe(200)
  // From now on, whoever comes with it has stolen it.
  await later()
  expect(await renew()).toBe(400)
})

it('counts wrong passwords for each address, also behind a proxy', async () => {
  const guess = (from: string) => signInFrom(from, 'a wrong one')
  const signInFrom = (from: string, password?: string) =>
    signIn(server.url, server.settings.clientId, 'dan@test.example', false, { from, password })
  await server.register('dan')
  for (let count = 0; count < 10; count++) await expect(guess('192.0.2.1')).rejects.toThrow()
  await expect(signInFrom('192.0.2.1')).rejects.toThrow()
  // Whoever asks can write more in front of what the proxy adds.
  await expect(signInFrom('192.0.2.9, 192.0.2.1')).rejects.toThrow()
  expect(await signInFrom('192.0.2.2')).toBeDefined()
})

it('lets in whoever presses "Create account" twice, and nobody else', async () => {
  await server.register('hal')
  expect(await server.register('hal')).toBeDefined()
  const stranger = signIn(server.url, server.settings.clientId, 'hal@test.example', true, { password: 'another one' })
  await expect(stranger).rejects.toThrow()
})

it('overlooks a zero letter, which can’t be kept, in its forms', async () => {
  const enter = (email: string, isNew: boolean) => signIn(server.url, server.settings.clientId, email, isNew)
  await enter('gus\0@test.example', true)
  expect(await enter('\0gus@test.example', false)).toBeDefined()
})

it('signs in at its public address, whatever a proxy calls the connection', async () => {
  const behind = await startTestServer({ PUBLIC_URL: 'https://plans.example', BEHIND_PROXY: '1' })
  const ask = (path: string, headers: HeadersInit) =>
    fetch(`http://localhost:${behind.settings.port}${path}`, { headers, redirect: 'manual' })
  const question = new URLSearchParams({
    client_id: behind.settings.clientId,
    redirect_uri: 'https://plans.example/signin/callback',
    response_type: 'code',
    scope: 'openid',
    code_challenge: 'x'.repeat(43),
    code_challenge_method: 'S256',
  })
  for (const headers of [[], { 'X-Forwarded-Proto': 'http', 'X-Forwarded-Host': 'inner.example' }]) {
    const known = await (await ask('/.well-known/openid-configuration', headers)).json()
    expect(known.authorization_endpoint).toBe('https://plans.example/identity/authorize')
    const started = await ask(`/identity/authorize?${question}`, headers)
    expect(started.headers.get('Location')).toMatch(/^\/identity\/sign-in/)
    expect(started.headers.get('Set-Cookie')).toContain('secure')
  }
  await behind.stop()
})

it('answers pages of the other origins in its settings, and no others', async () => {
  const ask = async (origin: string) => {
    const headers = { Origin: origin, 'Access-Control-Request-Method': 'PATCH' }
    const response = await fetch(`${server.url}/api/v1/documents`, { method: 'OPTIONS', headers })
    return response.headers.get('Access-Control-Allow-Origin')
  }
  expect([await ask('capacitor://localhost'), await ask('https://other.example')]).toEqual([
    'capacitor://localhost',
    null,
  ])
})

it('tells the other devices of a deleted account that nobody will come back to it', async () => {
  const kim = await server.register('kim')
  const { sub } = (await kim('GET', '/identity/userinfo')).body
  const isDeleted = async () => (await fetch(`${server.url}/api/v1/users/${sub}/deleted`)).json()
  expect(await isDeleted()).toEqual({ isDeleted: false })
  await kim('DELETE', '/api/v1/users/me')
  expect(await isDeleted()).toEqual({ isDeleted: true })
})
