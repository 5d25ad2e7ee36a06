import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir, totalmem } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { readSettings } from '../settings'
import { startJobProcess } from './job-process'
import { createWorkerPool } from './worker-pool'

// A small machine
vi.hoisted(() => Object.assign(process, { constrainedMemory: () => 4 * 2 ** 30 }))

function startPool(job: string) {
  const folder = mkdtempSync(join(tmpdir(), 'greedy-'))
  const program = join(folder, 'greedy.cjs')
  writeFileSync(
    program,
    `const { parentPort } = require('node:worker_threads')
    parentPort.on('message', (size) => parentPort.postMessage({ result: (${job})(size) }))`,
  )
  const settings = readSettings({ DATA_FOLDER: folder })
  return createWorkerPool<number, number>(() => startJobProcess(settings, program), { most: 1, patience: 60_000 })
}

it.runIf(process.platform === 'linux')('gives a file no more memory than the machine can spare', async () => {
  const take = startPool('(size) => new ArrayBuffer(size).byteLength')
  await expect(take(totalmem() / 2)).rejects.toThrow('too much')
  expect(await take(1000)).toBe(1000)
})

it('tidies up before that is used up', async () => {
  const waste = startPool(`(size) => {
    let kept
    for (let round = 0; round < 4; round++) kept = Array.from({ length: size }, (_, at) => ({ at }))
    return kept.length
  }`)
  expect(await waste(7e6)).toBe(7e6)
})
