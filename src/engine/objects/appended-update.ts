import { ByteSink } from './byte-sink'
import { lastCrossReference, writeCrossReferenceStream } from './cross-reference'
import { encryptionOf } from './encryption'
import { PdfArray, PdfDict, PdfNumber, type PdfObject, type PdfRef } from './library'
import type { ObjectStore } from './object-store'
import { ObjectWriter } from './object-writer'

const isChanged = (value: PdfObject): boolean => {
  if (value instanceof PdfDict) return value.dirty || [...value].some(([, entry]) => isChanged(entry))
  if (value instanceof PdfArray) return value.dirty || [...value].some(isChanged)
  return false
}

const reference = (ref: PdfRef) => `${ref.objectNumber} ${ref.generation} R`

/**
 * Everything that has changed since the file was opened, to stand behind its bytes. What is for PDFium alone is read once
 * and never stored: compressing would be a waste, and some objects are explained to it.
 */
export function appendedUpdate(store: ObjectStore, base: Uint8Array, isForPdfium = false): Uint8Array<ArrayBuffer> {
  const { registry } = store.pdf.context
  const encrypt = encryptionOf(store.security)
  const out = new ByteSink()
  const writer = new ObjectWriter(out, reference, !isForPdfium)
  const entries: { number: number; generation: number; offset: number }[] = []
  const encryptRef = store.trailer.getRef('Encrypt')
  out.writeAscii('\n')
  const changed = [...registry.getLoadedObjects()].filter(([ref, object]) => ref !== encryptRef && isChanged(object))
  const explained = isForPdfium ? store.explained : []
  for (const [ref, object] of new Map([...changed, ...registry.getNewObjects(), ...explained])) {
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
