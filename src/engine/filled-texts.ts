import { bidiClassOf, bidiLevels, reorderBidiRuns } from '@/core/text/bidi'
import type { PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'

const HEBREW = /[\u0590-\u05ff]/

const MULTILINE = 4096
/** What viewers take where a field leaves the size of its letters to them. */
const USUAL_SIZE = 12
/** A letter and what lies between words take less of that size, on the average of a line. */
const MOST_OF_SIZE = 0.6

/** How many letters surely stand in a line of the field. */
function lineLength(form: PdfDictionary, widget: PdfDictionary): number {
  const owners = [widget, widget.dictionary('Parent')]
  const flags = owners.find((owner) => owner?.has('Ff'))?.number('Ff') ?? 0
  if (!(flags & MULTILINE)) return Number.POSITIVE_INFINITY
  const style = [...owners, form].find((owner) => owner?.has('DA'))?.text('DA') ?? ''
  const size = Number(/([\d.]+)\s+Tf/.exec(style)?.[1]) || USUAL_SIZE
  const [left = 0, , right = 0] = widget.numbers('Rect') ?? []
  return Math.max(1, Math.floor(Math.abs(right - left) / size / MOST_OF_SIZE))
}

/** The letters of a paragraph as they stand on the page, from left to right. */
function toSeenOrder(paragraph: string, most: number): string {
  const letters = [...paragraph]
  const levels = bidiLevels(letters.map((letter) => bidiClassOf(letter.codePointAt(0) ?? 0)))
  const runs = letters.map((text, index) => ({ text, level: levels[index] ?? 0 }))
  const lines: string[] = []
  while (runs.length > most) {
    const spaces = runs.flatMap(({ text }, index) => (text === ' ' ? index : []))
    const end = spaces.findLast((index) => index <= most) ?? spaces[0]
    if (end === undefined) break
    lines.push(reorderBidiRuns(runs.splice(0, end + 1).slice(0, -1)))
  }
  return [...lines, reorderBidiRuns(runs)].join('\n')
}

/**
 * Where a file leaves it to viewers to draw what was filled in, PDFium puts letter behind letter, Hebrew ones, too. Long
 * texts are broken here: PDFium would begin with their last words.
 */
export function explainFilledTexts(page: EnginePage, seen: WeakSet<PdfDictionary>) {
  const { objects } = page.document
  const form = objects.catalog.dictionary('AcroForm')
  // A page may have a hundred thousand annotations: it is shown before they are read.
  if (!form) return
  const isFormUndrawn = form.boolean('NeedAppearances') === true
  for (const annotation of page.annotations) {
    if (annotation.name('Subtype') !== 'Widget' || (!isFormUndrawn && normalAppearance(annotation))) continue
    const field = annotation.has('V') ? annotation : annotation.dictionary('Parent')
    const text = field?.text('V') ?? ''
    if (!field || seen.has(field) || !HEBREW.test(text)) continue
    seen.add(field)
    const most = lineLength(form, annotation)
    objects.explainTo(field, {
      V: text
        .split(/\r\n?|\n/)
        .map((paragraph) => toSeenOrder(paragraph, most))
        .join('\n'),
    })
  }
}
