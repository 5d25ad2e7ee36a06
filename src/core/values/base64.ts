// String.fromCharCode takes its characters as arguments, and engines limit how many those may be.
const CHUNK = 0x8000

/** One character per byte. */
export function bytesToBinaryString(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += CHUNK) {
    text += String.fromCharCode(...bytes.subarray(start, start + CHUNK))
  }
  return text
}

export function binaryStringToBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length)
  for (let i = 0; i < text.length; i += 1) bytes[i] = text.charCodeAt(i)
  return bytes
}

export function utf8ToBase64(text: string): string {
  return btoa(bytesToBinaryString(new TextEncoder().encode(text)))
}

/** Throws when the text is no base64; bytes that are no UTF-8 become U+FFFD. */
export function base64ToUtf8(text: string): string {
  return new TextDecoder('utf-8', { ignoreBOM: true }).decode(binaryStringToBytes(atob(text)))
}
