const BLOCK = 1024 * 1024
const MAX_BLOCKS = 32

const toHex = (bytes: ArrayBuffer) => Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0'))

/**
 * The same for files of the same content. Of a large one, blocks from its first to its last byte stand for the whole: no
 * program changes a PDF without changing its end, and nobody waits until gigabytes are read. Undefined in pages without
 * a certificate, where browsers offer no hashes.
 */
export async function hashFile(file: Blob): Promise<string | undefined> {
  // The types don't know such pages.
  const subtle: SubtleCrypto | undefined = crypto.subtle
  if (!subtle) return undefined
  const last = Math.max(0, file.size - BLOCK)
  const count = Math.min(MAX_BLOCKS, Math.ceil(last / BLOCK) + 1)
  const starts = Array.from({ length: count }, (_, index) => Math.floor((last * index) / Math.max(1, count - 1)))
  const blocks = starts.map((start) => file.slice(start, start + BLOCK))
  const bytes = await new Blob([String(file.size), ...blocks]).arrayBuffer()
  return toHex(await subtle.digest('SHA-256', bytes)).join('')
}
