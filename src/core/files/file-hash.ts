/** Large enough to be fast, small enough for the memory of a phone */
const BLOCK = 8 * 1024 * 1024

const toHex = (bytes: ArrayBuffer) => Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0'))

/**
 * The same for files of the same content only. It is made of the hashes of blocks, so that a large file is never in memory
 * as a whole. Undefined in pages without a certificate, where browsers offer no hashes.
 */
export async function hashFile(file: Blob, onProgress?: (part: number) => void): Promise<string | undefined> {
  // The types don't know such pages.
  const subtle: SubtleCrypto | undefined = crypto.subtle
  if (!subtle) return undefined
  const blocks: ArrayBuffer[] = []
  for (let start = 0; start < file.size; start += BLOCK) {
    blocks.push(await subtle.digest('SHA-256', await file.slice(start, start + BLOCK).arrayBuffer()))
    onProgress?.(Math.min(1, (start + BLOCK) / file.size))
  }
  return toHex(await subtle.digest('SHA-256', await new Blob(blocks).arrayBuffer())).join('')
}
