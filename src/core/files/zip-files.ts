import { createBreather } from '../async/breather'
import { BadInputError, LimitReachedError } from '../errors'

/** Packed text is many times as long once it is unpacked. */
const CHUNK = 2 ** 17

interface ZipEntry {
  readonly name: string
  readonly content: Blob
}

async function* chunksOf(blob: Blob): AsyncGenerator<readonly [chunk: Uint8Array, isLast: boolean]> {
  for (let from = 0; from === 0 || from < blob.size; from += CHUNK) {
    const part = blob.slice(from, from + CHUNK)
    yield [new Uint8Array(await part.arrayBuffer()), from + CHUNK >= blob.size]
  }
}

const isPacked = ({ type }: Blob) => type.startsWith('image/') || type === 'application/pdf'

/** Packs texts only: pictures and PDF files are packed already. */
export async function zipFiles(entries: readonly ZipEntry[]): Promise<Blob> {
  const { Zip, ZipDeflate, ZipPassThrough } = await import('fflate')
  const parts: Uint8Array<ArrayBuffer>[] = []
  const breathe = createBreather()
  let failure: unknown
  const zip = new Zip((error, data) => {
    if (error) failure = error
    else parts.push(data as Uint8Array<ArrayBuffer>)
  })
  for (const { name, content } of entries) {
    const entry = isPacked(content) ? new ZipPassThrough(name) : new ZipDeflate(name, { level: 6 })
    zip.add(entry)
    for await (const [chunk, isLast] of chunksOf(content)) {
      entry.push(chunk, isLast)
      await breathe()
    }
  }
  zip.end()
  if (failure) throw failure
  return new Blob(parts, { type: 'application/zip' })
}

interface UnzipLimits {
  readonly entries: number
  /** Of all entries together, once unpacked */
  readonly bytes: number
}

/** Archives come from strangers: nothing is unpacked beyond the limits, and what is cut off or wrongly packed is refused. */
export async function unzipFile(archive: Blob, limits: UnzipLimits): Promise<ReadonlyMap<string, Blob>> {
  const { Unzip, UnzipInflate, UnzipPassThrough } = await import('fflate')
  const found = new Map<string, Blob>()
  const breathe = createBreather()
  let [count, size, open]: [number, number, number] = [0, 0, 0]
  let failure: unknown
  const unzip = new Unzip((entry) => {
    const parts: Uint8Array<ArrayBuffer>[] = []
    if (++count > limits.entries)
      failure ??= new LimitReachedError('LIMIT_REACHED_ENTRIES', 'The archive has too many entries')
    open++
    entry.ondata = (error, data, isLast) => {
      if (error) failure ??= error
      size += data?.length ?? 0
      if (size > limits.bytes) failure ??= new LimitReachedError('LIMIT_REACHED_SIZE', 'The archive is too large')
      if (failure) return
      parts.push(data as Uint8Array<ArrayBuffer>)
      if (!isLast) return
      open--
      found.set(entry.name, new Blob(parts))
    }
    entry.start()
  })
  unzip.register(UnzipInflate)
  unzip.register(UnzipPassThrough)
  for await (const [chunk, isLast] of chunksOf(archive)) {
    try {
      unzip.push(chunk, isLast)
    } catch (error) {
      failure ??= error
    }
    if (failure) break
    await breathe()
  }
  if (LimitReachedError.is(failure)) throw failure
  if (failure || open > 0 || count === 0) throw new BadInputError('BAD_INPUT_MALFORMED_ZIP', 'Malformed zip')
  return found
}
