import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import type { ConvertedAnnotation } from '../contract'

/** An annotation of the file as a markup; undefined for a kind without counterpart, null for one that can't be read. */
export async function readPdfAnnotation(
  _document: EngineDocument,
  _annotation: PdfDictionary,
  _pageIndex: number,
  _annotationIndex: number,
): Promise<ConvertedAnnotation | null | undefined> {
  return undefined
}
