import { onPdfiumStart, type Pdfium } from './loader'

export interface FallbackFontFile {
  readonly name: string
  readonly bytes: Uint8Array
}

/** Which font stands in for the letters of a script; the numbers are those that PDFium names scripts by. */
const FONT_OF_CHARSET: Readonly<Record<number, RegExp>> = {
  128: /JP/,
  129: /KR/,
  // Simplified and traditional Chinese: the Japanese font has most of their characters.
  134: /JP/,
  136: /JP/,
  161: /Sans-/,
  162: /Sans-/,
  163: /Sans-/,
  177: /Hebrew/,
  186: /Sans-/,
  204: /Sans-/,
  238: /Sans-/,
}

/** Hebrew fonts come without their script, so they are known by name. */
const HEBREW_FACES = /hebrew|david|miriam|narkisim|frankruehl|levenim|rod\b|gisha/i

let fonts: readonly FallbackFontFile[] = []

/** The table with this tag, or the whole file for 0. */
function fontTable(font: Uint8Array, tag: number): Uint8Array {
  if (!tag) return font
  const view = new DataView(font.buffer, font.byteOffset, font.length)
  const count = view.getUint16(4)
  for (let at = 12; at < 12 + count * 16 && at + 16 <= font.length; at += 16) {
    if (view.getUint32(at) === tag >>> 0) {
      const start = view.getUint32(at + 8)
      return font.subarray(start, start + view.getUint32(at + 12))
    }
  }
  return new Uint8Array()
}

function findFont(charset: number, face: string): number {
  const wanted = HEBREW_FACES.test(face) ? /Hebrew/ : FONT_OF_CHARSET[charset]
  return wanted ? fonts.findIndex(({ name }) => wanted.test(name)) + 1 : 0
}

/** Fonts have numbers from 1; 0 leaves the choice to PDFium's own. */
function install(pdfium: Pdfium) {
  const { pdfium: runtime } = pdfium.api
  const answerBytes = (data: Uint8Array, buffer: number, size: number) => {
    if (buffer && size >= data.length) pdfium.bytes.set(data, buffer >>> 0)
    return data.length
  }
  const fontAt = (font: number) => fonts[font - 1]
  const mapFont = (_: number, _weight: number, _italic: number, charset: number, _pitch: number, face: number) =>
    findFont(charset, runtime.UTF8ToString(face))
  const getFont = (_: number, face: number) => findFont(0, runtime.UTF8ToString(face))
  const getData = (_: number, font: number, tag: number, buffer: number, size: number) =>
    answerBytes(fontTable(fontAt(font)?.bytes ?? new Uint8Array(), tag), buffer, size)
  const getName = (_: number, font: number, buffer: number, size: number) =>
    answerBytes(new TextEncoder().encode(`${fontAt(font)?.name ?? ''}\0`), buffer, size)
  const getCharset = (_: number, font: number) =>
    Number(Object.entries(FONT_OF_CHARSET).find(([, pattern]) => pattern.test(fontAt(font)?.name ?? ''))?.[0] ?? 0)
  // The runtime knows a function again and would keep its first signature: hence no shared one that does nothing.
  const functions = [
    runtime.addFunction(() => undefined, 'vi'),
    runtime.addFunction(() => undefined, 'vii'),
    runtime.addFunction(mapFont, 'iiiiiiii'),
    runtime.addFunction(getFont, 'iii'),
    runtime.addFunction(getData, 'iiiiii'),
    runtime.addFunction(getName, 'iiiii'),
    runtime.addFunction(getCharset, 'iii'),
    runtime.addFunction(() => undefined, 'vii'),
  ]
  const version = 1
  const table = pdfium.allocate(36)
  pdfium.integers(table, 9).set([version, ...functions])
  pdfium.api.FPDF_SetSystemFontInfo(table)
}

/** Draws text whose font a file left out. To be given before any document is opened. */
export function setFallbackFonts(files: readonly FallbackFontFile[]) {
  const isFirst = fonts.length === 0 && files.length > 0
  fonts = files
  if (isFirst) onPdfiumStart(install)
}
