import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { ONE_PAGE, upload } from '../testing/documents'
import { startStandInStore } from '../testing/stand-in-store'
import { startTestServer } from '../testing/test-server'
import { openObjectStore } from './object-store'

let store: Awaited<ReturnType<typeof startStandInStore>>
let server: Awaited<ReturnType<typeof startTestServer>>
const otherMachine = mkdtempSync(join(tmpdir(), 'quillory-'))
beforeAll(async () => {
  store = await startStandInStore()
  server = await startTestServer({ FILES_URL: store.address })
})
afterAll(async () => {
  await server.stop()
  await store.stop()
  rmSync(otherMachine, { recursive: true, force: true })
})

it('keeps files where every machine finds them, and nothing of them on this one', async () => {
  const ann = await server.register('ann')
  const { id } = await upload(ann)
  expect(store.objects.size).toBe(1)
  expect(readdirSync(join(server.settings.dataFolder, 'incoming'))).toEqual([])

  await server.restart(undefined, { dataFolder: otherMachine })
  const { uri } = (await ann('GET', `/api/v1/resources/${id}`)).body
  expect(await (await fetch(uri)).text()).toBe(ONE_PAGE)
  const part = await fetch(uri, { headers: { Range: 'bytes=1-3' } })
  expect([part.status, await part.text()]).toEqual([206, 'PDF'])
  const { document } = (await ann('GET', `/api/v1/documents/${id}`)).body
  const picture = await fetch(document.thumbnails[0])
  expect([picture.status, picture.headers.get('Content-Type')]).toEqual([200, 'image/png'])
})

it('lists what came in a span of time, portion by portion, and takes it away', async () => {
  const place = await openObjectStore(store.address, otherMachine)
  store.objects.set('f'.repeat(64), { bytes: Buffer.from('old'), changed: new Date(1000) })
  store.objects.set('notes.txt', { bytes: Buffer.from('mine'), changed: new Date(1000) })
  const found: string[] = []
  for await (const hashes of place.list([0, 2000])) found.push(...hashes)
  expect(found).toEqual(['f'.repeat(64)])
  await place.remove('f'.repeat(64))
  expect(store.objects.size).toBe(2)
})

it('begins with no wrong key', async () => {
  const wrong = store.address.replace('stand-in:', 'stand-in:x')
  await expect(openObjectStore(wrong, otherMachine)).rejects.toThrow('403')
})
