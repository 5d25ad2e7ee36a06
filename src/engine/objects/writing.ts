import { zlibSync } from 'fflate'
import { ByteSink } from './byte-sink'
import {
  formatNumber,
  PdfArray,
  PdfBool,
  PdfDict,
  PdfName,
  PdfNumber,
  type PdfObject,
  PdfRef,
  PdfStream,
  PdfString,
} from './library'
import type { ObjectStore } from './object-store'

/** Objects packed into one object stream. */
const PACK_SIZE = 200

type StringForm = (bytes: Uint8Array) => Uint8Array
const plain: StringForm = (bytes) => bytes

function writeName(out: ByteSink, value: string) {
  const bytes = [...value].some((character) => character > '\xff')
    ? new TextEncoder().encode(value)
    : Uint8Array.from(value, (c) => c.charCodeAt(0))
  let text = '/'
  for (const byte of bytes) {
    const character = String.fromCharCode(byte)
    text +=
      byte < 33 || byte > 126 || '()<>[]{}/%#'.includes(character)
        ? `#${byte.toString(16).padStart(2, '0')}`
        : character
  }
  out.writeAscii(text)
}

function writeString(out: ByteSink, bytes: Uint8Array) {
  let text = '('
  for (const byte of bytes) {
    if (byte === 0x28 || byte === 0x29 || byte === 0x5c) text += `\\${String.fromCharCode(byte)}`
    else if (byte === 0x0d) text += '\\r'
    else text += String.fromCharCode(byte)
  }
  out.writeAscii(`${text})`)
}

/** Writes objects in PDF's syntax; `numberOf` and `stringForm` renumber and encrypt on the way. */
class ObjectWriter {
  constructor(
    private readonly out: ByteSink,
    private readonly numberOf: (ref: PdfRef) => string,
    private readonly compresses = true,
  ) {}

  write(value: PdfObject, stringForm = plain): void {
    const { out } = this
    if (value instanceof PdfNumber) out.writeAscii(formatNumber(value.value))
    else if (value instanceof PdfName) writeName(out, value.value)
    else if (value instanceof PdfRef) out.writeAscii(this.numberOf(value))
    else if (value instanceof PdfString) writeString(out, stringForm(value.bytes))
    else if (value instanceof PdfBool) out.writeAscii(`${value.value}`)
    else if (value instanceof PdfDict) this.writeFields(value, [], stringForm)
    else if (value instanceof PdfArray) {
      out.writeAscii('[')
      let first = true
      for (const entry of value) {
        if (!first) out.writeAscii(' ')
        first = false
        this.write(entry, stringForm)
      }
      out.writeAscii(']')
    } else out.writeAscii('null')
  }

  private writeFields(dict: PdfDict, without: readonly string[], stringForm: StringForm, extra = '') {
    this.out.writeAscii(`<<${extra}`)
    for (const [key, value] of dict) {
      if (without.includes(key.value)) continue
      writeName(this.out, key.value)
      this.out.writeAscii(' ')
      this.write(value, stringForm)
    }
    this.out.writeAscii('>>')
  }

  writeStream(stream: PdfStream, encrypt: Encryption | undefined, number: number, generation: number) {
    // Uncompressed content is what was written by hand or set anew.
    const isPlain = this.compresses && !stream.has('Filter') && stream.data.length > 100
    const packed = isPlain ? zlibSync(stream.data) : undefined
    const data = encrypt?.stream(packed ?? stream.data, number, generation, stream.getName('Type')?.value)
    const bytes = data ?? packed ?? stream.data
    this.writeFields(
      stream,
      ['Length'],
      encrypt ? (text) => encrypt.string(text, number, generation) : plain,
      `/Length ${bytes.length}${packed ? '/Filter/FlateDecode' : ''}`,
    )
    this.out.writeAscii('stream\n')
    this.out.writeBytes(bytes)
    this.out.writeAscii('\nendstream')
  }

  writeIndirect(value: PdfObject, number: number, generation: number, encrypt: Encryption | undefined) {
    this.out.writeAscii(`${number} ${generation} obj\n`)
    if (value instanceof PdfStream) this.writeStream(value, encrypt, number, generation)
    else this.write(value, encrypt ? (text) => encrypt.string(text, number, generation) : plain)
    this.out.writeAscii('\nendobj\n')
  }
}

interface Encryption {
  readonly dictionary: PdfDict
  string(bytes: Uint8Array, number: number, generation: number): Uint8Array
  stream(bytes: Uint8Array, number: number, generation: number, type?: string): Uint8Array
}

type EncryptionSettings = NonNullable<ObjectStore['pdf']['context']['info']['securityHandler']>['encryption']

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
function encryptionOf(store: ObjectStore): Encryption | undefined {
  const handler = store.pdf.context.info.securityHandler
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

const isChanged = (value: PdfObject): boolean => {
  if (value instanceof PdfDict) return value.dirty || [...value].some(([, entry]) => isChanged(entry))
  if (value instanceof PdfArray) return value.dirty || [...value].some(isChanged)
  return false
}

const reference = (ref: PdfRef) => `${ref.objectNumber} ${ref.generation} R`

/** The offset behind the last "startxref", where an update must point back to. */
function lastCrossReference(bytes: Uint8Array): number {
  for (const length of [2048, 1_000_000]) {
    const found = /startxref\s+(\d+)(?![\s\S]*startxref)/.exec(
      new TextDecoder('latin1').decode(bytes.subarray(-length)),
    )
    if (found) return Number(found[1])
  }
  return 0
}

/**
 * Everything that has changed since the file was opened, to stand behind its bytes. Compressing is a waste for updates
 * that are read once and never stored.
 */
export function appendedUpdate(store: ObjectStore, base: Uint8Array, compresses = true): Uint8Array<ArrayBuffer> {
  const { registry } = store.pdf.context
  const encrypt = encryptionOf(store)
  const out = new ByteSink()
  const writer = new ObjectWriter(out, reference, compresses)
  const entries: { number: number; generation: number; offset: number }[] = []
  const encryptRef = store.trailer.getRef('Encrypt')
  out.writeAscii('\n')
  const changed = [...registry.getLoadedObjects()].filter(([ref, object]) => ref !== encryptRef && isChanged(object))
  for (const [ref, object] of new Map([...changed, ...registry.getNewObjects()])) {
    entries.push({ number: ref.objectNumber, generation: ref.generation, offset: base.length + out.position })
    writer.writeIndirect(object, ref.objectNumber, ref.generation, encrypt)
  }
  const { usesXRefStreams } = store.pdf
  const trailer = new PdfDict([
    ['Size', PdfNumber.of(registry.nextObjectNumber + (usesXRefStreams ? 1 : 0))],
    ['Prev', PdfNumber.of(lastCrossReference(base))],
  ])
  for (const key of ['Root', 'Info', 'ID', 'Encrypt']) {
    const value = store.trailer.get(key)
    if (value) trailer.set(key, value)
  }
  const start = base.length + out.position
  if (usesXRefStreams) {
    // A file keeps to one kind of cross-reference.
    const number = registry.nextObjectNumber
    entries.push({ number, generation: 0, offset: start })
    writeCrossReferenceStream(writer, trailer, number, entries)
  } else {
    out.writeAscii('xref\n')
    for (const { number, generation, offset } of entries)
      out.writeAscii(`${number} 1\n${`${offset}`.padStart(10, '0')} ${`${generation}`.padStart(5, '0')} n\r\n`)
    out.writeAscii('trailer\n')
    writer.write(trailer)
  }
  out.writeAscii(`\nstartxref\n${start}\n%%EOF\n`)
  return out.bytes()
}

interface CrossReference {
  readonly number: number
  /** Where the object stands in the file, or the stream that it is packed in. */
  readonly offset: number
  /** Generation, or place inside the stream. */
  readonly generation: number
  readonly packed?: boolean
}

function writeCrossReferenceStream(
  writer: ObjectWriter,
  trailer: PdfDict,
  number: number,
  entries: readonly CrossReference[],
) {
  const sorted = [...entries].sort((a, b) => a.number - b.number)
  const rows = new Uint8Array(sorted.length * 7)
  const view = new DataView(rows.buffer)
  const index: number[] = []
  sorted.forEach((entry, i) => {
    view.setUint8(i * 7, entry.packed ? 2 : 1)
    view.setUint32(i * 7 + 1, entry.offset)
    view.setUint16(i * 7 + 5, entry.generation)
    const [first = 0, count = 0] = index.slice(-2)
    if (index.length && first + count === entry.number) index[index.length - 1] = count + 1
    else index.push(entry.number, 1)
  })
  const stream = new PdfStream(trailer, rows)
  stream.set('Type', PdfName.of('XRef'))
  stream.set('W', PdfArray.of(PdfNumber.of(1), PdfNumber.of(4), PdfNumber.of(2)))
  stream.set('Index', new PdfArray(index.map((value) => PdfNumber.of(value))))
  writer.writeIndirect(stream, number, 0, undefined)
}

/** Tells apart what has the same length; equal numbers still need a look at the bytes. */
function hashOf(bytes: Uint8Array): number {
  let hash = 0x811c9dc5
  for (let i = 0; i < bytes.length; i++) hash = Math.imul(hash ^ (bytes[i] ?? 0), 0x01000193)
  return hash
}

const areEqual = (a: Uint8Array, b: Uint8Array) => a.length === b.length && a.every((byte, index) => byte === b[index])

/**
 * Fonts and logos that came with several files are written once: whatever names a copy names the first one then.
 * Answers the numbers of the copies.
 */
function shareEqualStreams(objects: readonly PdfObject[], numbers: Map<PdfRef, number>): Set<number> {
  const streams = objects.flatMap((object, index) =>
    object instanceof PdfStream ? [{ object, number: index + 1 }] : [],
  )
  const lengths = new Map<number, number>()
  for (const { object } of streams) lengths.set(object.data.length, (lengths.get(object.data.length) ?? 0) + 1)
  const candidates = streams
    .filter(({ object }) => (lengths.get(object.data.length) ?? 0) > 1)
    .map((stream) => ({ ...stream, hash: hashOf(stream.object.data) }))
  const copies = new Map<number, number>()
  const first = (number: number): number => {
    const known = copies.get(number)
    return known === undefined ? number : first(known)
  }
  // Masks first, then the pictures that name them, then the forms that show these.
  for (let round = 0; round < 3; round++) {
    const seen = new Map<string, (typeof candidates)[number]>()
    for (const candidate of candidates) {
      if (copies.has(candidate.number)) continue
      const fields = new ByteSink()
      const writer = new ObjectWriter(fields, (ref) => `${first(numbers.get(ref) ?? 0)} 0 R`)
      writer.write(new PdfDict([...candidate.object].filter(([key]) => key.value !== 'Length')))
      const key = `${candidate.hash} ${new TextDecoder('latin1').decode(fields.bytes())}`
      const known = seen.get(key)
      if (known && areEqual(known.object.data, candidate.object.data)) copies.set(candidate.number, known.number)
      else seen.set(key, candidate)
    }
  }
  for (const [ref, number] of numbers) numbers.set(ref, first(number))
  return new Set(copies.keys())
}

/** The whole document anew: only what can be reached, packed. */
export function fullSave(store: ObjectStore): Uint8Array<ArrayBuffer> {
  const encrypt = encryptionOf(store)
  const numbers = new Map<PdfRef, number>()
  const objects: PdfObject[] = []
  const missing = new Set<PdfRef>()

  const queue: PdfObject[] = []
  const visit = (value: PdfObject | undefined) => {
    if (value instanceof PdfRef) {
      if (numbers.has(value) || missing.has(value)) return
      const object = store.resolve(value)
      if (object === undefined) {
        missing.add(value)
        return
      }
      objects.push(object)
      numbers.set(value, objects.length)
      queue.push(object)
    } else if (value instanceof PdfDict) for (const [, entry] of value) visit(entry)
    else if (value instanceof PdfArray) for (const entry of value) visit(entry)
  }
  const trailer = new PdfDict()
  for (const key of ['Root', 'Info', 'ID']) {
    const value = store.trailer.get(key)
    if (!value) continue
    trailer.set(key, value)
    visit(value)
  }
  for (let next = queue.pop(); next; next = queue.pop()) {
    if (next instanceof PdfDict) for (const [, entry] of next) visit(entry)
    else if (next instanceof PdfArray) for (const entry of next) visit(entry)
  }

  const copies = shareEqualStreams(objects, numbers)
  const numberOf = (ref: PdfRef) => (numbers.has(ref) ? `${numbers.get(ref)} 0 R` : 'null')
  const out = new ByteSink()
  const writer = new ObjectWriter(out, numberOf)
  const entries: CrossReference[] = []
  out.writeAscii('%PDF-1.7\n%\xe2\xe3\xcf\xd3\n')

  const packable: number[] = []
  objects.forEach((object, index) => {
    const number = index + 1
    if (!(object instanceof PdfStream)) packable.push(number)
    else if (!copies.has(number)) {
      entries.push({ number, offset: out.position, generation: 0 })
      writer.writeIndirect(object, number, 0, encrypt)
    }
  })
  let next = objects.length + 1
  for (let start = 0; start < packable.length; start += PACK_SIZE) {
    const number = next++
    const body = new ByteSink()
    const bodyWriter = new ObjectWriter(body, numberOf)
    let header = ''
    packable.slice(start, start + PACK_SIZE).forEach((packed, place) => {
      header += `${packed} ${body.position} `
      const object = objects[packed - 1]
      if (object) bodyWriter.write(object)
      body.writeAscii(' ')
      entries.push({ number: packed, offset: number, generation: place, packed: true })
    })
    const data = new Uint8Array(header.length + body.position)
    data.set(new TextEncoder().encode(header))
    data.set(body.bytes(), header.length)
    const stream = new PdfStream([], data)
    stream.set('Type', PdfName.of('ObjStm'))
    stream.set('N', PdfNumber.of(Math.min(PACK_SIZE, packable.length - start)))
    stream.set('First', PdfNumber.of(header.length))
    entries.push({ number, offset: out.position, generation: 0 })
    writer.writeIndirect(stream, number, 0, encrypt)
  }
  const start = out.position
  if (encrypt) trailer.set('Encrypt', encrypt.dictionary)
  trailer.set('Size', PdfNumber.of(next + 1))
  entries.push({ number: next, offset: start, generation: 0 })
  writeCrossReferenceStream(writer, trailer, next, entries)
  out.writeAscii(`\nstartxref\n${start}\n%%EOF\n`)
  return out.bytes()
}
