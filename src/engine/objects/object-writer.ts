import { zlibSync } from 'fflate'
import type { ByteSink } from './byte-sink'
import { type Encryption, sealedNumber } from './encryption'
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
  withoutBrotli,
} from './library'

type StringForm = (bytes: Uint8Array) => Uint8Array
const plain: StringForm = (bytes) => bytes

/** Nearly all names are written as they are, and a file with many objects has millions. */
const PLAIN_NAME = /^[!-~]*$/
const DELIMITERS = /[()<>[\]{}/%#]/

function writeName(out: ByteSink, value: string) {
  if (PLAIN_NAME.test(value) && !DELIMITERS.test(value)) {
    out.writeAscii(`/${value}`)
    return
  }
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
export class ObjectWriter {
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

  writeStream(original: PdfStream, encrypt: Encryption | undefined, number: number, generation: number) {
    const stream = withoutBrotli(original)
    // Uncompressed content is what was written by hand or set anew.
    const isPlain = !stream.has('Filter') && sealedNumber(stream) === undefined
    const packed = this.compresses && isPlain && stream.data.length > 100 ? zlibSync(stream.data) : undefined
    const data = encrypt?.stream(packed ?? stream.data, number, generation, stream)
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
