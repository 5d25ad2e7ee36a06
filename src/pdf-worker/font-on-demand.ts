import { singleFlight } from '@/core/async/calls'
import type { FallbackFontFile } from '@/engine/fallback-fonts'
import type { FallbackFont } from './contract'

/** Few files need these fonts, which take twenty megabytes together: each is fetched when a text first asks for it. */
export function fontOnDemand({ name, url }: FallbackFont): FallbackFontFile {
  let bytes: Uint8Array | undefined
  return {
    name,
    get bytes() {
      return bytes
    },
    fetch: singleFlight(async () => {
      if (bytes) return true
      try {
        const response = await fetch(url)
        if (!response.ok) throw new Error(`${response.status}`)
        bytes = new Uint8Array(await response.arrayBuffer())
      } catch (failure) {
        console.error('A fallback font is missing:', url, failure)
        return false
      }
      return true
    }),
  }
}
