import { Name, type PdfInput } from './objects/values'

/** One operator of a content stream with what stands before it. */
export interface ContentOperation {
  readonly operator: string
  readonly operands: readonly PdfInput[]
  /** Where it begins and ends, operands included. */
  readonly start: number
  readonly end: number
}

const SPACE = 1
const DELIMITER = 2
const KIND = new Uint8Array(256)
for (const code of [0, 9, 10, 12, 13, 32]) KIND[code] = SPACE
for (const character of '()<>[]{}/%') KIND[character.charCodeAt(0)] = DELIMITER

const MAX_DEPTH = 50

/** Reads a content stream's syntax; damage ends it early rather than failing. */
class ContentReader {
  position = 0

  constructor(private readonly bytes: Uint8Array) {}

  get atEnd() {
    return this.position >= this.bytes.length
  }

  skipSpace() {
    const { bytes } = this
    for (;;) {
      const code = bytes[this.position]
      if (code === undefined) return
      if (KIND[code] === SPACE) this.position++
      else if (code === 0x25)
        while (!this.atEnd && bytes[this.position] !== 10 && bytes[this.position] !== 13) this.position++
      else return
    }
  }

  private word(): string {
    const { bytes } = this
    let word = ''
    for (let code = bytes[this.position]; code !== undefined && KIND[code] === 0; code = bytes[++this.position]) {
      word += String.fromCharCode(code)
    }
    return word
  }

  /** Plans are millions of these: as most are written, they are read without making a text of them. */
  private plainNumber(): number | undefined {
    const { bytes } = this
    let at = this.position
    const isNegative = bytes[at] === 0x2d
    if (isNegative) at++
    const start = at
    let digits = 0
    let point = -1
    let code = bytes[at] ?? 0
    for (; KIND[code] === 0 && at < bytes.length; code = bytes[++at] ?? 0) {
      if (code >= 0x30 && code <= 0x39) digits = digits * 10 + code - 0x30
      else if (code === 0x2e && point < 0) point = at
      else return undefined
    }
    const length = at - start - (point < 0 ? 0 : 1)
    // Whole numbers of more digits aren't exact.
    if (length < 1 || length > 15) return undefined
    this.position = at
    const size = point < 0 ? digits : digits / 10 ** (at - point - 1)
    return isNegative ? -size : size
  }

  private literalString(): Uint8Array {
    const out: number[] = []
    let depth = 1
    for (this.position++; !this.atEnd; this.position++) {
      const code = this.bytes[this.position] ?? 0
      if (code === 0x28) depth++
      else if (code === 0x29 && --depth === 0) break
      if (code !== 0x5c) {
        out.push(code)
        continue
      }
      const next = this.bytes[++this.position] ?? 0
      const octal = /^[0-7]{1,3}/.exec(String.fromCharCode(...this.bytes.subarray(this.position, this.position + 3)))
      if (octal) {
        out.push(Number.parseInt(octal[0], 8) & 255)
        this.position += octal[0].length - 1
      } else if (next === 13 && this.bytes[this.position + 1] === 10) this.position++
      else if (next !== 10 && next !== 13)
        out.push({ n: 10, r: 13, t: 9, b: 8, f: 12 }[String.fromCharCode(next)] ?? next)
    }
    this.position++
    return Uint8Array.from(out)
  }

  private hexString(): Uint8Array {
    const end = this.bytes.indexOf(0x3e, this.position)
    const last = end < 0 ? this.bytes.length : end
    let digits = ''
    for (let i = this.position + 1; i < last; i++) {
      const character = String.fromCharCode(this.bytes[i] ?? 0)
      if (/[0-9a-f]/i.test(character)) digits += character
    }
    this.position = last + 1
    return Uint8Array.from(digits.match(/..?/g) ?? [], (pair) => Number.parseInt(pair.padEnd(2, '0'), 16))
  }

  name(): Name {
    this.position++
    return new Name(this.word().replace(/#([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))))
  }

  /** A value, or the text of an operator. */
  next(depth = 0): { value: PdfInput } | { operator: string } | undefined {
    this.skipSpace()
    const code = this.bytes[this.position]
    if (code === undefined) return undefined
    if (code === 0x2f) return { value: this.name() }
    if (code === 0x28) return { value: this.literalString() }
    if (code === 0x3c && this.bytes[this.position + 1] !== 0x3c) return { value: this.hexString() }
    if (code === 0x5b || code === 0x3c) return { value: this.collection(code === 0x5b, depth) }
    if (KIND[code] === DELIMITER) {
      // A bracket that closes nothing.
      this.position++
      return this.next(depth)
    }
    const plain = this.plainNumber()
    if (plain !== undefined) return { value: plain }
    const word = this.word()
    // Some writers give numbers two signs or a sign inside.
    const number =
      /^[+-]*\d*\.?\d*(-\d*)?$/.test(word) && /\d/.test(word)
        ? Number.parseFloat(word.replace(/^[+-]*(?=[+-])/, ''))
        : Number.NaN
    if (!Number.isNaN(number)) return { value: number }
    if (word === 'true' || word === 'false') return { value: word === 'true' }
    if (word === 'null') return { value: null }
    return { operator: word }
  }

  private collection(isList: boolean, depth: number): PdfInput {
    this.position += isList ? 1 : 2
    const entries: PdfInput[] = []
    for (;;) {
      this.skipSpace()
      const code = this.bytes[this.position]
      if (code === undefined) break
      if (isList ? code === 0x5d : code === 0x3e) {
        this.position += isList ? 1 : 2
        break
      }
      if (depth > MAX_DEPTH) {
        this.position = this.bytes.length
        break
      }
      const entry = this.next(depth + 1)
      if (entry && 'value' in entry) entries.push(entry.value)
    }
    if (isList) return entries
    const fields: Record<string, PdfInput> = {}
    for (let i = 0; i + 1 < entries.length; i += 2) {
      const key = entries[i]
      if (key instanceof Name) fields[key.value] = entries[i + 1] ?? null
    }
    return fields
  }

  /** An inline picture's data ends at an "EI" that text follows; its bytes may hold the same letters. */
  skipInlineData() {
    const { bytes } = this
    for (let i = this.position + 1; i < bytes.length; i++) {
      if (bytes[i] !== 0x45 || bytes[i + 1] !== 0x49 || KIND[bytes[i - 1] ?? 0] !== SPACE) continue
      const after = bytes.subarray(i + 2, i + 12)
      if (after.length && KIND[after[0] ?? 0] !== SPACE) continue
      if (after.every((code) => KIND[code] === SPACE || (code >= 32 && code < 127))) {
        this.position = i + 2
        return
      }
    }
    this.position = bytes.length
  }
}

/** The operations of a content stream in order. An inline picture is one operation, "BI". */
export function* readContent(bytes: Uint8Array): Generator<ContentOperation> {
  const reader = new ContentReader(bytes)
  let operands: PdfInput[] = []
  reader.skipSpace()
  let start = reader.position
  while (!reader.atEnd) {
    const token = reader.next()
    if (!token) return
    if ('value' in token) {
      operands.push(token.value)
      continue
    }
    let { operator } = token
    if (operator === 'BI') continue
    if (operator === 'ID') {
      reader.skipInlineData()
      operator = 'BI'
    }
    yield { operator, operands, start, end: reader.position }
    operands = []
    reader.skipSpace()
    start = reader.position
  }
}

/**
 * Whatever a content stream calls by its name. What stands between isn't read: that is quick, and damage hides nothing. A
 * name inside a text or a picture counts, too.
 */
export function namesIn(bytes: Uint8Array): Set<string> {
  const names = new Set<string>()
  const reader = new ContentReader(bytes)
  for (let at = bytes.indexOf(0x2f); at >= 0; at = bytes.indexOf(0x2f, reader.position)) {
    reader.position = at
    names.add(reader.name().value)
  }
  return names
}

/** Several streams of one page read as one; a number may not run over from one into the next. */
export function joinContent(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length + 1, 0))
  let position = 0
  for (const part of parts) {
    joined.set(part, position)
    position += part.length
    joined[position++] = 10
  }
  return joined
}
