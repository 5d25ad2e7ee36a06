import { EventEmitter } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { expect, test } from 'vitest'
import { createPagePictures } from './page-pictures'
import type { FileStore } from './store'

const files = { withFile: (hash: string, use) => use(hash) } as FileStore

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
