import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { EngineAnnotationInput } from '../contract'

/**
 * Makes one PDF annotation from a markup, with its appearance. It belongs to the page's document but is not in the
 * page's list yet. Null for a type that can't be written.
 */
export async function writePdfAnnotation(
  _page: EnginePage,
  _record: EngineAnnotationInput,
): Promise<PdfDictionary | null> {
  return null
}
