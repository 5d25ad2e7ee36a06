import { PdfBool, PdfDict, PdfName, PdfNumber, PdfString } from './library'
import type { SecurityHandler } from './object-store'

/** Writes texts and streams as the file's own protection wants them. */
export interface Encryption {
  readonly dictionary: PdfDict
  string(bytes: Uint8Array, number: number, generation: number): Uint8Array
  stream(bytes: Uint8Array, number: number, generation: number, type?: string): Uint8Array
}

type EncryptionSettings = SecurityHandler['encryption']

/** Written from its settings: as an object of the file it would come back decrypted, though it never was encrypted. */
function encryptionDictionary(settings: EncryptionSettings): PdfDict {
  const dict = new PdfDict()
  const names = { Filter: settings.filter, StmF: settings.streamFilter, StrF: settings.stringFilter }
  const strings = {
    O: settings.ownerHash,
    U: settings.userHash,
    OE: settings.ownerEncryptionKey,
    UE: settings.userEncryptionKey,
    Perms: settings.permsValue,
  }
  for (const [key, value] of Object.entries(names)) if (value) dict.set(key, PdfName.of(value))
  for (const [key, value] of Object.entries(strings)) if (value) dict.set(key, PdfString.fromBytes(value))
  dict.set('V', PdfNumber.of(settings.version))
  dict.set('R', PdfNumber.of(settings.revision))
  dict.set('P', PdfNumber.of(settings.permissionsRaw))
  dict.set('Length', PdfNumber.of(settings.keyLengthBits))
  if (!settings.encryptMetadata) dict.set('EncryptMetadata', PdfBool.of(false))
  if (settings.cryptFilters) {
    const filters = [...settings.cryptFilters].map(([key, { cfm, length }]): [string, PdfDict] => {
      const filter = new PdfDict([['CFM', PdfName.of(cfm)]])
      if (length) filter.set('Length', PdfNumber.of(length))
      return [key, filter]
    })
    dict.set('CF', new PdfDict(filters))
  }
  return dict
}

/** A protected file stays protected: whoever could open it before can do so afterwards. */
export function encryptionOf(handler: SecurityHandler | undefined): Encryption | undefined {
  if (!handler?.isAuthenticated) return undefined
  return {
    get dictionary() {
      return encryptionDictionary(handler.encryption)
    },
    string: (bytes, number, generation) => handler.encryptString(bytes, number, generation),
    stream: (bytes, number, generation, type) =>
      handler.shouldEncryptStream(type) ? handler.encryptStream(bytes, number, generation) : bytes,
  }
}
