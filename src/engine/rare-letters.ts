import { nameOf, type PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'
import { fontsIn, hasFontFile } from './page-resources'

/** Small capitals, Latin letters of Eastern Europe, Greek, and letters that are named by numbers: Cyrillic and all others. */
const RARE_LETTER = new RegExp(
  `^(${[
    'afii\\d+|uni[\\dA-F]{4}|u[\\dA-F]{4,6}',
    '[A-Za-z]+(small|oldstyle)',
    '[A-Za-z](macron|breve|ogonek|dotaccent|commaaccent|hungarumlaut|croat|bar)',
    '[^SZsz]caron|[^AEIOUYaeiouy]acute|[^AEIOUaeiou]circumflex|[Uu]ring|[IJij]tilde|[Uu]tilde',
    '([Aa]lpha|[Bb]eta|[Gg]amma|[Dd]elta|[Ee]psilon|[Zz]eta|[Ee]ta|[Tt]heta|[Ii]ota|[Kk]appa|[Ll]ambda|Mu|[Nn]u|[Xx]i)',
    '([Oo]micron|[Pp]i|[Rr]ho|[Ss]igma|[Tt]au|[Uu]psilon|[Pp]hi|[Cc]hi|[Pp]si|[Oo]mega)(tonos|dieresis|1)?',
  ].join('|')})$`,
)

function isWanting(font: PdfDictionary): boolean {
  if (font.name('Subtype') === 'Type3' || hasFontFile(font)) return false
  // Fonts with descendants are made for letters of many scripts.
  if (font.has('DescendantFonts')) return true
  const names = font.dictionary('Encoding')?.list('Differences') ?? []
  return names.some((entry) => RARE_LETTER.test(nameOf(entry)))
}

/** Latin letters of Eastern Europe, Greek, Cyrillic: PDFium draws what was filled in where the file leaves that to viewers. */
const RARE_IN_FIELDS = /[\u0100-\u024f\u0370-\u052f]/

const isFilledRarely = (field: PdfDictionary) =>
  field.name('Subtype') === 'Widget' &&
  RARE_IN_FIELDS.test(field.text('V') ?? field.dictionary('Parent')?.text('V') ?? '')

const answers = new WeakMap<PdfDictionary, { readonly revision: number; readonly answer: boolean }>()

/** Whether the file leaves out a font for letters that PDFium's own fonts don't have. */
export function needsRareLetters({ document, dictionary, resources, annotations }: EnginePage): boolean {
  const { revision } = document.objects
  const known = answers.get(dictionary)
  if (known?.revision === revision) return known.answer
  const seen = new Set<PdfDictionary>()
  const isAnyWanting = (drawing: PdfDictionary | undefined) => [...fontsIn(drawing, seen)].some(isWanting)
  const answer =
    isAnyWanting(resources) ||
    isAnyWanting(document.objects.catalog.dictionary('AcroForm')?.dictionary('DR')) ||
    annotations.some((annotation) => isAnyWanting(normalAppearance(annotation)?.dictionary('Resources'))) ||
    annotations.some(isFilledRarely)
  answers.set(dictionary, { revision, answer })
  return answer
}
