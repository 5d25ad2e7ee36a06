import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'kysely'
import { expect, it } from 'vitest'
import { openDatabase } from './database'
import { startDatabase } from './postgres'

it('goes on when the server that started it ends while the next one is there already, and after a crash', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const first = await startDatabase(folder)
  const second = await startDatabase(folder)
  const db = await openDatabase(second.url)
  const ask = () => sql`select 1`.execute(db).then(({ rows }) => rows.length)
  expect(await ask()).toBe(1)
  await first.stop()
  await expect.poll(() => ask().catch(() => 0)).toBe(1)
  const findProcess = () => Number.parseInt(readFileSync(join(folder, 'database', 'postmaster.pid'), 'utf8'), 10)
  const crashed = findProcess()
  process.kill(crashed, 'SIGKILL')
  await expect.poll(findProcess).not.toBe(crashed)
  await expect.poll(() => ask().catch(() => 0)).toBe(1)
  await db.destroy()
  await second.stop()
  rmSync(folder, { recursive: true, force: true })
})

it('is one for all servers that start at the same moment on a new folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const all = await Promise.all([startDatabase(folder), startDatabase(folder), startDatabase(folder)])
  expect(new Set(all.map(({ url }) => url)).size).toBe(1)
  expect(readdirSync(folder).sort()).toEqual(['database', 'database-password'])
  await Promise.all(all.map(({ stop }) => stop()))
  rmSync(folder, { recursive: true, force: true })
})

it('is there once it answers: after a power cut, it first writes again what it has noted', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const before = await startDatabase(folder)
  const db = await openDatabase(before.url)
  await sql`create table much as select repeat(md5(i::text), 20) as text from generate_series(1, 200000) i`.execute(db)
  process.kill(Number.parseInt(readFileSync(join(folder, 'database', 'postmaster.pid'), 'utf8'), 10), 'SIGKILL')
  const after = await startDatabase(folder)
  const again = await openDatabase(after.url)
  const { rows } = await sql<{ count: number }>`select count(*) from much`.execute(again)
  expect(rows).toEqual([{ count: 200_000 }])
  await Promise.all([db.destroy(), again.destroy()])
  await before.stop()
  await after.stop()
  rmSync(folder, { recursive: true, force: true })
})

it('starts after a crash, whoever has its port and its number among the processes by now', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
  const somebodyElse = spawn('sleep', ['600'])
  const before = await startDatabase(folder)
  const [, , , port] = readFileSync(join(folder, 'database', 'postmaster.pid'), 'utf8').split('\n')
  await before.stop()
  writeFileSync(
    join(folder, 'database', 'postmaster.pid'),
    [somebodyElse.pid, join(folder, 'database'), '1', port, ''].join('\n'),
  )
  const silent = createServer((socket) => socket.on('error', () => undefined).resume()).listen(
    Number(port),
    '127.0.0.1',
  )
  await once(silent, 'listening')
  const after = await startDatabase(folder)
  expect(new URL(after.url).port).not.toBe(port)
  await after.stop()
  silent.close()
  somebodyElse.kill()
  rmSync(folder, { recursive: true, force: true })
})
