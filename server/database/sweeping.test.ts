import { access } from 'node:fs/promises'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createFileStore } from '../files/store'
import { upload } from '../testing/documents'
import { startTestServer } from '../testing/test-server'
import { sweep } from './sweeping'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

it('takes away old trash with its files, and nothing that is in use', async () => {
  const [ann, files] = [
    await server.register('ann'),
    createFileStore(server.settings.dataFolder, async () => undefined),
  ]
  const [kept, thrown] = [await upload(ann), await upload(ann)]
  const { hash } = await server.db.selectFrom('files').select('hash').limit(1).executeTakeFirstOrThrow()
  await sql`update files set created = now() - interval '2 days'`.execute(server.db)
  await ann('DELETE', `/api/v1/documents/${thrown.id}`)
  await sql`update documents set deleted = now() - interval '31 days' where deleted is not null`.execute(server.db)
  await sweep(server.db, files)
  expect((await ann('GET', `/api/v1/documents/${thrown.id}`)).status).toBe(404)
  expect((await ann('GET', `/api/v1/documents/${kept.id}/uri`)).status).toBe(200)
  // Both had the same bytes.
  await access(files.pathOf(hash))
  await ann('DELETE', `/api/v1/documents/${kept.id}/permanent`)
  await sweep(server.db, files)
  await expect(access(files.pathOf(hash))).rejects.toThrow()
})
