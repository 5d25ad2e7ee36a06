import { EventEmitter } from 'node:events'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { fontlessPdf, namedLetterPdf } from '@/engine/sample-pdf'
import { readSettings } from '../settings'
import { startJobProcess } from './job-process'
import { createPagePictures } from './page-pictures'
import type { FileStore } from './store'

const files = { withFile: (hash: string, use) => use(hash) } as FileStore

/** Behind signature, header and the name of the chunk */
const PIXELS_AT = 41

/** Breaks at page 2. */
const PAINTER = `require('node:worker_threads').parentPort.on('message', ({ page }) => {
  if (page === 2) throw new Error('broken page')
  require('node:worker_threads').parentPort.postMessage({ result: new Uint8Array([page]) })
})`

test('one painter draws many pages, and goes on after one that breaks it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'))
  const pictures = createPagePictures(folder, files, () => new Worker(PAINTER, { eval: true }))
  const drawn: (string | number | undefined)[] = []
  for (const page of [1, 2, 3, 4, 5, 6, 7]) {
    drawn.push(await pictures.read('a'.repeat(64), page, 'ann').then(([first]) => first, String))
  }
  expect(drawn).toEqual([1, 'Error: Error: broken page', 3, 4, 5, 6, 7])
})

test('pages that take for ever leave painters to other people, and aren’t tried again at once', async () => {
  const [jobs, answers]: [number[], (() => void)[]] = [[], []]
  const start = () => {
    const worker = new EventEmitter()
    const postMessage = ({ page }: { page: number }) => {
      jobs.push(page)
      answers.push(() =>
        worker.emit('message', page < 9 ? { failure: 'too long' } : { result: new Uint8Array([page]) }),
      )
    }
    return Object.assign(worker, { postMessage, terminate: () => undefined })
  }
  const pictures = createPagePictures(mkdtempSync(join(tmpdir(), 'pictures-')), files, start)
  const read = (page: number, person: string) => pictures.read('b'.repeat(64), page, person).catch(String)
  const slow = [1, 2, 3, 4, 5, 6].map((page) => read(page, 'ann'))
  await expect.poll(() => jobs.length).toBeGreaterThan(0)
  const other = read(9, 'ben')
  await expect.poll(() => jobs).toContain(9)
  expect(jobs.length).toBeLessThan(5)
  while (jobs.length < 7 || answers.length > 0) {
    answers.shift()?.()
    await new Promise(setImmediate)
  }
  expect([...(await Promise.all(slow)), await other]).toEqual([
    ...Array(6).fill('Error: too long'),
    new Uint8Array([9]),
  ])
  expect([await read(1, 'ben'), jobs.length]).toEqual(['Error: too long', 7])
})

test('pictures show letters whose font the file leaves out', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'))
  const settings = readSettings({ DATA_FOLDER: folder })
  const letters = {
    Cyrillic: namedLetterPdf('Arial', 'afii10032'),
    Hebrew: namedLetterPdf('David', 'afii57664'),
    Korean: fontlessPdf('Korea1', 'UniKS-UCS2-H', 'HYSMyeongJo', 'AC00'),
    Japanese: fontlessPdf('Japan1', 'UniJIS-UCS2-H', 'Ryumin', '3042'),
    Chinese: fontlessPdf('GB1', 'UniGB-UTF16-H', 'SimSun', '5F55'),
  }
  for (const [name, file] of Object.entries(letters)) writeFileSync(join(folder, name), file)
  /** How much of each picture is dark */
  async function ink(fallbackFonts: readonly string[]) {
    const start = () => startJobProcess({ ...settings, fallbackFonts }, settings.pictureProgram)
    const pictures = createPagePictures(mkdtempSync(join(folder, 'kept-')), files, start)
    const dark: number[] = []
    for (const name of Object.keys(letters)) {
      const png = await pictures.read(join(folder, name), 1, 'ann')
      dark.push(inflateSync(png.subarray(PIXELS_AT)).filter((value) => value > 0 && value < 128).length)
    }
    return dark
  }
  const [without, withFonts] = [await ink([]), await ink(settings.fallbackFonts)]
  for (const [index, dark] of withFonts.entries()) expect(dark).toBeGreaterThan((without[index] ?? 0) + 500)
})
