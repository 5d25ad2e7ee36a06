import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { freePort } from './database/postgres'
import { post, upload } from './testing/documents'
import { type Caller, createCaller, startTestServer } from './testing/test-server'

// A process of its own, beside the same database: here, what nobody catches would end the tests instead.
let server: Awaited<ReturnType<typeof startTestServer>>
let child: ChildProcess
let port: number
let ann: Caller
let place: Awaited<ReturnType<typeof upload>>
beforeAll(async () => {
  server = await startTestServer()
  port = await freePort()
  const { dataFolder, publicUrl } = server.settings
  child = spawn(process.execPath, ['build/server/main.js'], {
    env: {
      ...process.env,
      PORT: String(port),
      PUBLIC_URL: publicUrl,
      DATA_FOLDER: dataFolder,
      DATABASE_URL: server.databaseUrl,
    },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  await once(child, 'message')
  ann = createCaller(`http://localhost:${port}`, (await server.register('ann')).token)
  place = await upload(ann)
})
afterAll(async () => {
  child.kill()
  await server.stop()
})

/** Writes to the server what no browser would, and gives its first answer. */
async function write(text: string): Promise<string> {
  const socket = await open(text)
  const answers = [once(socket, 'data').then(String), once(socket, 'close').then(() => '')]
  const answer = await Promise.race(answers).catch(() => '')
  socket.destroy()
  return answer
}

async function open(text: string): Promise<Socket> {
  const socket = connect(port, 'localhost')
  socket.on('error', () => undefined)
  await once(socket, 'connect')
  socket.write(text)
  return socket
}

/** The connection breaks right after these words. */
async function breakOff(text: string, after = 0): Promise<void> {
  const socket = await open(text)
  for (let got = 0; got < after; ) got += String((await once(socket, 'data'))[0]).length
  socket.resetAndDestroy()
}

const HUB = '/api/v1/notification-hub/connection'
const UPGRADE =
  'Host: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: MDEyMzQ1Njc4OTAxMjM0NQ==\r\n\r\n'
const FORM = 'Content-Type: multipart/form-data; boundary=b\r\n'
const PART = '--b\r\nContent-Disposition: form-data; name="file"; filename="a.pdf"\r\n\r\n%PDF-1.7'
const formTo = (path: string, length: number) =>
  `POST ${path} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${ann.token}\r\n${FORM}Content-Length: ${length}\r\n\r\n${PART}`

it.each<[string, () => Promise<unknown>]>([
  ['an upgrade for no address', async () => expect(await write(`GET // HTTP/1.1\r\n${UPGRADE}`)).toMatch(/ 404 /)],
  ['a refused upgrade that breaks off', () => breakOff(`GET ${HUB} HTTP/1.1\r\n${UPGRADE}`)],
  ['an address that is none', () => write('GET http://[/%E0%A4%A HTTP/1.1\r\nHost: [\r\n\r\n')],
  ['a sign-in address that is none', () => write('GET /identity/authorize?%E0%A4%A HTTP/1.1\r\nHost: [\r\n\r\n')],
  ...['/api/v1/documents/convert/public', '/api/v1/resources/a'].flatMap((path): [string, () => Promise<unknown>][] => [
    [`a form without an end (${path})`, async () => expect(await write(formTo(path, PART.length))).toMatch(/ 400 /)],
    [`an upload that breaks off (${path})`, () => breakOff(formTo(path, 1_000_000))],
  ]),
  [
    'a download that breaks off',
    async () => {
      const form = new FormData()
      form.set('file', new Blob([new Uint8Array([0x89, 0x50, 0x4e, 0x47]), new Uint8Array(20_000_000)]), 'a.png')
      await ann('POST', '/api/v1/resources/large', form)
      const { pathname, search } = new URL((await ann('GET', '/api/v1/resources/large')).body.uri)
      for (const after of [1, 100_000, 1_000_000])
        await breakOff(`GET ${pathname}${search} HTTP/1.1\r\nHost: x\r\n\r\n`, after)
    },
  ],
  [
    'a database that ends in the middle of a question',
    async () => {
      const lost = server.db.transaction().execute(async (transaction) => {
        await sql`select from documents where id = ${place.id} for update`.execute(transaction)
        const waits = post(ann, place, 'AddAnnot', { annotationId: newId() })
        const isAsked = () =>
          sql`select from pg_stat_activity where wait_event_type = 'Lock' and datname = current_database()`
            .execute(transaction)
            .then(({ rows }) => rows.length)
        await expect.poll(isAsked).toBe(1)
        await sql`select pg_terminate_backend(pid) from pg_stat_activity
          where pid != pg_backend_pid() and datname = current_database()`.execute(transaction)
        expect(await waits).toBe(500)
      })
      await lost
    },
  ],
])('lives on after %s', async (_name, harm) => {
  await harm()
  // What breaks, breaks a moment later.
  for (let i = 0; i < 5; i++) {
    expect(await ann('GET', `/api/v1/documents/${place.id}`)).toMatchObject({ status: 200 })
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  expect(child.exitCode).toBe(null)
})

it('doesn’t begin anew with a database of its own where somebody has forgotten that theirs is elsewhere', async () => {
  const { DATABASE_URL: _forgotten, ...env } = process.env
  const again = spawn(process.execPath, ['build/server/main.js'], {
    env: { ...env, PORT: '0', DATA_FOLDER: server.settings.dataFolder },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  const [[said], [code]] = await Promise.all([once(again.stderr, 'data'), once(again, 'exit')])
  expect([String(said).split(':')[0], code]).toEqual(['DATABASE_URL', 1])
})

it.each<[string, (lone: ChildProcess) => unknown]>([
  ['whoever started it has ended meanwhile', (lone) => lone.disconnect()],
  ['its terminal is closed', (lone) => lone.once('message', () => lone.kill('SIGHUP'))],
])('ends with its database also where %s', async (_name, leave) => {
  const { DATABASE_URL: _other, ...env } = process.env
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const lone = spawn(process.execPath, ['build/server/main.js'], {
    env: { ...env, PORT: '0', DATA_FOLDER: folder },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  leave(lone)
  expect(await once(lone, 'exit')).toEqual([0, null])
  expect(existsSync(join(folder, 'database', 'postmaster.pid'))).toBe(false)
  rmSync(folder, { recursive: true })
})
