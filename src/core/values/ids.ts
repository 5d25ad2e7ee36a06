/** A random identity of 32 hexadecimal digits: markups, documents, pages, messages and tabs carry one. */
export const newId = (): string => newUuid().replaceAll('-', '')

/** The same with its dashes, as the server keeps the ids of page scales. */
export function newUuid(): string {
  // Pages that were opened without a certificate, say on a test machine of the local network, have no randomUUID.
  if ('randomUUID' in crypto) return crypto.randomUUID()
  const bytes = (crypto as Crypto).getRandomValues(new Uint8Array(16))
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-')
}

export const newUpperUuid = (): string => newUuid().toUpperCase()

/** The same text gives the same id, everywhere and always. */
export function derivedId(text: string): string {
  let id = ''
  for (let part = 0; part < 4; part++) {
    let hash = 0x811c9dc5 ^ (part * 0x9e3779b1)
    for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193)
    hash = Math.imul(hash ^ (hash >>> 15), 0x85ebca6b)
    hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35)
    id += ((hash ^ (hash >>> 16)) >>> 0).toString(16).padStart(8, '0')
  }
  return id
}
