import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { dirname, join } from 'node:path'
import type { Worker } from 'node:worker_threads'
import type { FileStore } from './store'

export interface PictureJob {
  readonly path: string
  /** From 1 */
  readonly page: number
  readonly size: number
}

type Answer = { readonly png: Uint8Array } | { readonly failure: string }

const SIZE = 512
const MOST_WORKERS = 4
/** A page that takes longer has no picture. */
const PATIENCE = 30_000

/** Draws one page after the other; a page that breaks it or takes too long costs only itself. */
function createPainter(startWorker: () => Worker) {
  let worker: Worker | undefined
  let finish: ((answer: Answer) => void) | undefined

  function start(): Worker {
    const started = startWorker()
    // These stay: a worker that has lost its listeners once never answers again.
    started.on('message', (answer: Answer) => finish?.(answer))
    started.on('error', (failure) => {
      if (worker !== started) return
      worker = undefined
      finish?.({ failure: String(failure) })
    })
    return started
  }

  return async (job: PictureJob): Promise<Uint8Array> => {
    worker ??= start()
    const current = worker
    const timer = setTimeout(() => {
      worker = undefined
      void current.terminate()
      finish?.({ failure: 'The page takes too long to draw.' })
    }, PATIENCE)
    const answer = await new Promise<Answer>((resolve) => {
      finish = resolve
      current.ref()
      current.postMessage(job)
    })
    clearTimeout(timer)
    finish = undefined
    current.unref()
    if ('png' in answer) return answer.png
    throw new Error(answer.failure)
  }
}

/** Small pictures of pages, drawn when first asked for and kept */
export function createPagePictures(folder: string, files: FileStore, start: () => Worker) {
  const free = Array.from({ length: Math.min(MOST_WORKERS, availableParallelism()) }, () => createPainter(start))
  const waiting: ((painter: ReturnType<typeof createPainter>) => void)[] = []
  const running = new Map<string, Promise<Uint8Array>>()

  async function draw(job: PictureJob): Promise<Uint8Array> {
    const painter =
      free.pop() ?? (await new Promise<ReturnType<typeof createPainter>>((resolve) => waiting.push(resolve)))
    try {
      return await painter(job)
    } finally {
      const next = waiting.shift()
      if (next) next(painter)
      else free.push(painter)
    }
  }

  async function readOrDraw(hash: string, page: number): Promise<Uint8Array> {
    const path = join(folder, 'pictures', hash.slice(0, 2), `${hash}-${page}.png`)
    try {
      return await readFile(path)
    } catch {
      const png = await draw({ path: files.pathOf(hash), page, size: SIZE })
      await mkdir(dirname(path), { recursive: true })
      // Whoever reads it at this moment must not get half of it.
      await writeFile(`${path}.new`, png)
      await rename(`${path}.new`, path)
      return png
    }
  }

  return {
    read(hash: string, page: number): Promise<Uint8Array> {
      const key = `${hash} ${page}`
      const known = running.get(key)
      if (known) return known
      const reading = readOrDraw(hash, page).finally(() => running.delete(key))
      running.set(key, reading)
      return reading
    },
  }
}

export type PagePictures = ReturnType<typeof createPagePictures>
