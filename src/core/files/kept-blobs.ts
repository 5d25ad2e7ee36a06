import { isWebKit } from '../platform/platform'

/** A `Blob` as a database of the browser has it. WebKit takes none in private windows, so there its bytes are kept. */
export type KeptBlob = Blob | { readonly buffer: ArrayBuffer; readonly type: string }

export const toKeptBlob = async (blob: Blob): Promise<KeptBlob> =>
  isWebKit() ? { buffer: await blob.arrayBuffer(), type: blob.type } : blob

/** Nothing for what is damaged. */
export function fromKeptBlob(kept: KeptBlob | undefined): Blob | undefined {
  if (kept instanceof Blob) return kept
  return kept?.buffer && new Blob([kept.buffer], { type: kept.type })
}
