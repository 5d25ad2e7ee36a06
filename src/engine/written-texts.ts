import { fieldType, ownerOf } from './generated-appearances'
import type { PdfDictionary } from './objects/values'
import { isHidden, toBox } from './page'

/** Lists may keep a code, such as "DE", for what they show. */
function chosenIn(field: PdfDictionary): string {
  const value = ownerOf(field, 'V')?.text('V') ?? ''
  const options = ownerOf(field, 'Opt')?.list('Opt') ?? []
  const shown = options.flatMap((option) => (Array.isArray(option) && option[0] === value ? option[1] : []))[0]
  return typeof shown === 'string' ? shown : value
}

const PASSWORD = 1 << 13

/** What was filled into a field, or written on the page. Boxes to tick are known by their looks. */
export function writtenTextOf(annotation: PdfDictionary): string {
  const kind = annotation.name('Subtype')
  if (isHidden(annotation)) return ''
  // Those with an arrow lie elsewhere than what they are about.
  if (kind === 'FreeText') return annotation.has('CL') ? '' : (annotation.text('Contents') ?? '')
  const type = kind === 'Widget' ? fieldType(annotation) : undefined
  if (type === 'Ch') return chosenIn(annotation)
  const isSecret = ((ownerOf(annotation, 'Ff')?.number('Ff') ?? 0) & PASSWORD) !== 0
  return type === 'Tx' && !isSecret ? (ownerOf(annotation, 'V')?.text('V') ?? '') : ''
}

/** In points */
const LARGEST_TICK = 30

/** A stroke that may tick a box: signatures are larger. */
export function mayTick(annotation: PdfDictionary): boolean {
  const box = annotation.name('Subtype') === 'Ink' && !isHidden(annotation) && toBox(annotation.numbers('Rect'))
  return box ? Math.max(box.right - box.left, box.top - box.bottom) < LARGEST_TICK : false
}
