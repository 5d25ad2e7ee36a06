import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { createInterface } from 'node:readline'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Database, openDatabase } from '../database/database'
import { startTestServer } from '../testing/test-server'

/** What the mail server says to the next of these commands */
const answers = { MAIL: [] as string[], RCPT: [] as string[] }
const recipients: string[] = []
const mailServer = createServer((socket) => {
  socket.on('error', () => undefined).write('220 mail\r\n')
  let isText = false
  createInterface(socket).on('line', (line) => {
    if (isText && line !== '.') return
    const command = line.slice(0, 4)
    if (command === 'RCPT') recipients.push(line)
    isText = line === 'DATA'
    const answer = command === 'MAIL' || command === 'RCPT' ? answers[command].shift() : undefined
    socket.write(`${answer ?? (isText ? '354 go on' : '250 ok')}\r\n`)
  })
})

let server: Awaited<ReturnType<typeof startTestServer>>
let db: Database
beforeAll(async () => {
  await once(mailServer.listen(0, '127.0.0.1'), 'listening')
  const { port } = mailServer.address() as AddressInfo
  server = await startTestServer({ SMTP_URL: `smtp://127.0.0.1:${port}`, FEEDBACK_ADDRESS: 'office@firm.example' })
  db = await openDatabase(server.databaseUrl)
})
afterAll(async () => {
  await db.destroy()
  await server.stop()
  mailServer.close()
})

const waiting = async () => (await sql<{ tries: number; sealed: string }>`select * from waiting_mails`.execute(db)).rows
const sendOne = () => server.guest('POST', '/api/v1/feedback', { kind: 'Issue', text: 'Thin pen', details: {} })

it('brings a mail again that the mail server takes only later, also after a restart', async () => {
  answers.RCPT.push('450 4.2.0 try again')
  expect((await sendOne()).status).toBe(204)
  await expect.poll(async () => (await waiting())[0]?.tries).toBe(1)
  expect(JSON.stringify(await waiting())).not.toContain('firm.example')
  expect(recipients).toHaveLength(1)
  await server.restart(() => sql`update waiting_mails set next_try = now()`.execute(db))
  await expect.poll(() => waiting()).toEqual([])
  expect(recipients).toHaveLength(2)
})

it('keeps a mail as long as the mail server takes none from here', async () => {
  answers.MAIL.push('530 5.7.0 Authentication required')
  await sendOne()
  await expect.poll(async () => (await waiting())[0]?.tries).toBe(1)
  await sql`delete from waiting_mails`.execute(db)
})

it('gives up what is refused, and says so without telling who was written to', async () => {
  const log = vi.spyOn(console, 'warn').mockReturnValue()
  answers.RCPT.push('550 <office@firm.example> is unknown')
  await sendOne()
  await expect.poll(() => log.mock.calls.join()).toContain('given up')
  expect(log.mock.calls.join()).toContain('…@firm.example')
  expect(log.mock.calls.join()).not.toContain('office@')
  await expect.poll(() => waiting()).toEqual([])
})
