import type { PdfDictionary } from './objects/values'
import { hasAnnotationFlag, toBox } from './page'

/** Damaged files have fields that belong to themselves. */
const DEEPEST = 50
const SECRET = 1 << 13

/** The field itself, or the one that it is a part of */
export function ownerOf(field: PdfDictionary | undefined, key: string, depth = 0): PdfDictionary | undefined {
  return !field || field.has(key) || depth > DEEPEST ? field : ownerOf(field.dictionary('Parent'), key, depth + 1)
}

/** Lists may keep a code, such as "DE", for what they show. */
function chosenIn(field: PdfDictionary): string {
  const value = ownerOf(field, 'V')?.text('V') ?? ''
  const options = ownerOf(field, 'Opt')?.list('Opt') ?? []
  const shown = options.flatMap((option) => (Array.isArray(option) && option[0] === value ? option[1] : []))[0]
  return typeof shown === 'string' ? shown : value
}

/** What was filled into a field, or written on the page. Boxes to tick are known by their looks. */
export function writtenTextOf(annotation: PdfDictionary): string {
  if (hasAnnotationFlag(annotation, 'hidden') || hasAnnotationFlag(annotation, 'noView')) return ''
  if (annotation.name('Subtype') === 'FreeText') return annotation.text('Contents') ?? ''
  const kind = annotation.name('Subtype') === 'Widget' && ownerOf(annotation, 'FT')?.name('FT')
  const isSecret = ((ownerOf(annotation, 'Ff')?.number('Ff') ?? 0) & SECRET) !== 0
  if (kind === 'Ch') return chosenIn(annotation)
  return kind === 'Tx' && !isSecret ? (ownerOf(annotation, 'V')?.text('V') ?? '') : ''
}

/** In points */
const LARGEST_TICK = 30

/** A stroke that may tick a box: signatures are larger. */
export function mayTick(annotation: PdfDictionary): boolean {
  const { left = 0, top = 0, right = 0, bottom = 0 } = toBox(annotation.numbers('Rect')) ?? {}
  const isInk = annotation.name('Subtype') === 'Ink' && !hasAnnotationFlag(annotation, 'hidden')
  return isInk && right - left < LARGEST_TICK && top - bottom < LARGEST_TICK
}
