import { hasOwnLetters } from './fallback-fonts'
import type { ObjectStore } from './objects/object-store'
import { type Name, name, nameOf, type PdfDictionary, type PdfFields, type PdfInput } from './objects/values'
import { hasFontFile } from './page-resources'

const isUnnamed = (entry: PdfInput) => nameOf(entry) === '.notdef'

/** Where a font says nothing of its widths, what has no name takes as much room as a space; PDFium leaves none. */
function spacesOf(font: PdfDictionary): PdfFields | undefined {
  const encoding = font.dictionary('Encoding')
  const differences = encoding?.list('Differences')
  if (!encoding || font.has('Widths') || hasFontFile(font) || !differences?.some(isUnnamed)) return undefined
  const named = differences.map((entry) => (isUnnamed(entry) ? name('space') : entry))
  return { Encoding: { ...encoding.fields(), Differences: named } }
}

/** OpenType fonts begin so whose letters are drawn as in a Type 1 font. */
const OTTO = [0x4f, 0x54, 0x54, 0x4f]

/** "a.sc" is a small capital. Other names mean the letter that they name, by which PDFium finds it. */
const isVariant = (entry: PdfInput) => !isUnnamed(entry) && nameOf(entry)?.includes('.') === true

function hasType1Letters(font: PdfDictionary, differences: readonly PdfInput[]): boolean {
  const descriptor = font.dictionary('FontDescriptor')
  const file = descriptor?.dictionary('FontFile3') ?? descriptor?.dictionary('FontFile2')
  if (file?.name('Subtype') === 'Type1C') return true
  // Unpacking a font takes a while.
  const start = differences.some(isVariant) ? file?.data() : undefined
  return OTTO.every((byte, index) => start?.[index] === byte)
}

/** Letters of a Type 1 font have names, which PDFium doesn't look for if the font calls itself TrueType. */
function kindOf(font: PdfDictionary): PdfFields | undefined {
  const differences = font.name('Subtype') === 'TrueType' && font.dictionary('Encoding')?.list('Differences')
  return differences && hasType1Letters(font, differences) ? { Subtype: name('Type1') } : undefined
}

const FLAGS = { fixed: 1, serif: 2, italic: 64, bold: 1 << 18 }
const BOLD = 600

/** Those whose style PDFium reads from the name, with or without blanks in it. */
const KNOWN_FACES =
  /^(Arial|Helvetica|Times(?!,)|TimesNewRoman|Courier|CourierNew)(PS)?(MT)?([-,](Bold|Italic|Oblique)+(MT)?)?$/

/**
 * The font that stands in for a bold or slanted one: PDFium would take one that is neither. The blank makes it fit each
 * letter into the room of the missing one. By their plain names, it takes fonts for the very ones, and letters overlap.
 */
function standInFor(font: PdfDictionary): Name | undefined {
  const face = (font.name('BaseFont') ?? '').replace(/^[A-Z]{6}\+/, '')
  const descriptor = font.dictionary('FontDescriptor')
  if (!descriptor || hasFontFile(font) || KNOWN_FACES.test(face.replaceAll(' ', '')) || hasOwnLetters(face)) {
    return undefined
  }
  const flags = descriptor.number('Flags') ?? 0
  const isBold = /bold|black|heavy/i.test(face) || flags & FLAGS.bold || (descriptor.number('FontWeight') ?? 0) >= BOLD
  const isItalic = /italic|oblique/i.test(face) || flags & FLAGS.italic || descriptor.number('ItalicAngle')
  if (!isBold && !isItalic) return undefined
  // Many files describe all their fonts alike: the name says more.
  const isFixed = /^Courier/i.test(face) || flags & FLAGS.fixed
  const isSerif = /^Times/i.test(face) || flags & FLAGS.serif
  const family = isFixed ? 'CourierNew' : isSerif ? 'TimesNewRoman' : 'Arial'
  return name(`${family}, ${isBold ? 'Bold' : ''}${isItalic ? 'Italic' : ''}`)
}

/** Has a font drawn as other programs do. */
export function explainFont(objects: ObjectStore, font: PdfDictionary) {
  const [descendant] = font.dictionaries('DescendantFonts')
  const isForOneScript = descendant?.dictionary('CIDSystemInfo')?.text('Ordering') !== 'Identity'
  const standIn = descendant && isForOneScript ? undefined : standInFor(descendant ?? font)
  if (standIn) objects.explainTo(descendant ?? font, { BaseFont: standIn })
  const fields = descendant ? {} : { ...spacesOf(font), ...kindOf(font) }
  if (Object.keys(fields).length) objects.explainTo(font, fields)
}
