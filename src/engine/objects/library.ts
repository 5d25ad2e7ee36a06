import { PdfNumber, PdfRef } from '@libpdf/core'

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
