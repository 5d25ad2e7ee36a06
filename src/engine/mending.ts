import { isMemoryError } from '@/core/errors'
import { PdfOpenError } from './errors'
import { fullSave } from './objects/full-save'
import { BROTLI } from './objects/library'
import { ObjectStore } from './objects/object-store'
import { PageTree } from './objects/page-tree'
import { opensWithPages, PdfiumCopy } from './pdfium-copy'

/** Above this, counting pages twice would hold up the first drawing of a sound file. */
const MANY_PAGES = 500

/** Whether both libraries see the same in a file. */
export function isSound(objects: ObjectStore, copy: PdfiumCopy): boolean {
  if (objects.isLocked || objects.isSealedForPdfium || objects.pdf.recoveredViaBruteForce) return false
  const first = objects.pageAt(copy.pageObjectNumber(0))
  const content = first?.dictionary('Contents') ?? first?.dictionaries('Contents')[0]
  // PDFium would leave out what it can't unpack.
  if (content?.name('Filter') === BROTLI) return false
  const { pageCount } = copy
  return (first && pageCount > MANY_PAGES) || new PageTree(objects).pages.length === pageCount
}

const countPages = (objects: ObjectStore | undefined) =>
  objects && !objects.isLocked ? new PageTree(objects).pages.length : 0

interface MendedFile {
  readonly bytes: Uint8Array
  readonly objects: ObjectStore
}

/**
 * Writes a file anew that only one of the two libraries reads, or only in part. Each reads past some damage and some
 * encryption that stops the other one: whoever finds the most pages is right. Nothing if there are none.
 */
export async function mendFile(
  copy: PdfiumCopy | undefined,
  objects: ObjectStore | undefined,
): Promise<MendedFile | undefined> {
  const found = countPages(objects)
  const wanted = Math.max(found, copy?.pageCount ?? 0)
  const ways = [
    ...(copy ? [() => copy.save(objects?.isLocked), () => copy.save(true)] : []),
    ...(objects && found ? [() => fullSave(objects), () => fullSave(objects, false)] : []),
  ]
  let best: MendedFile | undefined
  let most = 0
  for (const write of ways) {
    if (most >= wanted) break
    try {
      const bytes = write()
      const mended = await ObjectStore.load(bytes)
      const count = countPages(mended)
      if (count <= most || !opensWithPages(bytes, 0)) continue
      best = { bytes, objects: mended }
      most = count
    } catch (error) {
      if (isMemoryError(error)) throw error
    }
  }
  return best
}

const readText = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes)

const PIECE = 2 ** 20

/** Whether any stream may be packed in the way that PDFium doesn't know. */
export function mentionsBrotli(file: Uint8Array): boolean {
  for (let start = 0; start < file.length; start += PIECE) {
    if (readText(file.subarray(start, start + PIECE + BROTLI.length)).includes(BROTLI)) return true
  }
  return false
}

export const needsPassword = (failure: unknown): failure is PdfOpenError =>
  failure instanceof PdfOpenError && failure.code === 'passwordRequired'

/** Of several files behind each other, the last one counts. */
export function isLastFileLocked(file: Uint8Array): boolean {
  try {
    PdfiumCopy.open(file.subarray(Math.max(0, readText(file).lastIndexOf('%PDF-')))).close()
    return false
  } catch (failure) {
    return needsPassword(failure)
  }
}

/** Why nothing in a file can be shown. */
export function openFailureOf(file: Uint8Array, cause: unknown): PdfOpenError {
  if (!file.length) return new PdfOpenError('empty_file', cause)
  if (needsPassword(cause)) return cause
  const ends = readText(file.subarray(0, 1024)) + readText(file.subarray(-1024))
  return new PdfOpenError(/%PDF-|startxref|%%EOF/.test(ends) ? 'invalid_pdf' : 'not_pdf', cause)
}
