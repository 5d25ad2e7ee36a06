import { areEqualBytes, joinBytes } from '@/core/values/bytes'
import { ByteSink } from './byte-sink'
import { type CrossReference, lastCrossReference, writeCrossReferenceStream } from './cross-reference'
import { encryptionOf, sealedNumber } from './encryption'
import { PdfArray, PdfDict, PdfName, PdfNumber, type PdfObject, PdfRef, PdfStream } from './library'
import type { ObjectStore } from './object-store'
import { ObjectWriter } from './object-writer'

/** Objects packed into one object stream. */
const PACK_SIZE = 200

/** Tells apart what has the same length; equal numbers still need a look at the bytes. */
function hashOf(bytes: Uint8Array): number {
  let hash = 0x811c9dc5
  for (let i = 0; i < bytes.length; i++) hash = Math.imul(hash ^ (bytes[i] ?? 0), 0x01000193)
  return hash
}

/**
 * Fonts and logos that came with several files are written once: whatever names a copy names the first one then.
 * Answers the numbers of the copies.
 */
function shareEqualStreams(objects: ReadonlyMap<number, PdfObject>, numbers: Map<PdfRef, number>): Set<number> {
  const streams = [...objects].flatMap(([number, object]) => (object instanceof PdfStream ? [{ object, number }] : []))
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
      if (known && areEqualBytes(known.object.data, candidate.object.data)) copies.set(candidate.number, known.number)
      else seen.set(key, candidate)
    }
  }
  for (const [ref, number] of numbers) numbers.set(ref, first(number))
  return new Set(copies.keys())
}

interface Reachable {
  readonly objects: ReadonlyMap<number, PdfObject>
  readonly numbers: Map<PdfRef, number>
  readonly trailer: PdfDict
}

/** Counts from 1, around what must keep its number. */
function numberObjects(found: ReadonlyMap<PdfRef, PdfObject>): Omit<Reachable, 'trailer'> {
  const objects = new Map<number, PdfObject>()
  const numbers = new Map<PdfRef, number>()
  const place = (number: number, ref: PdfRef, object: PdfObject) => {
    objects.set(number, object)
    numbers.set(ref, number)
  }
  for (const [ref, object] of found) {
    const number = sealedNumber(object)
    if (number !== undefined && !objects.has(number)) place(number, ref, object)
  }
  let next = 1
  for (const [ref, object] of found) {
    if (numbers.has(ref)) continue
    while (objects.has(next)) next++
    place(next, ref, object)
  }
  return { objects, numbers }
}

/** Whatever nothing leads to any more stays behind. */
function findReachable(store: ObjectStore): Reachable {
  const found = new Map<PdfRef, PdfObject>()
  const missing = new Set<PdfRef>()
  const queue: PdfObject[] = []
  const visit = (value: PdfObject | undefined) => {
    if (value instanceof PdfRef) {
      if (found.has(value) || missing.has(value)) return
      const object = store.resolve(value)
      if (object === undefined) {
        missing.add(value)
        return
      }
      found.set(value, object)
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
  return { ...numberObjects(found), trailer }
}

const HEADER = '%PDF-1.7\n%\xe2\xe3\xcf\xd3\n'

/** Whether this has written the file. Others begin theirs so, too, but don't end them like this. */
export function isOwnSave(file: Uint8Array): boolean {
  const read = (start: number, length: number) => new TextDecoder('latin1').decode(file.subarray(start, start + length))
  return read(0, HEADER.length) === HEADER && read(lastCrossReference(file), 2000).includes('/W [1 4 2]/Index [')
}

type NumberOf = (ref: PdfRef) => string
type Numbered = readonly [number: number, object: PdfObject]

/** Many small objects in one stream, which compresses them together. */
function packObjects(objects: readonly Numbered[], numberOf: NumberOf): PdfStream {
  const body = new ByteSink()
  const writer = new ObjectWriter(body, numberOf)
  let header = ''
  for (const [number, object] of objects) {
    header += `${number} ${body.position} `
    writer.write(object)
    body.writeAscii(' ')
  }
  const stream = new PdfStream([], joinBytes([new TextEncoder().encode(header), body.bytes()]))
  stream.set('Type', PdfName.of('ObjStm'))
  stream.set('N', PdfNumber.of(objects.length))
  stream.set('First', PdfNumber.of(header.length))
  return stream
}

/** The whole document anew: only what can be reached, packed. */
export function fullSave(store: ObjectStore, keepsProtection = true): Uint8Array<ArrayBuffer> {
  const encrypt = keepsProtection ? encryptionOf(store.nextSecurity) : undefined
  const { objects, numbers, trailer } = findReachable(store)
  const copies = shareEqualStreams(objects, numbers)
  const numberOf: NumberOf = (ref) => (numbers.has(ref) ? `${numbers.get(ref)} 0 R` : 'null')
  const out = new ByteSink()
  const writer = new ObjectWriter(out, numberOf)
  const entries: CrossReference[] = []
  const write = (stream: PdfStream, number: number) => {
    entries.push({ number, offset: out.position, generation: 0 })
    writer.writeIndirect(stream, number, 0, encrypt)
  }
  out.writeAscii(HEADER)

  const packable: Numbered[] = []
  let next = 1
  for (const [number, object] of objects) {
    next = Math.max(next, number + 1)
    if (!(object instanceof PdfStream)) packable.push([number, object])
    else if (!copies.has(number)) write(object, number)
  }
  for (let start = 0; start < packable.length; start += PACK_SIZE) {
    const pack = packable.slice(start, start + PACK_SIZE)
    for (const [place, [number]] of pack.entries()) {
      entries.push({ number, offset: next, generation: place, packed: true })
    }
    write(packObjects(pack, numberOf), next++)
  }
  const start = out.position
  if (encrypt) trailer.set('Encrypt', encrypt.dictionary)
  trailer.set('Size', PdfNumber.of(next + 1))
  entries.push({ number: next, offset: start, generation: 0 })
  writeCrossReferenceStream(writer, trailer, next, entries)
  out.writeAscii(`\nstartxref\n${start}\n%%EOF\n`)
  return out.bytes()
}
