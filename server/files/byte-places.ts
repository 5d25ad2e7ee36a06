import { mkdir, open, rename, rm, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { findOldFiles, type Span } from './old-files'

/** From the first to the last byte */
interface ByteRange {
  readonly start: number
  readonly end: number
}

/** Where the bytes of all files lie, each once, under their hash */
export interface BytePlace {
  /** Says whether they are there. They count as new then: nothing young is swept up before somebody can name it. */
  renew(hash: string): Promise<boolean>
  /** Takes the file over. */
  keep(path: string, hash: string): Promise<void>
  read(hash: string, range?: ByteRange): Promise<ReadableStream<Uint8Array>>
  /** Lends them as a file on this machine. */
  withFile<T>(hash: string, use: (path: string) => Promise<T>): Promise<T>
  /** The hashes of what came in a span of time, and in none of the others; in portions */
  list(span: Span, except?: readonly Span[]): AsyncGenerator<readonly string[]>
  remove(hash: string): Promise<void>
}

export function createFolderPlace(folder: string): BytePlace {
  const pathOf = (hash: string) => join(folder, hash.slice(0, 2), hash)
  return {
    renew: (hash) =>
      utimes(pathOf(hash), new Date(), new Date()).then(
        () => true,
        () => false,
      ),
    async keep(path, hash) {
      const target = pathOf(hash)
      await mkdir(dirname(target), { recursive: true })
      await rename(path, target)
      // Windows refuses to do this for a folder.
      if (process.platform === 'win32') return
      const directory = await open(dirname(target))
      await directory.sync().finally(() => directory.close())
    },
    async read(hash, range) {
      const file = await open(pathOf(hash))
      return Readable.toWeb(file.createReadStream(range)) as ReadableStream<Uint8Array>
    },
    withFile: (hash, use) => use(pathOf(hash)),
    async *list(span, except) {
      for await (const old of findOldFiles(folder, span, except)) yield old.map(({ name }) => name)
    },
    remove: (hash) => rm(pathOf(hash), { force: true }),
  }
}
