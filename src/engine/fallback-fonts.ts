import { onPdfiumStart, type Pdfium } from './loader'
import { toStandIn } from './stand-in-font'

export interface FallbackFontFile {
  readonly name: string
  /** Nothing until it has arrived. */
  readonly bytes: Uint8Array | undefined
  /** Fetches it; false where it can't be had now. */
  readonly fetch?: () => Promise<boolean>
}

/** Which font stands in for the letters of a script; the numbers are those that PDFium names scripts by. */
const FONT_OF_CHARSET: Readonly<Record<number, RegExp>> = {
  128: /JP/,
  129: /KR/,
  // Simplified and traditional Chinese
  134: /Hans/,
  136: /Hans/,
  177: /Hebrew/,
}
/** Greek, Turkish, Vietnamese, Baltic, Cyrillic and Eastern European */
const EUROPEAN_CHARSETS = [161, 162, 163, 186, 204, 238]

/** Hebrew fonts come without their script, so they are known by name. */
const HEBREW_FACES = /hebrew|david|miriam|narkisim|frankruehl|levenim|rod\b|gisha/i
/** What they draw for a letter is no letter. */
const PICTURE_FACES = /symbol|dingbats|wingdings|webdings/i

/** Whether a font is missed for more than its style. */
export const hasOwnLetters = (face: string): boolean => HEBREW_FACES.test(face) || PICTURE_FACES.test(face)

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

interface Look {
  readonly weight: number
  readonly isItalic: boolean
  /** A sum: 1 for letters of one width, 16 for letters with feet. */
  readonly family: number
}

/** The counterparts of Arial, Times New Roman and Courier New, whose letters are exactly as wide. */
const EUROPEAN_FONTS = /^(Arimo|Tinos|Cousine)_/

function europeanFont({ weight, isItalic, family }: Look): RegExp {
  const name = family & 1 ? 'Cousine' : family & 16 ? 'Tinos' : 'Arimo'
  return new RegExp(`^${name}_${weight > 500 ? '700Bold' : '400Regular'}${isItalic ? '_Italic' : ''}\\.`)
}

/** Fonts that PDFium had to do without, for they hadn't arrived. */
export class MissingFonts {
  private readonly files = new Set<FallbackFontFile>()

  add(file: FallbackFontFile) {
    this.files.add(file)
  }

  get areAny(): boolean {
    return this.files.size > 0
  }

  /** Whoever opens the file anew gets more of its letters. */
  get haveArrived(): boolean {
    return [...this.files].some(({ bytes }) => bytes)
  }

  async fetch(): Promise<boolean> {
    const arrived = await Promise.all([...this.files].map(({ fetch }) => fetch?.()))
    return arrived.some(Boolean)
  }
}

interface FontWishes {
  readonly needsRareLetters: () => boolean
  readonly missing: MissingFonts
}

let wishes: FontWishes = { needsRareLetters: () => false, missing: new MissingFonts() }

/**
 * PDFium's own fonts have the letters of Western Europe alone. It asks for others in the middle of its work, where it
 * can't wait for them.
 */
export function withFallbackFonts<T>(own: FontWishes, work: () => T): T {
  const before = wishes
  wishes = own
  try {
    return work()
  } finally {
    wishes = before
  }
}

function findFont(charset: number, face: string, look: Look): number {
  const isEuropean = () =>
    EUROPEAN_CHARSETS.includes(charset) || (!PICTURE_FACES.test(face) && fonts.length > 0 && wishes.needsRareLetters())
  const wanted = HEBREW_FACES.test(face)
    ? /Hebrew/
    : (FONT_OF_CHARSET[charset] ?? (isEuropean() ? europeanFont(look) : undefined))
  const index = wanted ? fonts.findIndex(({ name }) => wanted.test(name)) : -1
  const file = fonts[index]
  if (!file || file.bytes) return index + 1
  wishes.missing.add(file)
  return 0
}

const standIns = new WeakMap<Uint8Array, Uint8Array>()

function bytesOf({ name, bytes = new Uint8Array() }: FallbackFontFile): Uint8Array {
  if (!EUROPEAN_FONTS.test(name) || !bytes.length) return bytes
  const known = standIns.get(bytes) ?? toStandIn(bytes)
  standIns.set(bytes, known)
  return known
}

/** Fonts have numbers from 1; 0 leaves the choice to PDFium's own. */
function install(pdfium: Pdfium) {
  const { pdfium: runtime } = pdfium.api
  const answerBytes = (data: Uint8Array, buffer: number, size: number) => {
    if (buffer && size >= data.length) pdfium.bytes.set(data, buffer >>> 0)
    return data.length
  }
  const mapFont = (_: number, weight: number, italic: number, charset: number, family: number, face: number) =>
    findFont(charset, runtime.UTF8ToString(face), { weight, isItalic: italic !== 0, family })
  const getFont = (_: number, face: number) =>
    findFont(0, runtime.UTF8ToString(face), { weight: 400, isItalic: false, family: 0 })
  const getData = (_: number, font: number, tag: number, buffer: number, size: number) => {
    const file = fonts[font - 1]
    return answerBytes(file ? fontTable(bytesOf(file), tag) : new Uint8Array(), buffer, size)
  }
  const getName = (_: number, font: number, buffer: number, size: number) =>
    answerBytes(new TextEncoder().encode(`${fonts[font - 1]?.name ?? ''}\0`), buffer, size)
  const getCharset = (_: number, font: number) =>
    Number(Object.entries(FONT_OF_CHARSET).find(([, pattern]) => pattern.test(fonts[font - 1]?.name ?? ''))?.[0] ?? 0)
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
