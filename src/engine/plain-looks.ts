import { roundTo } from '@/core/values/numbers'
import type { Pdfium } from './loader'

/** Annotations that PDFium shows only with an appearance of their own, by its numbers. */
const STAMP = 13
const ATTACHED_FILE = 17
const SOUND = 18

const LINK = 2
const FREE_TEXT = 3

const WITH_PLAIN_LOOK = [STAMP, ATTACHED_FILE, SOUND]

const NORMAL = 0

/** Drawn in a square of 24 units. */
const PIN = `12 1 m 12.7 9 l 18 9 l 18 11.5 16.2 13 15 13.5 c 15.5 19 l 17 20 l 17 22 l 7 22 l 7 20 l 8.5 19 l
9 13.5 l 7.8 13 6 11.5 6 9 c 11.3 9 l b`
const SPEAKER = `3 9 m 7 9 l 12 4 l 12 20 l 7 15 l 3 15 l b
2 w 15 8.5 m 17 10.5 17 13.5 15 15.5 c S 18 5.5 m 21.5 9.2 21.5 14.8 18 18.5 c S`

/** Thousandths of the letter size, A to Z. */
const CAPITALS = [
  667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667, 611, 722, 667, 944,
  667, 667, 611,
]
const CAPITAL_HEIGHT = 0.718

interface Look {
  readonly left: number
  readonly bottom: number
  readonly width: number
  readonly height: number
  /** Red, green and blue, up to 1. */
  readonly color: readonly number[]
}

const numbers = (...values: readonly number[]) => values.map((value) => roundTo(value, 1000)).join(' ')

function icon(drawing: string, { left, bottom, width, height, color }: Look): string {
  const scale = Math.min(width, height) / 24
  const corner = [left + width / 2 - 12 * scale, bottom + height / 2 - 12 * scale]
  // The darker edge keeps a yellow pin visible on white paper.
  const edge = color.map((part) => part * 0.6)
  return `${numbers(scale, 0, 0, scale, ...corner)} cm ${numbers(...color)} rg ${numbers(...edge)} RG 1 w 1 j 1 J ${drawing}`
}

/** "NotApproved" becomes NOT APPROVED in a frame. */
function stamp(name: string, { left, bottom, width, height, color }: Look): string {
  const words = (name || 'Draft').replace(/([a-z])([A-Z])/g, '$1 $2').toUpperCase()
  const codes = [...words].map((letter) => letter.charCodeAt(0)).map((code) => (code < 256 ? code : 63))
  const length = codes.reduce((sum, code) => sum + (CAPITALS[code - 65] ?? (code === 32 ? 278 : 600)), 0) / 1000
  const line = Math.min(2, height / 12)
  const size = Math.min((height * 0.6) / CAPITAL_HEIGHT, (width - 8 * line) / length)
  if (size <= 0) return ''
  const x = left + (width - length * size) / 2
  const y = bottom + (height - CAPITAL_HEIGHT * size) / 2
  const frame = numbers(left + line, bottom + line, width - 2 * line, height - 2 * line)
  const text = codes.map((code) => code.toString(16).padStart(2, '0')).join('')
  return `${numbers(...color)} RG ${numbers(...color)} rg ${numbers(line)} w 1 j ${frame} re S
BT 2 Tr ${numbers(size * 0.04)} w /Helv ${numbers(size)} Tf ${numbers(x, y)} Td <${text}> Tj ET`
}

function readText(pdfium: Pdfium, read: (address: number, size: number) => number): string {
  const size = read(0, 0)
  return pdfium.withMemory(size + 2, (memory) => {
    const length = read(memory, size)
    return new TextDecoder('utf-16le').decode(pdfium.bytes.slice(memory, memory + length)).replace(/\0.*/s, '')
  })
}

function contentFor(pdfium: Pdfium, annotation: number, kind: number): string {
  const { api } = pdfium
  return pdfium.withMemory(32, (memory) => {
    if (!api.FPDFAnnot_GetRect(annotation, memory)) return ''
    const [left = 0, top = 0, right = 0, bottom = 0] = pdfium.floats(memory, 4)
    const isColored = api.FPDFAnnot_GetColor(annotation, 0, memory + 16, memory + 20, memory + 24, memory + 28)
    const color = isColored ? [...pdfium.integers(memory + 16, 3)].map((part) => part / 255) : [0, 0, 0]
    const look = { left, bottom, width: right - left, height: top - bottom, color }
    if (look.width <= 0 || look.height <= 0) return ''
    if (kind !== STAMP) return icon(kind === SOUND ? SPEAKER : PIN, look)
    const name = readText(pdfium, (address, size) => api.FPDFAnnot_GetStringValue(annotation, 'Name', address, size))
    return stamp(name, look)
  })
}

const HELVETICA = 4

/** PDFium writes the words of text boxes with fonts of the file's form, and none at all if that has no fonts. */
function addFormFonts({ api }: Pdfium, page: number, count: number) {
  const scratch = api.EPDFPage_CreateAnnot(page, FREE_TEXT)
  api.EPDFAnnot_SetDefaultAppearance(scratch, HELVETICA, 12, 0, 0, 0)
  api.FPDFPage_CloseAnnot(scratch)
  api.FPDFPage_RemoveAnnot(page, count)
}

const SOLID = 1

/** PDFium draws a border round each text box unless "BS" says that it has none. Many programs say so by "Border". */
function settleBorder(pdfium: Pdfium, box: number) {
  const { api } = pdfium
  if (api.FPDFAnnot_HasKey(box, 'BS') || !api.FPDFAnnot_HasKey(box, 'Border')) return
  pdfium.withMemory(12, (memory) => {
    if (!api.FPDFAnnot_GetBorder(box, memory, memory + 4, memory + 8)) return
    api.EPDFAnnot_SetBorderStyle(box, SOLID, pdfium.floats(memory + 8, 1)[0] ?? 1)
  })
}

/**
 * Attached files, sounds and stamps of which a file says only what they are get a plain look. All others lose their
 * notes, or PDFium would lay each out in a window that it never shows, which takes longer than the whole page. PDFium's
 * copy of the document alone is changed: what is saved stays as it was.
 */
export function settleLooks(pdfium: Pdfium, page: number) {
  const { api, call } = pdfium
  const count = call.FPDFPage_GetAnnotCount?.(page) ?? 0
  let hasFormFonts = false
  for (let index = 0; index < count; index++) {
    const annotation = call.FPDFPage_GetAnnot?.(page, index)
    if (!annotation) continue
    const kind = call.FPDFAnnot_GetSubtype?.(annotation) ?? 0
    // What a text box says is no note.
    if (kind !== FREE_TEXT)
      pdfium.withMemory(2, (empty) => {
        pdfium.bytes.fill(0, empty, empty + 2)
        api.FPDFAnnot_SetStringValue(annotation, 'Contents', empty)
      })
    // Black, as everywhere else: PDFium would take blue.
    if (kind === LINK && !api.FPDFAnnot_HasKey(annotation, 'C')) api.FPDFAnnot_SetColor(annotation, 0, 0, 0, 0, 255)
    // Some have an "AP" with nothing in it. Even an empty text has an end.
    if (kind === FREE_TEXT && api.FPDFAnnot_GetAP(annotation, NORMAL, 0, 0) <= 2) {
      if (!hasFormFonts) addFormFonts(pdfium, page, count)
      hasFormFonts = true
      settleBorder(pdfium, annotation)
    }
    if (WITH_PLAIN_LOOK.includes(kind) && !api.FPDFAnnot_HasKey(annotation, 'AP')) {
      const content = contentFor(pdfium, annotation, kind)
      const text = Uint16Array.from(`/GS gs ${content}\0`, (letter) => letter.charCodeAt(0))
      pdfium.withMemory(text.byteLength, (memory) => {
        pdfium.bytes.set(new Uint8Array(text.buffer), memory)
        if (content) api.FPDFAnnot_SetAP(annotation, NORMAL, memory)
      })
    }
    call.FPDFPage_CloseAnnot?.(annotation)
  }
}

/**
 * The operators of the plain look that an annotation was given, if any. They count on the font /Helv, and on /GS for the
 * annotation's opacity.
 */
export const readPlainLook = (pdfium: Pdfium, annotation: number): string =>
  WITH_PLAIN_LOOK.includes(pdfium.api.FPDFAnnot_GetSubtype(annotation))
    ? readText(pdfium, (address, size) => pdfium.api.FPDFAnnot_GetAP(annotation, NORMAL, address, size))
    : ''
