import { access, mkdir, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { sql } from 'kysely'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { createFolderPlace } from '../files/byte-places'
import { createPagePictures } from '../files/page-pictures'
import { createFileStore } from '../files/store'
import type { Worker } from '../files/worker-pool'
import { ONE_PAGE, post, share, upload } from '../testing/documents'
import { startTestServer } from '../testing/test-server'
import { sweep } from './sweeping'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

const DAY = 24 * 3600_000
const isThere = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

/** The server's own files */
function createStore() {
  const { dataFolder } = server.settings
  const nothing = async () => undefined
  return createFileStore(createFolderPlace(join(dataFolder, 'files')), join(dataFolder, 'incoming'), nothing, nothing)
}

it('takes away old trash with its files, and what nobody names, but nothing that is in use', async () => {
  const { dataFolder } = server.settings
  const ann = await server.register('ann')
  // Whoever was the first here has deleted their account since.
  await sql`update starts set at = now() - interval '9 days'`.execute(server.db)
  // For three days, another database was in the place of this one.
  await sql`insert into starts (last_change, at) values (now() - interval '7 days', now() - interval '4 days')`.execute(
    server.db,
  )
  const files = createStore()
  const pathOf = (hash: string) => join(dataFolder, 'files', hash.slice(0, 2), hash)
  const pictures = createPagePictures(join(dataFolder, 'pictures'), files, () => ({}) as Worker)
  const [kept, thrown] = [await upload(ann), await upload(ann)]
  const { hash } = await server.db.selectFrom('files').select('hash').limit(1).executeTakeFirstOrThrow()
  await sql`update files set created = now() - interval '2 days'`.execute(server.db)
  await ann('DELETE', `/api/v1/documents/${thrown.id}`)
  await sql`update documents set deleted = now() - interval '31 days' where deleted is not null`.execute(server.db)

  const picture = join(dataFolder, 'pictures', hash.slice(0, 2), `${hash}-1.png`)
  const lay = async (path: string, days: number) => {
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, '', { flag: 'a' })
    const then = new Date(Date.now() - days * DAY)
    await utimes(path, then, then)
    return path
  }
  // Somebody copied it in that time.
  const needed = [await lay(pathOf(hash), 5), await lay(picture, 2)]
  const young = [await lay(pathOf('b'.repeat(64)), 0.5), await lay(join(dataFolder, 'incoming', 'b'), 0.5)]
  // Of another database, which somebody has confused with this one
  const foreign = [await lay(pathOf('c'.repeat(64)), 20), await lay(pathOf('d'.repeat(64)), 5)]
  const forgotten = [
    await lay(pathOf('a'.repeat(64)), 2),
    await lay(pathOf('e'.repeat(64)), 8),
    await lay(join(dataFolder, 'pictures', 'aa', `${'a'.repeat(64)}-3.png`), 2),
    await lay(join(dataFolder, 'incoming', 'a'), 2),
  ]
  await sweep(server.db, files, pictures)
  expect((await ann('GET', `/api/v1/documents/${thrown.id}`)).status).toBe(404)
  expect((await ann('GET', `/api/v1/documents/${kept.id}/uri`)).status).toBe(200)
  // Both had the same bytes.
  expect(await Promise.all([...needed, ...young, ...foreign].map(isThere))).toEqual(Array(6).fill(true))
  expect(await Promise.all(forgotten.map(isThere))).toEqual(Array(4).fill(false))

  await ann('DELETE', `/api/v1/documents/${kept.id}`)
  await ann('DELETE', `/api/v1/documents/${kept.id}/permanent`)
  await sweep(server.db, files, pictures)
  expect(await Promise.all(needed.map(isThere))).toEqual([false, false])
})

it('keeps bytes that somebody sends again while others are being removed', async () => {
  const ben = await server.register('ben')
  await sql`update users set created = now() - interval '9 days'`.execute(server.db)
  const store = createStore()
  // Nothing names these bytes any more.
  const { hash } = await store.putBytes(Buffer.from(ONE_PAGE), '')
  const sent: string[] = []
  const files: typeof store = {
    ...store,
    async *list() {
      yield ['d'.repeat(64), hash]
    },
    async remove(gone) {
      if (gone !== hash) sent.push((await upload(ben)).id)
      await store.remove(gone)
    },
  }
  await sweep(
    server.db,
    files,
    createPagePictures(server.settings.dataFolder, files, () => ({}) as Worker),
  )
  const { uri } = (await ben('GET', `/api/v1/documents/${sent[0]}/uri`)).body
  expect((await fetch(uri)).status).toBe(200)
})

it('keeps a deleted picture for a day, for everybody who could see it: somebody may take that back', async () => {
  const [cleo, dora] = [await server.register('cleo'), await server.register('dora')]
  const place = await upload(cleo)
  const token = await share(cleo, place.id, 'Admin')
  await dora('GET', `/api/v1/documents/links/${token}`)
  const picture = newId()
  const form = new FormData()
  form.set('file', new Blob([ONE_PAGE]), 'a.pdf')
  await cleo('POST', `/api/v1/resources/${picture}`, form)
  const markup = { annotationId: newId(), resourceReferences: [picture] }
  await post(cleo, place, 'AddAnnot', markup)
  await sql`update files set created = now() - interval '2 days'`.execute(server.db)
  await post(dora, place, 'DeleteAnnot', markup)
  const clean = () =>
    sweep(
      server.db,
      createStore(),
      createPagePictures(server.settings.dataFolder, createStore(), () => ({}) as Worker),
    )
  await clean()
  const pasted = { ...markup, annotationId: newId() }
  expect(await post(dora, place, 'AddAnnot', pasted)).toMatchObject({ isSuccess: true })
  expect((await dora('GET', `/api/v1/resources/${picture}`)).status).toBe(200)
  await post(dora, place, 'DeleteAnnot', pasted)
  await sql`update file_uses set ended = now() - interval '25 hours' where ended is not null`.execute(server.db)
  await clean()
  expect((await cleo('GET', `/api/v1/resources/${picture}`)).status).toBe(404)
})
