import type { PdfDictionary } from './objects/values'

const checked = new WeakSet<PdfDictionary>()

/**
 * Cuts forms that draw themselves, directly or by way of others. No viewer can show them, but PDFium would try until
 * its memory is full.
 */
export function breakFormCircles(resources: PdfDictionary | undefined, above: readonly PdfDictionary[] = []) {
  if (!resources || checked.has(resources)) return
  checked.add(resources)
  const pictures = resources.dictionary('XObject')
  for (const key of pictures?.keys() ?? []) {
    const form = pictures?.dictionary(key)
    if (form?.name('Subtype') !== 'Form') continue
    if (above.includes(form)) pictures?.remove(key)
    else breakFormCircles(form.dictionary('Resources'), [...above, form])
  }
}
