import { PdfArray, type PdfDict, PdfName, PdfNumber, PdfStream } from './library'
import type { ObjectWriter } from './object-writer'

export interface CrossReference {
  readonly number: number
  /** Where the object stands in the file, or the stream that it is packed in. */
  readonly offset: number
  /** Generation, or place inside the stream. */
  readonly generation: number
  readonly packed?: boolean
}

export function writeCrossReferenceStream(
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

/** The offset behind the last "startxref", where an update must point back to. */
export function lastCrossReference(bytes: Uint8Array): number {
  for (const length of [2048, 1_000_000]) {
    const found = /startxref\s+(\d+)(?![\s\S]*startxref)/.exec(
      new TextDecoder('latin1').decode(bytes.subarray(-length)),
    )
    if (found) return Number(found[1])
  }
  return 0
}
