import { zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { unzipFile, zipFiles } from './zip-files'

const LIMITS = { entries: 10, bytes: 10_000_000 }
const texts = async (archive: Blob) =>
  Promise.all([...(await unzipFile(archive, LIMITS))].map(async ([name, content]) => [name, await content.text()]))

it('packs files, and gives them back', async () => {
  const large = 'abc'.repeat(1_000_000)
  const archive = await zipFiles([
    { name: 'a.json', content: new Blob([large]) },
    { name: 'b/c.png', content: new Blob(['picture'], { type: 'image/png' }) },
    { name: 'empty', content: new Blob() },
  ])
  expect(archive.size).toBeLessThan(100_000)
  expect(await texts(archive)).toEqual([
    ['a.json', large],
    ['b/c.png', 'picture'],
    ['empty', ''],
  ])
})

it('refuses what is cut off, is no archive, or unpacks to more than there is room for', async () => {
  const bomb = new Blob([zipSync({ a: new Uint8Array(20_000_000) }) as Uint8Array<ArrayBuffer>])
  await expect(unzipFile(bomb, LIMITS)).rejects.toThrow('too large')
  const whole = await zipFiles([{ name: 'a', content: new Blob([crypto.getRandomValues(new Uint8Array(50_000))]) }])
  await expect(unzipFile(whole.slice(0, 20_000), LIMITS)).rejects.toThrow('Malformed zip')
  await expect(unzipFile(new Blob(['no archive at all']), LIMITS)).rejects.toThrow('Malformed zip')
})
