import { createHash, randomUUID } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open, readFile, rename, rm, stat, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ApiFailure } from '../http/failures'
import { type FileType, findFileType } from './file-types'
import { findOldFiles, type Span } from './old-files'

export interface StoredFile {
  readonly hash: string
  readonly size: number
  readonly type: FileType
}

const FIRST_BYTES = 1024
/** As if it had just come: nothing young is swept up before somebody can name it. */
const renew = (path: string) =>
  utimes(path, new Date(), new Date()).then(
    () => true,
    () => false,
  )

/** Bytes of files in a folder, each once, under its hash. PDFs are looked at first. */
export function createFileStore(folder: string, checkPdf: (path: string) => Promise<void>) {
  const pathOf = (hash: string) => join(folder, 'files', hash.slice(0, 2), hash)
  const incoming = join(folder, 'incoming')

  /** Puts bytes aside until somebody says what for; nothing of a broken upload stays. */
  async function receive(source: Readable, limit: number) {
    await mkdir(incoming, { recursive: true })
    const path = join(incoming, randomUUID())
    const hash = createHash('sha256')
    let [size, first] = [0, Buffer.alloc(0)]
    try {
      await pipeline(
        source,
        async function* measure(chunks: AsyncIterable<Buffer>) {
          for await (const chunk of chunks) {
            size += chunk.byteLength
            if (size > limit) throw new ApiFailure(413)
            if (first.byteLength < FIRST_BYTES) first = Buffer.concat([first, chunk.subarray(0, FIRST_BYTES)])
            hash.update(chunk)
            yield chunk
          }
        },
        createWriteStream(path, { flush: true }),
      )
    } catch (failure) {
      await rm(path, { force: true })
      throw failure
    }
    return { path, size, hash: hash.digest('hex'), type: findFileType(first) }
  }

  return {
    pathOf,
    receive,
    discard: (path: string) => rm(path, { force: true }),

    async put(source: Readable, limit: number): Promise<StoredFile> {
      const { path, size, hash, type } = await receive(source, limit)
      if (!type) {
        await rm(path, { force: true })
        throw new ApiFailure(422, { errorMessage: 'Files of this kind are not taken.' }, { type: 'invalidPDF' })
      }
      const target = pathOf(hash)
      if (await renew(target)) await rm(path)
      else {
        if (type === 'application/pdf')
          await checkPdf(path).catch(async (failure: unknown) => {
            await rm(path, { force: true })
            throw failure
          })
        await mkdir(dirname(target), { recursive: true })
        await rename(path, target)
        const directory = await open(dirname(target))
        await directory.sync().finally(() => directory.close())
      }
      return { hash, size, type }
    },
    putBytes(bytes: Uint8Array): Promise<StoredFile> {
      return this.put(Readable.from([Buffer.from(bytes)]), bytes.byteLength)
    },

    read: (hash: string): Promise<Buffer> => readFile(pathOf(hash)),
    async stream(hash: string, range?: { start: number; end: number }) {
      const path = pathOf(hash)
      const { size } = await stat(path)
      return { size, body: Readable.toWeb(createReadStream(path, range)) as ReadableStream<Uint8Array> }
    },
    /** The hashes of what came in a span of time. What a server's end has cut off goes at once. */
    async *list(span: Span): AsyncGenerator<readonly string[]> {
      for await (const halves of findOldFiles(incoming, span))
        for (const { path } of halves) await rm(path, { force: true })
      for await (const old of findOldFiles(join(folder, 'files'), span)) yield old.map(({ name }) => name)
    },
    remove: (hash: string) => rm(pathOf(hash), { force: true }),
  }
}

export type FileStore = ReturnType<typeof createFileStore>
