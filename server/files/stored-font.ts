import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import type { FallbackFontFile } from '@/engine/fallback-fonts'

/** Is read when a text first asks for it, in the middle of the drawing: few files need these fonts. */
export function storedFont(path: string): FallbackFontFile {
  let bytes: Uint8Array | undefined
  let isMissing = false
  return {
    name: basename(path),
    get bytes() {
      if (bytes || isMissing) return bytes
      try {
        bytes = readFileSync(path)
      } catch (failure) {
        // The engine wouldn't survive an error here, and can do without the letters.
        isMissing = true
        console.error('A fallback font is missing:', failure)
      }
      return bytes
    },
  }
}
