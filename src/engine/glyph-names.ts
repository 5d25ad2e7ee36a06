import type { EngineDocument } from './document'
import { guardPdfium } from './loader'
import { nameOf, type PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { fontsIn, hasFontFile } from './page-resources'
import { PdfiumCopy } from './pdfium-copy'

const hex = (code: number, digits: number) => code.toString(16).padStart(digits, '0')

const letters = new Map<string, string>()

/**
 * PDFium knows what the names of letters mean, but only says so of ordinary fonts. So it reads a page on which one such
 * font writes each of them at a place of its own.
 */
function lookUp(names: readonly string[]) {
  const content = names.map((_, index) => `1 0 0 1 ${index * 10} 9 Tm <${hex(index, 2)}> Tj`).join(' ')
  const font = `<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[0/${names.join('/')}]>>>>`
  const file = `%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 2600 20]/Resources<</Font<</F ${font}>>>>>>endobj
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
        if (name && code > 31) letters.set(name, (letters.get(name) ?? '') + String.fromCharCode(code))
      }
    })
    api.FPDFText_ClosePage(textPage)
  })
  copy.close()
}

/** "f_f_i.alt" is the joined form of three letters, in another look. */
const partsOf = (name: string) => (name.split('.')[0] ?? '').split('_').filter((part) => /^[A-Za-z\d]+$/.test(part))

/** Names such as "a65", "C0065" or "G41" only count. Nothing for other names. */
function countedLetters(names: readonly string[]): string[] | undefined {
  const numbers = names.map((name) => /^[A-Za-z]([\dA-F]{2,4})$/.exec(name)?.[1])
  const base = numbers.some((digits) => /[A-F]/.test(digits ?? '')) ? 16 : 10
  const codes = numbers.map((digits) => Number.parseInt(digits ?? '', base))
  return codes.every((code) => code > 31 && code < 256) ? codes.map((code) => String.fromCharCode(code)) : undefined
}

function toText(names: readonly string[]): string[] {
  const counted = countedLetters(names)
  if (counted) return counted
  const unknown = [...new Set(names.flatMap(partsOf))].filter((part) => !letters.has(part))
  for (const part of unknown) letters.set(part, '')
  for (let at = 0; at < unknown.length; at += 250) lookUp(unknown.slice(at, at + 250))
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
  let code = 0
  for (const entry of font.dictionary('Encoding')?.list('Differences') ?? []) {
    if (typeof entry === 'number') code = entry
    else if (code < 256 && nameOf(entry) !== '.notdef') {
      codes.push(code++)
      names.push(nameOf(entry))
    } else code++
  }
  const lines = toText(names).flatMap((text, index) => {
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
