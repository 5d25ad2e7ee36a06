import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { dirname, join } from 'node:path'
import { findOldFiles, type Span } from './old-files'
import type { FileStore } from './store'
import { createWorkerPool, type Worker } from './worker-pool'

export interface PictureJob {
  readonly path: string
  /** From 1 */
  readonly page: number
  /** In degrees; without it, as the file has it */
  readonly rotation?: number | undefined
  readonly size: number
}

interface Picture extends Pick<PictureJob, 'page' | 'rotation'> {
  readonly hash: string
}

const SIZE = 512
const MOST_WORKERS = 4
/** A page that takes longer has no picture. */
const PATIENCE = 30_000
/** The next try may have more luck: perhaps the machine was busy. */
const FORGET_AFTER = 3_600_000

/** Small pictures of pages, drawn when first asked for and kept */
export function createPagePictures(folder: string, files: FileStore, start: () => Worker) {
  const most = Math.max(2, Math.min(MOST_WORKERS, availableParallelism()))
  const draw = createWorkerPool<PictureJob, Uint8Array>(start, { most, share: Math.ceil(most / 2), patience: PATIENCE })
  /** Pages that can't be drawn */
  const failed = new Map<string, unknown>()
  const running = new Map<string, Promise<Uint8Array>>()

  async function readOrDraw(name: string, person: string, { hash, page, rotation }: Picture): Promise<Uint8Array> {
    const path = join(folder, hash.slice(0, 2), `${name}.png`)
    try {
      return await readFile(path)
    } catch {
      if (failed.has(name)) throw failed.get(name)
      const remember = (failure: unknown) => {
        failed.set(name, failure)
        setTimeout(() => failed.delete(name), FORGET_AFTER).unref()
        throw failure
      }
      const png = await files.withFile(hash, (file) =>
        draw({ path: file, page, rotation, size: SIZE }, person).catch(remember),
      )
      await mkdir(dirname(path), { recursive: true })
      // Whoever reads it at this moment must not get half of it.
      await writeFile(`${path}.new`, png)
      await rename(`${path}.new`, path)
      return png
    }
  }

  return {
    read(hash: string, page: number, person: string, rotation?: number): Promise<Uint8Array> {
      const name = [hash, page, ...(rotation === undefined ? [] : [rotation])].join('-')
      const known = running.get(name)
      if (known) return known
      const reading = readOrDraw(name, person, { hash, page, rotation }).finally(() => running.delete(name))
      running.set(name, reading)
      return reading
    },
    /** Those of files that are gone */
    async sweep(span: Span, findGone: (hashes: readonly string[]) => Promise<ReadonlySet<string>>): Promise<void> {
      const hashOf = (name: string) => name.split('-')[0] ?? ''
      for await (const old of findOldFiles(folder, span)) {
        const gone = await findGone(old.map(({ name }) => hashOf(name)))
        for (const { name, path } of old) if (gone.has(hashOf(name))) await rm(path, { force: true })
      }
    },
  }
}

export type PagePictures = ReturnType<typeof createPagePictures>
