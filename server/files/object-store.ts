import { randomUUID } from 'node:crypto'
import { createWriteStream, openAsBlob } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { AwsClient } from 'aws4fetch'
import type { BytePlace } from './byte-places'
import { isWithin } from './old-files'

/** How long a copy waits for the next page that somebody wants to see */
const COPY_STAYS = 5 * 60_000

interface Copy {
  readonly path: Promise<string>
  users: number
  timer?: NodeJS.Timeout
}

/** Copies on this machine, for programs that read files: many pages of one are drawn after each other. */
function createCopies(folder: string, download: (hash: string, path: string) => Promise<void>) {
  const copies = new Map<string, Copy>()

  async function fetchCopy(hash: string): Promise<string> {
    await mkdir(folder, { recursive: true })
    const path = join(folder, randomUUID())
    await download(hash, path)
    return path
  }
  function begin(hash: string): Copy {
    const copy: Copy = { path: fetchCopy(hash), users: 0 }
    copies.set(hash, copy)
    // The next one tries again.
    copy.path.catch(() => copies.delete(hash))
    return copy
  }
  async function drop(hash: string, { path }: Copy) {
    copies.delete(hash)
    await rm(await path, { force: true })
  }

  return async <T>(hash: string, use: (path: string) => Promise<T>): Promise<T> => {
    const copy = copies.get(hash) ?? begin(hash)
    const path = await copy.path
    clearTimeout(copy.timer)
    copy.users++
    try {
      return await use(path)
    } finally {
      copy.users--
      if (copy.users === 0) copy.timer = setTimeout(() => void drop(hash, copy), COPY_STAYS).unref()
    }
  }
}

const contentOf = (xml: string, name: string) => new RegExp(`<${name}>([^<]*)</${name}>`).exec(xml)?.[1]

/**
 * An object store that speaks as most do: "s3://KEY:SECRET@host/bucket?region=…". Only "s3+http:" goes without encryption,
 * for one on the same machine.
 */
export async function openObjectStore(address: string, copiesFolder: string): Promise<BytePlace> {
  const { protocol, host, pathname, username, password, searchParams } = new URL(address)
  const bucket = `${protocol === 's3+http:' ? 'http' : 'https'}://${host}${pathname.replace(/\/+$/, '')}`
  const region = searchParams.get('region')
  const client = new AwsClient({
    accessKeyId: decodeURIComponent(username),
    secretAccessKey: decodeURIComponent(password),
    service: 's3',
    ...(region && { region }),
  })

  async function ask(method: string, path: string, init: RequestInit = {}): Promise<Response> {
    const response = await client.fetch(`${bucket}${path}`, { method, ...init })
    if (response.ok) return response
    await response.body?.cancel()
    throw new Error(`The object store answers ${response.status} to ${method}.`)
  }
  const read = async (hash: string, headers: HeadersInit = {}) => {
    const { body } = await ask('GET', `/${hash}`, { headers })
    return body ?? new ReadableStream<Uint8Array<ArrayBuffer>>({ start: (controller) => controller.close() })
  }
  const download = async (hash: string, path: string) =>
    pipeline(Readable.fromWeb((await read(hash)) as Parameters<typeof Readable.fromWeb>[0]), createWriteStream(path))

  // Wrong keys are found at the start, not by the first who loses a file.
  await ask('GET', '?list-type=2&max-keys=1')

  return {
    // Sent again, they are new by themselves.
    renew: async () => false,
    async keep(path, hash) {
      // The store compares what comes with the hash.
      await ask('PUT', `/${hash}`, { body: await openAsBlob(path), headers: { 'X-Amz-Content-Sha256': hash } })
      await rm(path, { force: true })
    },
    read: (hash, range) => read(hash, range && { Range: `bytes=${range.start}-${range.end}` }),
    withFile: createCopies(copiesFolder, download),
    async *list(span, except) {
      let next: string | undefined = ''
      while (next !== undefined) {
        const more = next && `&continuation-token=${encodeURIComponent(next)}`
        const xml = await (await ask('GET', `?list-type=2${more}`)).text()
        const objects = xml.split('<Contents>').slice(1)
        yield objects.flatMap((object) => {
          const [key = '', changed = ''] = [contentOf(object, 'Key'), contentOf(object, 'LastModified')]
          // Somebody may keep other things there, too.
          return /^[0-9a-f]{64}$/.test(key) && isWithin(Date.parse(changed), span, except) ? [key] : []
        })
        next = contentOf(xml, 'NextContinuationToken')
      }
    },
    remove: async (hash) => void (await ask('DELETE', `/${hash}`)),
  }
}
