import { readFile } from 'node:fs/promises'
import { parentPort, workerData } from 'node:worker_threads'
import { PdfOpenError } from '@/engine/errors'
import { setFallbackFonts } from '@/engine/fallback-fonts'
import { loadPdfEngine } from '@/engine/loader'
import { storedFont } from './stored-font'

interface Tools {
  readonly engine: string
  readonly fonts: readonly string[]
}

/** What a worker of a pool does all its life: one job after the other, with the engine and fonts that it was given. */
export function answerJobs<Job>(run: (job: Job) => Promise<unknown>): void {
  const { engine: program, fonts } = workerData as Tools
  setFallbackFonts(fonts.map(storedFont))
  const engine = readFile(program).then(loadPdfEngine)
  parentPort?.on('message', async (job: Job) => {
    try {
      await engine
      parentPort?.postMessage({ result: await run(job) })
    } catch (failure) {
      const code = failure instanceof PdfOpenError ? failure.code : undefined
      parentPort?.postMessage({ failure: String(failure), code })
    }
  })
}
