// The format in which a modelling kernel writes solid bodies: records that name one another by their numbers

export class Pointer {
  constructor(readonly to: number) {}
}

/** Places and directions are three numbers in a row. */
type Field = number | boolean | string | Pointer

export interface BodyRecord {
  /** "edge", or "ellipse-curve" */
  readonly name: string
  readonly fields: readonly Field[]
}

/** What the next value is */
enum Tag {
  Char = 2,
  Short = 3,
  Long = 4,
  Float = 5,
  Double = 6,
  Text = 7,
  LongerText = 8,
  LongText = 9,
  True = 10,
  False = 11,
  Pointer = 12,
  Name = 13,
  PartOfName = 14,
  Begin = 15,
  End = 16,
  EndOfRecord = 17,
  Literal = 18,
  Place = 19,
  Direction = 20,
  Choice = 21,
  Pair = 22,
  LongLong = 23,
}

/** "ASM BinaryFile4", then its version and how many records it has */
const HEADER = /^A(SM|CIS) BinaryFile/
const HEADER_LENGTH = 31

function toField(word: string): Field {
  if (word.startsWith('$')) return new Pointer(Number(word.slice(1)))
  const value = Number(word)
  return Number.isNaN(value) ? word === 'reversed' || word : value
}

/** Older files have words: "edge $-1 $3 $4 $7 $9 forward #" */
const readWords = (text: string): BodyRecord[] =>
  text.split('#').flatMap((record) => {
    const words = record.trim().split(/\s+/)
    // Before the first one stands what the whole is about.
    const start = words.findIndex((word, index) => /^[a-z]/i.test(word) && words[index + 1]?.startsWith('$'))
    return start < 0 ? [] : { name: words[start] ?? '', fields: words.slice(start + 1).map(toField) }
  })

export function readRecords(bytes: Uint8Array): BodyRecord[] {
  if (!HEADER.test(new TextDecoder('latin1').decode(bytes.subarray(0, 15))))
    return readWords(new TextDecoder('latin1').decode(bytes))
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const records: BodyRecord[] = []
  let fields: Field[] = []
  let names: string[] = []
  let at = HEADER_LENGTH
  const skip = (length: number) => {
    at += length
    return at - length
  }
  const text = (length: number) => new TextDecoder('latin1').decode(bytes.subarray(skip(length), at))
  const numbers = (count: number) => {
    for (let index = 0; index < count; index++) fields.push(view.getFloat64(skip(8), true))
  }
  while (at < bytes.length) {
    const tag: Tag = view.getUint8(skip(1))
    if (tag === Tag.EndOfRecord) {
      records.push({ name: names.join('-'), fields })
      fields = []
      names = []
    } else if (tag === Tag.PartOfName || tag === Tag.Name) {
      const name = text(view.getUint8(skip(1)))
      // Later ones tell what kind of curve follows.
      const isOfRecord = fields.every((field) => typeof field === 'string' || typeof field === 'number')
      if (isOfRecord) names.push(name)
      else fields.push(name)
    } else if (tag === Tag.Char) skip(1)
    else if (tag === Tag.Short) fields.push(view.getInt16(skip(2), true))
    else if (tag === Tag.Long || tag === Tag.Choice) fields.push(view.getInt32(skip(4), true))
    else if (tag === Tag.Pointer) fields.push(new Pointer(view.getInt32(skip(4), true)))
    else if (tag === Tag.Float) fields.push(view.getFloat32(skip(4), true))
    else if (tag === Tag.Double) numbers(1)
    else if (tag === Tag.Place || tag === Tag.Direction) numbers(3)
    else if (tag === Tag.Pair) numbers(2)
    else if (tag === Tag.LongLong) skip(8)
    else if (tag === Tag.Text) fields.push(text(view.getUint8(skip(1))))
    else if (tag === Tag.LongerText) fields.push(text(view.getUint16(skip(2), true)))
    else if (tag === Tag.LongText || tag === Tag.Literal) fields.push(text(view.getUint32(skip(4), true)))
    else if (tag === Tag.True || tag === Tag.False) fields.push(tag === Tag.True)
    else if (tag !== Tag.Begin && tag !== Tag.End) break
  }
  return records
}

export const pointersOf = ({ fields }: BodyRecord) => fields.filter((field) => field instanceof Pointer)

/** What follows the last pointer: the record's own values */
export function valuesOf({ fields }: BodyRecord): number[] {
  const last = fields.findLastIndex((field) => field instanceof Pointer)
  return fields.slice(last + 1).filter((field) => typeof field === 'number')
}
