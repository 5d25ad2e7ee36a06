import { bidiClassOf, bidiLevels, reorderBidiRuns } from '@/core/text/bidi'
import type { PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'

const HEBREW = /[\u0590-\u05ff]/

/** The letters of a line as they stand on the page, from left to right. */
function toSeenOrder(line: string): string {
  const letters = [...line]
  const levels = bidiLevels(letters.map((letter) => bidiClassOf(letter.codePointAt(0) ?? 0)))
  return reorderBidiRuns(letters.map((text, index) => ({ text, level: levels[index] ?? 0 })))
}

/** Where a file leaves it to viewers to draw what was filled in, PDFium puts letter behind letter, Hebrew ones, too. */
export function explainFilledTexts({ document: { objects }, annotations }: EnginePage, seen: WeakSet<PdfDictionary>) {
  const isFormUndrawn = objects.catalog.dictionary('AcroForm')?.boolean('NeedAppearances') === true
  for (const annotation of annotations) {
    if (annotation.name('Subtype') !== 'Widget' || (!isFormUndrawn && normalAppearance(annotation))) continue
    const field = annotation.has('V') ? annotation : annotation.dictionary('Parent')
    const text = field?.text('V') ?? ''
    if (!field || seen.has(field) || !HEBREW.test(text)) continue
    seen.add(field)
    objects.explainTo(field, {
      V: text
        .split(/\r\n?|\n/)
        .map(toSeenOrder)
        .join('\n'),
    })
  }
}
