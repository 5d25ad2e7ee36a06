import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir, totalmem } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { readSettings } from '../settings'
import { startJobProcess } from './job-process'
import { PROGRAM_KB } from './memory-limit'
import { createWorkerPool } from './worker-pool'

// A small machine
vi.mock(import('node:os'), async (load) => ({ ...(await load()), totalmem: () => 4 * 2 ** 30 }))

function startPool(job: string) {
  const folder = mkdtempSync(join(tmpdir(), 'greedy-'))
  const program = join(folder, 'greedy.cjs')
  writeFileSync(
    program,
    `const { parentPort } = require('node:worker_threads')
    parentPort.on('message', (size) => parentPort.postMessage({ result: (${job})(size) }))`,
  )
  const settings = readSettings({ DATA_FOLDER: folder })
  return createWorkerPool<number, number>(() => startJobProcess(settings, program), { most: 1, patience: 30_000 })
}

it.runIf(process.platform === 'linux')('gives a file no more memory than the machine can spare', async () => {
  const take = startPool('(size) => new ArrayBuffer(size).byteLength')
  await expect(take(totalmem() / 2)).rejects.toThrow('too much')
  expect(await take(1000)).toBe(1000)
})

it('tells Node of it, which would tidy up too late otherwise', async () => {
  const readHeapLimit = startPool("() => require('node:v8').getHeapStatistics().heap_size_limit")
  expect(await readHeapLimit(0)).toBeLessThan(PROGRAM_KB * 1024)
})
