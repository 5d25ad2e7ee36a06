import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { expect, test } from 'vitest'
import { createPagePictures } from './page-pictures'
import type { FileStore } from './store'

/** Breaks at page 2. */
const PAINTER = `require('node:worker_threads').parentPort.on('message', ({ page }) => {
  if (page === 2) throw new Error('broken page')
  require('node:worker_threads').parentPort.postMessage({ result: new Uint8Array([page]) })
})`

test('one painter draws many pages, and goes on after one that breaks it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'pictures-'))
  const files = { pathOf: (hash: string) => hash } as FileStore
  const pictures = createPagePictures(folder, files, () => new Worker(PAINTER, { eval: true }))
  const drawn: (string | number | undefined)[] = []
  for (const page of [1, 2, 3, 4, 5, 6, 7]) {
    drawn.push(await pictures.read('a'.repeat(64), page).then(([first]) => first, String))
  }
  expect(drawn).toEqual([1, 'Error: Error: broken page', 3, 4, 5, 6, 7])
})
