import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir, totalmem } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readSettings } from '../settings'
import { startJobProcess } from './job-process'
import { createWorkerPool } from './worker-pool'

/** Takes as much memory as it is told. */
const GREEDY = `require('node:worker_threads').parentPort.on('message', (size) => {
  require('node:worker_threads').parentPort.postMessage({ result: new ArrayBuffer(size).byteLength })
})`

it.runIf(process.platform === 'linux')('gives a file no more memory than the machine can spare', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'greedy-'))
  const program = join(folder, 'greedy.cjs')
  writeFileSync(program, GREEDY)
  const settings = readSettings({ DATA_FOLDER: folder })
  const take = createWorkerPool(() => startJobProcess(settings, program), { most: 1, patience: 30_000 })
  await expect(take(totalmem() / 2)).rejects.toThrow('too much')
  expect(await take(1000)).toBe(1000)
})
