import type { FallbackFontFile } from '@/engine/fallback-fonts'
import type { FallbackFont } from './contract'

/** Blocks this worker, for the engine can't wait in the middle of a page. */
function fetchNow(url: string): Uint8Array {
  const request = new XMLHttpRequest()
  request.open('GET', url, false)
  request.responseType = 'arraybuffer'
  try {
    request.send()
    if (request.status === 200) return new Uint8Array(request.response as ArrayBuffer)
    console.error('A fallback font is missing:', url, request.status)
  } catch (failure) {
    console.error('A fallback font is missing:', url, failure)
  }
  return new Uint8Array()
}

/** Few files need these fonts, which take ten megabytes together: each is fetched when a text first asks for it. */
export function fontOnDemand({ name, url }: FallbackFont): FallbackFontFile {
  let bytes: Uint8Array | undefined
  return {
    name,
    get bytes() {
      bytes ??= fetchNow(url)
      return bytes
    },
  }
}
