import { PdfArray, PdfName, PdfNumber, PdfRef, PdfStream } from '@libpdf/core'
import { zlibSync } from 'fflate'

// Imported before any other use of the object library, for it loses data as it comes. The patch folder mends how it
// reads and writes names.

/** A number as PDF takes it: plain decimals, never with an exponent. */
export function formatNumber(value: number): string {
  if (!Number.isFinite(value)) return '0'
  const text = `${value}`
  return text.includes('e') ? value.toFixed(20).replace(/\.?0+$/, '') : text
}

// The library rounds to 5 decimals, which shifts fonts and patterns with small units.
PdfNumber.prototype.toBytes = function (writer) {
  writer.writeAscii(formatNumber(this.value))
}

// References are compared by identity, but the library forgets them beyond 20,000 and then misses new objects.
Reflect.set(PdfRef, 'cache', new Map())

export const BROTLI = 'BrotliDecode'
let unpackBrotli: ((data: Uint8Array) => Uint8Array) | undefined

/** Few files need it, so it comes for them alone. */
export async function loadBrotli(): Promise<void> {
  unpackBrotli ??= (await import('brotli/decompress')).decompress
}

/** The same stream packed as every program knows it. */
export function withoutBrotli(stream: PdfStream): PdfStream {
  const filter = stream.get('Filter')
  const [first, ...others] = filter instanceof PdfArray ? filter : []
  const outer = first ?? filter
  if (!unpackBrotli || !(outer instanceof PdfName) || outer.value !== BROTLI) return stream
  const repacked = new PdfStream(stream, zlibSync(unpackBrotli(stream.data)))
  const flate = PdfName.of('FlateDecode')
  repacked.set('Filter', filter instanceof PdfArray ? new PdfArray([flate, ...others]) : flate)
  return repacked
}

const { getDecodedData } = PdfStream.prototype
PdfStream.prototype.getDecodedData = function () {
  return getDecodedData.call(withoutBrotli(this))
}

export {
  PDF,
  PdfArray,
  PdfBool,
  PdfDict,
  PdfName,
  PdfNull,
  PdfNumber,
  type PdfObject,
  PdfRef,
  PdfStream,
  PdfString,
} from '@libpdf/core'
