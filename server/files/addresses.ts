import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Settings } from '../settings'

const HOUR = 3_600_000
const PICTURE_HOURS = 24

interface Signed {
  readonly by: string
  readonly fileId: string
  /** A picture of this page instead of the file */
  readonly page?: number
  /** In degrees, as a document shows the page; without it, as it lies in the file */
  readonly rotation?: number | undefined
}

const textOf = ({ by, fileId, page, rotation }: Signed, end: string) =>
  JSON.stringify([by, fileId, page ?? null, end, ...(rotation === undefined ? [] : [rotation])])

/**
 * Addresses of files, for one account each. They are fetched without a token, also by workers and as pictures,
 * so they carry a signature, and end by themselves. The account's right is tested once more at each use.
 */
export function createFileAddresses({ key, publicUrl }: Pick<Settings, 'key' | 'publicUrl'>) {
  const secret = key('file addresses')
  const sign = (text: string) => createHmac('sha256', secret).update(text).digest('base64url')

  return {
    make(signed: Signed): string {
      const hours = signed.page === undefined ? 2 : PICTURE_HOURS + 1
      // The same for an hour: a list of documents that is asked for again says nothing new.
      const end = new Date((Math.floor(Date.now() / HOUR) + hours) * HOUR).toISOString()
      const query = new URLSearchParams({ by: signed.by, se: end, sig: sign(textOf(signed, end)) })
      if (signed.page !== undefined) query.set('page', String(signed.page))
      if (signed.rotation !== undefined) query.set('rotation', String(signed.rotation))
      return `${publicUrl}/files/${encodeURIComponent(signed.fileId)}?${query}`
    },
    /** Whose address it is, while it holds */
    read(fileId: string, query: URLSearchParams): Signed | null {
      const [by, end, signature] = [query.get('by') ?? '', query.get('se') ?? '', query.get('sig') ?? '']
      const numbers = ['page', 'rotation'].flatMap((name) => (query.has(name) ? [[name, Number(query.get(name))]] : []))
      const signed: Signed = { by, fileId, ...Object.fromEntries(numbers) }
      const [given, expected] = [Buffer.from(signature), Buffer.from(sign(textOf(signed, end)))]
      const isRight = given.length === expected.length && timingSafeEqual(given, expected)
      return isRight && Date.parse(end) > Date.now() ? signed : null
    },
  }
}

export type FileAddresses = ReturnType<typeof createFileAddresses>
