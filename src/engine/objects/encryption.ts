import {
  PdfArray,
  PdfBool,
  PdfDict,
  PdfName,
  PdfNumber,
  type PdfObject,
  type PdfRef,
  PdfStream,
  PdfString,
} from './library'
import type { SecurityHandler } from './object-store'

/** Writes texts and streams as the file's own protection wants them. */
export interface Encryption {
  readonly dictionary: PdfDict
  string(bytes: Uint8Array, number: number, generation: number): Uint8Array
  /** The bytes as they are to stand in the file; the stream itself tells which filter holds for it. */
  stream(bytes: Uint8Array, number: number, generation: number, stream: PdfStream): Uint8Array
}

type EncryptionSettings = SecurityHandler['encryption']

/** Written from its settings: as an object of the file it would come back decrypted, though it never was encrypted. */
function encryptionDictionary(settings: EncryptionSettings): PdfDict {
  const dict = new PdfDict()
  const names = {
    Filter: settings.filter,
    StmF: settings.streamFilter,
    StrF: settings.stringFilter,
    EFF: settings.embeddedFileFilter,
  }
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
    const filters = [...settings.cryptFilters].map(([key, { cfm, length, authEvent }]): [string, PdfDict] => {
      const filter = new PdfDict([['CFM', PdfName.of(cfm)]])
      if (authEvent) filter.set('AuthEvent', PdfName.of(authEvent))
      // Readers that go by this number know one for the longest keys, but files name others.
      const bytes = cfm === 'AESV3' ? 32 : length
      if (bytes) filter.set('Length', PdfNumber.of(bytes))
      return [key, filter]
    })
    dict.set('CF', new PdfDict(filters))
  }
  return dict
}

/** Files that protect nothing but their attachments can be read without the password that those want. */
export const isReadable = ({ isAuthenticated, encryption }: SecurityHandler) =>
  isAuthenticated || (encryption.streamFilter === 'Identity' && encryption.stringFilter === 'Identity')

const keyOf = (handler: SecurityHandler) => Reflect.get(handler, 'encryptionKey') as Uint8Array | null

/** Some programs fill short keys up with zeros before they use them, which PDFium doesn't know. */
export const hasFilledKeys = (handler: SecurityHandler) =>
  handler.encryption.version === 4 && (keyOf(handler)?.length ?? 0) > handler.encryption.keyLengthBits / 8

/** The same protection for a file that is written anew, so that every program can read it. */
export function withPlainKeys(handler: SecurityHandler): SecurityHandler {
  if (!hasFilledKeys(handler)) return handler
  const twin: SecurityHandler = Object.create(handler)
  const key = keyOf(handler)?.subarray(0, handler.encryption.keyLengthBits / 8)
  Reflect.get(handler, 'setAuthenticated').call(twin, key, handler.hasOwnerAccess)
  return twin
}

/** A stream may name its filter itself; attachments and descriptions can have another one than all else. */
function filterOf(stream: PdfStream, settings: EncryptionSettings): string | undefined {
  const [filter, parameters] = ['Filter', 'DecodeParms'].map((key) => {
    const value = stream.get(key)
    return value instanceof PdfArray ? value.at(0) : value
  })
  if (settings.version >= 4 && filter instanceof PdfName && filter.value === 'Crypt')
    return (parameters instanceof PdfDict && parameters.getName('Name')?.value) || 'Identity'
  const type = stream.getName('Type')?.value
  if (type === 'Metadata' && !settings.encryptMetadata) return 'Identity'
  return type === 'EmbeddedFile' ? settings.embeddedFileFilter : settings.streamFilter
}

/** The library knows one filter for all streams: a twin of its handler has the other one in that place. */
function cipherOf(handler: SecurityHandler, stream: PdfStream) {
  const streamFilter = filterOf(stream, handler.encryption)
  if (streamFilter === handler.encryption.streamFilter) return handler.streamHandler
  const twin: SecurityHandler = Object.create(handler, {
    encryptDict: { value: { ...handler.encryption, streamFilter } },
  })
  Reflect.get(handler, 'setAuthenticated').call(twin, keyOf(handler), handler.hasOwnerAccess)
  return twin.streamHandler
}

/** Numbers of streams that nobody could read so far, by their content: old ciphers mix the number into the key. */
const sealed = new WeakMap<Uint8Array, number>()

export const sealedNumber = (object: PdfObject) => (object instanceof PdfStream ? sealed.get(object.data) : undefined)

/** Sets right what the library makes of streams that have a filter of their own. */
export function streamReader(handler: SecurityHandler): (stream: PdfStream, ref: PdfRef) => PdfStream {
  if (!handler.isAuthenticated)
    return (stream, { objectNumber }) => {
      sealed.set(stream.data, objectNumber)
      return stream
    }
  const decrypt = (cipher: typeof handler.streamHandler, data: Uint8Array, number: number, generation: number) => {
    try {
      return cipher?.decryptStream(data, number, generation) ?? data
    } catch {
      // Damaged, or meant for another filter.
      return data
    }
  }
  const encrypted = new WeakMap<Uint8Array, Uint8Array>()
  handler.decryptStream = (data, ...place) => {
    const decrypted = decrypt(handler.streamHandler, data, ...place)
    encrypted.set(decrypted, data)
    return decrypted
  }
  return (stream, { objectNumber, generation }) => {
    const cipher = cipherOf(handler, stream)
    if (cipher === handler.streamHandler) return stream
    const data = encrypted.get(stream.data) ?? stream.data
    return new PdfStream(stream, decrypt(cipher, data, objectNumber, generation))
  }
}

/** A protected file stays protected: whoever could open it before can do so afterwards. */
export function encryptionOf(handler: SecurityHandler | undefined): Encryption | undefined {
  if (!handler || !isReadable(handler)) return undefined
  const { isAuthenticated } = handler
  return {
    get dictionary() {
      return encryptionDictionary(handler.encryption)
    },
    string: (bytes, number, generation) => (isAuthenticated ? handler.encryptString(bytes, number, generation) : bytes),
    stream: (bytes, number, generation, stream) =>
      (isAuthenticated && cipherOf(handler, stream)?.encryptStream(bytes, number, generation)) || bytes,
  }
}
