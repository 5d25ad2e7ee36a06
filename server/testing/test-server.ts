import { createHash, randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'kysely'
import { openDatabase } from '../database/database'
import { freePort, type OwnDatabase, startDatabase } from '../database/postgres'
import { startServer } from '../server'
import { readSettings, type Settings } from '../settings'

let postgres: Promise<OwnDatabase> | undefined

/** One PostgreSQL for all test files that a process runs. It ends with the process. */
function sharedPostgres(): Promise<OwnDatabase> {
  if (!postgres) {
    const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
    postgres = startDatabase(folder, { isThrowaway: true })
  }
  return postgres
}

export const TEST_PASSWORD = 'correct horse battery'

interface Tokens {
  readonly access_token: string
  readonly refresh_token: string
  readonly id_token: string
  /** Of the browser in which it happened */
  readonly cookie: string
  readonly signOut: () => Promise<void>
}

interface SignInOptions {
  readonly from?: string
  readonly password?: string | undefined
  /** Of a browser where somebody else is signed in */
  readonly cookie?: string
}

/** Goes through signing in as a browser does. */
export async function signIn(
  url: string,
  clientId: string,
  email: string,
  isNew = true,
  { from, password = TEST_PASSWORD, cookie: former }: SignInOptions = {},
): Promise<Tokens> {
  const cookies = new Map(former?.split('; ').map((line) => line.split(/=(.*)/) as [string, string]))
  const visit = async (address: string, init: RequestInit = {}) => {
    const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
    const response = await fetch(new URL(address, url), {
      redirect: 'manual',
      ...init,
      headers: { ...init.headers, cookie, ...(from && { 'X-Forwarded-For': from }) },
    })
    for (const line of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
      if (value) cookies.set(name, value)
      else cookies.delete(name)
    }
    return response
  }
  const follow = async (response: Response): Promise<string> => {
    const next = response.headers.get('location') ?? ''
    const page = next ? '' : await response.text()
    const [, action] = /<form method="post" action="([^"]+)"/.exec(page) ?? []
    // A page that sends its form by itself
    if (action) {
      const fields = [...page.matchAll(/name="(\w+)" value="([^"]*)"/g)].map(([, name = '', value = '']) => [
        name,
        value,
      ])
      return follow(await visit(action, { method: 'POST', body: new URLSearchParams(fields) }))
    }
    if (next.includes('/signin/callback') || next.includes('/identity/sign-in/')) return next
    if (!next) throw new Error(`${response.status} ${page}`)
    return follow(await visit(next))
  }
  const verifier = randomBytes(32).toString('base64url')
  const returnTo = `${url}/signin/callback`
  const question = new URLSearchParams({
    client_id: clientId,
    redirect_uri: returnTo,
    response_type: 'code',
    scope: 'openid profile quillorypdf offline_access analytics markuplibrary:read markuplibrary:write',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    state: 'given',
    ...(former && { prompt: 'login' }),
  })
  const form = await follow(await visit(`/identity/authorize?${question}`))
  const [, firstName = ''] = /^(\w+)/.exec(email) ?? []
  const fields = { email, password, ...(isNew && { firstName, lastName: 'Test' }) }
  const sent = await visit(`${form}${isNew ? '?register' : ''}`, { method: 'POST', body: new URLSearchParams(fields) })
  const callback = new URL(await follow(sent))
  if (callback.searchParams.get('state') !== 'given') throw new Error('The state was lost.')
  const answer = await fetch(`${url}/identity/token`, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      code: callback.searchParams.get('code') ?? '',
      redirect_uri: returnTo,
      client_id: clientId,
      code_verifier: verifier,
    }),
  })
  const tokens = (await answer.json()) as Partial<Tokens>
  if (!tokens.access_token || !tokens.refresh_token) throw new Error(JSON.stringify(tokens))
  const signOut = async () => {
    const page = await (await visit(`/identity/logout?id_token_hint=${tokens.id_token}`)).text()
    const [, xsrf = ''] = /name="xsrf" value="(\w+)"/.exec(page) ?? []
    await visit('/identity/logout/confirm', { method: 'POST', body: new URLSearchParams({ xsrf, logout: 'yes' }) })
  }
  const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
  return { ...tokens, cookie, signOut } as Tokens
}

interface Answer {
  readonly status: number
  readonly headers: Headers
  // biome-ignore lint/suspicious/noExplicitAny: tests look at whatever comes
  readonly body: any
}

/** Calls the services in somebody's name. */
export function createCaller(url: string, token: string | null) {
  async function call(method: string, path: string, body?: unknown, more: HeadersInit = {}): Promise<Answer> {
    const isForm = body instanceof FormData
    const response = await fetch(`${url}${path}`, {
      method,
      headers: {
        ...more,
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(body !== undefined && !isForm && { 'Content-Type': 'application/json' }),
      },
      ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
    })
    const isJson = method !== 'HEAD' && response.headers.get('Content-Type')?.includes('json')
    return { status: response.status, headers: response.headers, body: isJson ? await response.json() : undefined }
  }
  return Object.assign(call, { token })
}

export type Caller = ReturnType<typeof createCaller>

/** A server with an empty database of its own */
export async function startTestServer(environment: NodeJS.ProcessEnv = {}) {
  const { url } = await sharedPostgres()
  const name = `test_${randomBytes(6).toString('hex')}`
  const admin = await openDatabase(url)
  await sql`create database ${sql.id(name)}`.execute(admin)
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const port = await freePort()
  const settings = readSettings({ PORT: String(port), DATA_FOLDER: folder, ...environment })
  const databaseUrl = url.replace(/postgres$/, name)
  let server = await startServer(settings, databaseUrl)
  const address = settings.publicUrl
  const enter = async (person: string, isNew: boolean) => {
    const tokens = await signIn(address, settings.clientId, `${person}@test.example`, isNew)
    return Object.assign(createCaller(address, tokens.access_token), { tokens })
  }
  /** With all that it had, after a while without an answer */
  async function restart(whileAway: () => Promise<unknown> = async () => undefined, changed: Partial<Settings> = {}) {
    await server.stop()
    await whileAway()
    server = await startServer({ ...settings, ...changed }, databaseUrl)
  }
  return {
    ...server,
    url: address,
    restart,
    /** Gives what sets the server back to what it has now. */
    async backUp() {
      const [own, backup] = [sql.id(name), sql.id(`${name}_backup`)]
      await restart(() => sql`create database ${backup} template ${own}`.execute(admin))
      return () =>
        restart(async () => {
          await sql`drop database ${own}`.execute(admin)
          await sql`alter database ${backup} rename to ${own}`.execute(admin)
        })
    },
    settings,
    databaseUrl,
    guest: createCaller(address, null),
    callerWith: (token: string) => createCaller(address, token),
    register: (person: string) => enter(person, true),
    signInAgain: (person: string) => enter(person, false),
    async stop() {
      await server.stop()
      await admin.destroy()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
