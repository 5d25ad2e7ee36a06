import { readContent } from './content'
import { fieldType, ownerOf } from './generated-appearances'
import type { PdfDictionary } from './objects/values'
import { isHidden, normalAppearance } from './page'

/** Lists may keep a code, such as "DE", for what they show. */
function chosenIn(field: PdfDictionary): string {
  const value = ownerOf(field, 'V')?.text('V') ?? ''
  const options = ownerOf(field, 'Opt')?.list('Opt') ?? []
  const shown = options.flatMap((option) => (Array.isArray(option) && option[0] === value ? option[1] : []))[0]
  return typeof shown === 'string' ? shown : value
}

/** Scripts of a form may show a number otherwise than the field keeps it: "1,200.00 €" for 1200. */
function shownIn(field: PdfDictionary): string {
  const value = ownerOf(field, 'V')?.text('V') ?? ''
  const look = /^-?[\d.]+$/.test(value) ? normalAppearance(field) : undefined
  if (!look) return value
  const texts = [...readContent(look.data())].flatMap(({ operator, operands: [text] }) =>
    operator === 'Tj' && text instanceof Uint8Array ? Array.from(text, (code) => String.fromCharCode(code)) : [],
  )
  const shown = texts.join('').replace('\x80', '€').trim()
  // Fonts may number their letters as they like.
  return /\d/.test(shown) && /^[\d\s\p{Sc}.,'%()-]+$/u.test(shown) ? shown : value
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
  return type === 'Tx' && !isSecret ? shownIn(annotation) : ''
}

/** Of a pen: a signature, a tick, a drawing */
export const isStroke = (annotation: PdfDictionary): boolean =>
  annotation.name('Subtype') === 'Ink' && !isHidden(annotation)
