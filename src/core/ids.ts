/** A random identity of 32 hexadecimal digits: markups, documents, pages, messages and tabs carry one. */
export const newId = (): string => newUuid().replaceAll('-', '')

/** The same with its dashes, as the server keeps the ids of page scales. */
export const newUuid = (): string => randomUuid()

export const newUpperUuid = (): string => newUuid().toUpperCase()

function randomUuid(): string {
  // Pages that were opened without a certificate, say on a test machine of the local network, have no randomUUID.
  if ('randomUUID' in crypto) return crypto.randomUUID()
  const bytes = (crypto as Crypto).getRandomValues(new Uint8Array(16))
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-')
}
