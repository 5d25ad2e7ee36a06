import { createHash, randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ApiFailure } from '../http/failures'
import type { BytePlace } from './byte-places'
import { type FileType, findFileType } from './file-types'
import { findOldFiles, type Span } from './old-files'

export interface StoredFile {
  readonly hash: string
  readonly size: number
  readonly type: FileType
}

type CheckPdf = (path: string, person: string) => Promise<unknown>
/** Before bytes count as kept: from then on, nothing sweeps them up until somebody can have named them. */
type Announce = (hash: string) => Promise<unknown>

const FIRST_BYTES = 1024
/** What comes while the disk is at work is written in one go. */
const WRITTEN_TOGETHER = 2 ** 20

/** After this, not even a failure of the power takes it back. */
async function reachDisk(path: string): Promise<void> {
  const file = await open(path, 'r+')
  await file.datasync().finally(() => file.close())
}

/** Takes files in, and looks at PDFs before they are kept. What comes waits in a folder of this machine. */
export function createFileStore(place: BytePlace, incoming: string, checkPdf: CheckPdf, announce: Announce) {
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
        createWriteStream(path, { highWaterMark: WRITTEN_TOGETHER }),
      )
    } catch (failure) {
      await rm(path, { force: true })
      throw failure
    }
    return { path, size, hash: hash.digest('hex'), type: findFileType(first) }
  }

  return {
    receive,
    discard: (path: string) => rm(path, { force: true }),

    async put(source: Readable, limit: number, person: string): Promise<StoredFile> {
      const { path, size, hash, type } = await receive(source, limit)
      try {
        if (!type)
          throw new ApiFailure(422, { errorMessage: 'Files of this kind are not taken.' }, { type: 'invalidPDF' })
        await announce(hash)
        if (!(await place.renew(hash))) {
          await Promise.all([type === 'application/pdf' && checkPdf(path, person), reachDisk(path)])
          await place.keep(path, hash)
        }
      } finally {
        await rm(path, { force: true })
      }
      return { hash, size, type }
    },
    putBytes(bytes: Uint8Array, person: string): Promise<StoredFile> {
      return this.put(Readable.from([Buffer.from(bytes)]), bytes.byteLength, person)
    },

    read: place.read,
    withFile: place.withFile,
    remove: place.remove,
    /** The hashes of what came in a span of time, and in none of the others. What a server's end has cut off goes at once. */
    async *list(span: Span, except?: readonly Span[]): AsyncGenerator<readonly string[]> {
      for await (const halves of findOldFiles(incoming, span))
        for (const { path } of halves) await rm(path, { force: true })
      yield* place.list(span, except)
    },
  }
}

export type FileStore = ReturnType<typeof createFileStore>
