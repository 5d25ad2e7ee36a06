import type { EngineDocument } from './document'
import { guardPdfium } from './loader'
import { nameOf, type PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { fontsIn, hasFontFile } from './page-resources'
import { PdfiumCopy } from './pdfium-copy'

const hex = (code: number, digits: number) => code.toString(16).padStart(digits, '0')

const letters = new Map<string, string>()

/** An unknown name gives its code back, which is no letter as long as it is below this. */
const NAMES_AT_ONCE = 32

/**
 * PDFium knows what the names of letters mean, but only says so of ordinary fonts. So it reads a page on which one such
 * font writes each of them at a place of its own.
 */
function lookUp(names: readonly string[]) {
  const content = names.map((_, index) => `1 0 0 1 ${index * 10} 9 Tm <${hex(index, 2)}> Tj`).join(' ')
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[0/${names.join('/')}]>>>>`
  const file = `%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 20]/Resources<</Font<</F ${font}>>>>>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/Contents 4 0 R>>endobj
4 0 obj<</Length ${content.length + 13}>>stream
BT /F 9 Tf ${content} ET
endstream endobj
trailer<</Root 1 0 R>>
%%EOF`
  const copy = PdfiumCopy.open(Uint8Array.from(file, (character) => character.charCodeAt(0)))
  guardPdfium((pdfium) => {
    const { api } = pdfium
    const textPage = api.FPDFText_LoadPage(copy.page(3).handle)
    pdfium.withMemory(16, (place) => {
      for (let index = 0; index < api.FPDFText_CountChars(textPage); index++) {
        if (api.FPDFText_IsGenerated(textPage, index)) continue
        api.FPDFText_GetCharOrigin(textPage, index, place, place + 8)
        const name = names[Math.round((pdfium.doubles(place, 1)[0] ?? 0) / 10)]
        const code = api.FPDFText_GetUnicode(textPage, index)
        if (name && code >= NAMES_AT_ONCE) letters.set(name, (letters.get(name) ?? '') + String.fromCharCode(code))
      }
    })
    api.FPDFText_ClosePage(textPage)
  })
  copy.close()
}

/** "f_f_i.alt" is the joined form of three letters, in another look. */
const partsOf = (name: string) => (name.split('.')[0] ?? '').split('_').filter((part) => /^[A-Za-z\d]+$/.test(part))

/** Names such as "a65", "C0065" or "G41" only count. Nothing for other names. */
function countedLetters(names: readonly string[], codes: readonly number[]): string[] | undefined {
  const digits = names.map((name) => /^[A-Za-z]([\dA-F]{2,4})$/.exec(name)?.[1] ?? '')
  const isHexadecimal =
    digits.some((number) => /[A-F]/.test(number)) ||
    digits.every((number, index) => Number.parseInt(number, 16) === codes[index])
  const numbers = digits.map((number) => Number.parseInt(number, isHexadecimal ? 16 : 10))
  return numbers.every((number) => number > 31 && number < 256)
    ? numbers.map((number) => String.fromCharCode(number))
    : undefined
}

const lettersFrom = (start: number, letters: string) =>
  letters.split(' ').map((letter, index) => [start + index, letter] as const)

/** Typesetting programs number what isn't in ASCII in an older way, for 128 letters, and in a newer one, for 256. */
const OLDER_LETTERS = new Map([
  ...lettersFrom(11, 'ff fi fl ffi ffl ı ȷ ` ´ ˇ ˘ ¯ ˚ ¸ ß æ œ ø Æ Œ Ø'),
  ...lettersFrom(34, '”'),
  ...lettersFrom(60, '¡ = ¿'),
  ...lettersFrom(92, '“'),
  ...lettersFrom(123, '– — ˝ ˜ ¨'),
])
/** Ă, 128, is left out: fonts of handwriting have the strokes between letters there. */
const NEWER_LETTERS = new Map([
  ...lettersFrom(16, '“ ” „ « » – —'),
  ...lettersFrom(27, 'ff fi fl ffi ffl'),
  ...lettersFrom(127, '-'),
  ...lettersFrom(129, 'Ą Ć Č Ď Ě Ę Ğ Ĺ Ľ Ł Ń Ň Ŋ Ő Ŕ Ř Ś Š Ş Ť Ţ Ű Ů Ÿ Ź Ž Ż Ĳ İ đ §'),
  ...lettersFrom(160, 'ă ą ć č ď ě ę ğ ĺ ľ ł ń ň ŋ ő ŕ ř ś š ş ť ţ ű ů ÿ ź ž ż ĳ ¡ ¿ £'),
  ...lettersFrom(215, 'Œ'),
  ...lettersFrom(247, 'œ'),
  ...lettersFrom(255, 'ß'),
])

/** "a116", "x74" and "D8" all mean the letter with the code 116. */
const namesOfCode = (code: number) => [
  `a${code}`,
  `x${hex(code, 2).toUpperCase()}`,
  String.fromCharCode(65 + code / 36) + (code % 36).toString(36).toUpperCase(),
]

/**
 * In typeset documents, letters are often pictures that are named by their codes alone. Which of them a font has shows
 * how it numbers them; fonts of signs or for other scripts, and those with all codes there are, don't show it.
 */
function typesetLetters(names: readonly string[], codes: readonly number[]): string[] | undefined {
  const has = (first: number, last = first) => codes.some((code) => code >= first && code <= last)
  const mayBeOlder = !has(17) && !has(128, 255)
  const mayBeNewer = !has(7, 15) && !has(23, 24) && !has(26)
  const hasWords = /[aeo].*[aeo]/.test(String.fromCharCode(...codes.filter((code) => code > 31)))
  if (!hasWords || !(mayBeOlder || mayBeNewer)) return undefined
  if (!names.every((name, index) => namesOfCode(codes[index] ?? 0).includes(name))) return undefined
  // Fonts for formulas have Greek letters in place of the joined ones, and leave figures, commas and hyphens to others.
  const isOlder = mayBeOlder && has(11, 12) && has(44, 57)
  const isNewer = mayBeNewer && (has(17) || has(21, 22) || has(27, 31) || has(128, 255))
  const others = isOlder ? OLDER_LETTERS : isNewer ? NEWER_LETTERS : undefined
  return codes.map((code) => others?.get(code) ?? (code > 31 ? String.fromCharCode(code) : ''))
}

function toText(names: readonly string[], codes: readonly number[]): string[] {
  const numbered = typesetLetters(names, codes) ?? countedLetters(names, codes)
  if (numbered) return numbered
  const unknown = [...new Set(names.flatMap(partsOf))].filter((part) => !letters.has(part))
  for (const part of unknown) letters.set(part, '')
  for (let at = 0; at < unknown.length; at += NAMES_AT_ONCE) lookUp(unknown.slice(at, at + NAMES_AT_ONCE))
  return names.map((name) =>
    partsOf(name)
      .map((part) => letters.get(part) ?? '')
      .join(''),
  )
}

/** Answers a table of what the font's codes mean, in the file format's own language. */
function describeCodes(font: PdfDictionary): string {
  const codes: number[] = []
  const names: string[] = []
  const drawings = font.dictionary('CharProcs')
  let code = 0
  for (const entry of font.dictionary('Encoding')?.list('Differences') ?? []) {
    if (typeof entry === 'number') code = entry
    else if (code < 256 && nameOf(entry) !== '.notdef' && drawings?.has(nameOf(entry)) !== false) {
      codes.push(code++)
      names.push(nameOf(entry))
    } else code++
  }
  const lines = toText(names, codes).flatMap((text, index) => {
    const units = Array.from({ length: text.length }, (_, at) => hex(text.charCodeAt(at), 4))
    return text ? `1 beginbfchar <${hex(codes[index] ?? 0, 2)}> <${units.join('')}> endbfchar` : []
  })
  if (!lines.length) return ''
  return `begincmap 1 begincodespacerange <00> <ff> endcodespacerange\n${lines.join('\n')}\nendcmap`
}

/** A font's flag for signs of its own. */
const SYMBOLIC = 4

/** PDFium reads the codes of these as if they were letters. */
function isMisread(font: PdfDictionary): boolean {
  if (font.has('ToUnicode') || !font.dictionary('Encoding')?.has('Differences')) return false
  if (font.name('Subtype') === 'Type3') return true
  const flags = font.dictionary('FontDescriptor')?.number('Flags') ?? 0
  return font.name('Subtype') === 'TrueType' && hasFontFile(font) && (flags & SYMBOLIC) !== 0
}

const checked = new WeakMap<EngineDocument, WeakSet<PdfDictionary>>()

/** Fonts that only name their letters get a table of them, in PDFium's copy alone. Before a page's text is read. */
export function explainGlyphNames({ document, resources }: EnginePage) {
  const seen = checked.get(document) ?? new WeakSet()
  checked.set(document, seen)
  for (const font of fontsIn(resources, seen)) {
    const table = isMisread(font) ? describeCodes(font) : ''
    if (table) document.objects.explainTo(font, { ToUnicode: new TextEncoder().encode(table) })
  }
}
