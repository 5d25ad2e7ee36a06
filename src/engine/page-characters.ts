import { invertMatrix, type Matrix2D, multiplyMatrices, transformPoint } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import type { Quad } from '@/core/geometry/quads'
import { type PageBox, pageBoxToRect, transformRect } from '@/core/geometry/rectangles'
import { explainGlyphNames } from './glyph-names'
import type { Pdfium, PdfiumFunction } from './loader'
import type { EnginePage } from './page'
import { readHeadings } from './page-headings'

export class PageCharacter {
  constructor(
    readonly text: string,
    /** Stands upright, also around turned letters. */
    readonly box: PageBox,
    /** Where the letter stands on its baseline. */
    readonly origin: Point<'page'>,
    /** The direction of the writing, and how the letter stands on it. */
    readonly matrix: Matrix2D,
    readonly fontSize: number,
    readonly font: FontTraits,
    /** PDFium put it there to part words and lines; it covers nothing. */
    readonly isGenerated: boolean,
    /** Parts a word at the end of a line. */
    readonly isHyphen: boolean,
    /** From 1 to 6, in a text that the file calls a heading */
    readonly headingLevel: number | undefined,
  ) {}

  /** Named as the reader of the letter sees its corners: turned text has turned quads. */
  get quad(): Quad<'page'> {
    return quadOf(this)
  }
}

interface FontTraits {
  /** As the file calls it: "ABCDEF+Carlito-Bold" */
  readonly name: string
  /** How far tall and deep letters reach from the baseline, in parts of the font's size */
  readonly ascent: number
  readonly descent: number
}

type Place = (along: number, up: number) => Point<'page'>

/** From the lower left corner on the baseline to the upper right one, as the reader of the letter sees it. */
const quadBetween = (x0: number, y0: number, x1: number, y1: number, place: Place): Quad<'page'> => ({
  topLeft: place(x0, y1),
  topRight: place(x1, y1),
  bottomRight: place(x1, y0),
  bottomLeft: place(x0, y0),
})

const asIs: Place = (x, y) => ({ x, y })
const exchanged: Place = (y, x) => ({ x, y })

/** Boxes come upright: the true corners follow from the matrix. */
function quadOf({ matrix: [a, b, c, d], box, origin, fontSize: size, font }: PageCharacter): Quad<'page'> {
  const { left, top, right, bottom } = box
  const sign = size < 0 ? -1 : 1
  const slant = Math.abs(b) + Math.abs(c)
  const upright = Math.abs(a) + Math.abs(d)
  const isLying = slant >= upright
  const isMirrored = (isLying ? c : a) * sign < 0
  const isFlipped = (isLying ? b : d) * sign < 0
  const x0 = isMirrored ? right : left
  const x1 = isMirrored ? left : right
  const y0 = isFlipped ? top : bottom
  const y1 = isFlipped ? bottom : top
  if (slant < upright / 1000) return quadBetween(x0, y0, x1, y1, asIs)
  if (upright < slant / 1000) return quadBetween(y0, x0, y1, x1, exchanged)
  const low = font.descent * size
  const high = font.ascent * size
  const height = Math.abs(high - low)
  const width =
    sign *
    (Math.abs(a) >= Math.abs(b)
      ? (right - left - Math.abs(c) * height) / Math.abs(a)
      : (top - bottom - Math.abs(d) * height) / Math.abs(b))
  return quadBetween(0, low, width, high, (x, y) => ({ x: origin.x + a * x + c * y, y: origin.y + b * x + d * y }))
}

const NO_FONT: FontTraits = { name: '', ascent: 1, descent: 0 }

const NO_CHARACTER = 0xfffd
/** Small capitals and old figures come from a private area, each 0xf700 above the letter that they mean. */
const toPlainLetter = (code: number) => (code > 0xf720 && code <= 0xf7ff ? code - 0xf700 : code)
const TICK_BOX = 0x2610
/** Typeset forms have their boxes from fonts that name none of their signs, and have them at the places of others. */
const isTickBox = (code: number, { name }: FontTraits) =>
  (code === 0x03 && /MSAM\d/i.test(name)) || (code === 0x32 && /(LASY|WASY)\d/i.test(name))
const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00
const isSecondHalf = (code: number) => code >= 0xdc00 && code < 0xe000

/** What letters share that are drawn in one go. */
interface Run {
  readonly object: number
  readonly fontSize: number
  readonly matrix: Matrix2D
  readonly font: FontTraits
  readonly headingLevel: number | undefined
  /** From the form in which it is drawn onto the page, where PDFium has left that out */
  readonly missing: Matrix2D | undefined
}

const LONGEST_NAME = 256

const isAt = ({ x, y }: Point, [, , , , e, f]: Matrix2D) => Math.abs(x - e) + Math.abs(y - f) < 0.01

function placeBox(box: PageBox, matrix: Matrix2D): PageBox {
  const { left, top, right, bottom } = transformRect<string, string>(pageBoxToRect(box), matrix)
  return { left, top: bottom, right, bottom: top }
}

/** What PDFium puts in itself: gaps, ends of lines and hidden hyphens. */
const LAST_GENERATED = 32

/** Reads one page. Each question to PDFium counts, for there are a thousand letters and more. */
class CharacterReader {
  private readonly fonts = new Map<number, FontTraits>()
  private readonly getObject: PdfiumFunction
  private readonly getBox: PdfiumFunction
  private readonly getOrigin: PdfiumFunction
  private run: Run | undefined
  private floats: Float32Array = new Float32Array()
  private doubles: Float64Array = new Float64Array()

  constructor(
    private readonly pdfium: Pdfium,
    private readonly textPage: number,
    /** Room for a matrix, a box, a point and a number. */
    private readonly memory: number,
    private readonly headings: ReadonlyMap<number, number>,
  ) {
    this.getObject = pdfium.lookUp('FPDFText_GetTextObject')
    this.getBox = pdfium.lookUp('FPDFText_GetLooseCharBox')
    this.getOrigin = pdfium.lookUp('FPDFText_GetCharOrigin')
  }

  private ask(name: string, ...args: number[]): number {
    return this.pdfium.lookUp(name)(...args)
  }

  private fontOf(object: number): FontTraits {
    const font = object ? this.ask('FPDFTextObj_GetFont', object) : 0
    const known = this.fonts.get(font)
    if (known) return known
    const measure = (name: string, fallback: number) =>
      font && this.ask(name, font, 1, this.memory) ? (this.pdfium.floats(this.memory, 1)[0] ?? fallback) : fallback
    const traits = {
      name: font ? this.nameOf(font) : '',
      ascent: measure('FPDFFont_GetAscent', 0.8),
      descent: measure('FPDFFont_GetDescent', -0.2),
    }
    this.fonts.set(font, traits)
    return traits
  }

  private nameOf(font: number): string {
    const { pdfium } = this
    return pdfium.withMemory(LONGEST_NAME, (memory) => {
      const length = this.ask('FPDFFont_GetBaseFontName', font, memory, LONGEST_NAME)
      if (length < 1 || length > LONGEST_NAME) return ''
      return new TextDecoder().decode(pdfium.bytes.slice(memory, memory + length - 1))
    })
  }

  private runAt(index: number, isGenerated: boolean): Run {
    const object = isGenerated ? 0 : this.getObject(this.textPage, index)
    if (object && this.run?.object === object) return this.run
    const { memory, textPage } = this
    const fontSize = this.ask('FPDFText_GetFontSize', textPage, index)
    const font = isGenerated ? NO_FONT : this.fontOf(object)
    this.ask('FPDFText_GetMatrix', textPage, index, memory)
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = this.pdfium.floats(memory, 6)
    const headingLevel =
      object && this.headings.size > 0
        ? this.headings.get(this.ask('FPDFPageObj_GetMarkedContentID', object))
        : undefined
    const matrix: Matrix2D = [a, b, c, d, e, f]
    const missing = object ? this.findMissing(object, matrix) : undefined
    this.run = { object, fontSize, matrix, font, headingLevel, missing }
    return this.run
  }

  /**
   * Browsers say what letters mean that are drawn as one, such as "ffi", and many Chinese ones. PDFium gives these where they
   * stand in their form, and not on the page.
   */
  private findMissing(object: number, matrix: Matrix2D): Matrix2D | undefined {
    const { memory, pdfium } = this
    const [x = 0, y = 0] = pdfium.doubles(memory + 40, 2)
    if (isAt({ x, y }, matrix) || !this.ask('FPDFPageObj_GetMatrix', object, memory)) return undefined
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = pdfium.floats(memory, 6)
    const own: Matrix2D = [a, b, c, d, e, f]
    return isAt({ x, y }, own) ? multiplyMatrices(invertMatrix(own), matrix) : undefined
  }

  read(index: number, code: number, second: number | undefined): PageCharacter {
    const { memory, textPage } = this
    const isGenerated = code <= LAST_GENERATED && this.ask('FPDFText_IsGenerated', textPage, index) === 1
    const isHyphen = code <= LAST_GENERATED && this.ask('FPDFText_IsHyphen', textPage, index) === 1
    this.getBox(textPage, index, memory + 24)
    this.getOrigin(textPage, index, memory + 40, memory + 48)
    const { matrix, fontSize, font, headingLevel, missing } = this.runAt(index, isGenerated)
    // Gone whenever PDFium's memory has grown.
    if (!this.floats.length) {
      this.floats = this.pdfium.floats(memory + 24, 4)
      this.doubles = this.pdfium.doubles(memory + 40, 2)
    }
    const [floats, doubles] = [this.floats, this.doubles]
    const box = { left: floats[0] ?? 0, top: floats[1] ?? 0, right: floats[2] ?? 0, bottom: floats[3] ?? 0 }
    const origin = { x: doubles[0] ?? 0, y: doubles[1] ?? 0 }
    const plain = isTickBox(code, font) ? TICK_BOX : toPlainLetter(code)
    const text = second === undefined ? String.fromCodePoint(plain) : String.fromCharCode(code, second)
    const [placed, at] = missing ? [placeBox(box, missing), transformPoint(origin, missing)] : [box, origin]
    return new PageCharacter(text, placed, at, matrix, fontSize, font, isGenerated, isHyphen, headingLevel)
  }
}

/** So many letters, from all over the page, say how its text runs. */
const SAMPLES = 40

/** By how many quarters the page must be turned for most of its text to stand upright */
function turnsOfText({ api }: Pdfium, textPage: number): number {
  const count = api.FPDFText_CountChars(textPage)
  const votes = [0, 0, 0, 0]
  for (let index = 0; index < count; index += Math.ceil(count / SAMPLES)) {
    // The angle counts clockwise, as pages are turned.
    const turns = -Math.round(api.FPDFText_GetCharAngle(textPage, index) / (Math.PI / 2)) & 3
    votes[turns] = (votes[turns] ?? 0) + 1
  }
  return votes.indexOf(Math.max(...votes))
}

/**
 * PDFium takes pieces that begin level with each other for one line, and sorts them from left to right as the page is
 * shown. Where text runs sideways, these are the lines, and may come from the last to the first: then it reads the page
 * once more, turned as its text is.
 */
function loadPageText(pdfium: Pdfium, page: number): number {
  const { api } = pdfium
  const textPage = api.FPDFText_LoadPage(page)
  const shown = api.FPDFPage_GetRotation(page)
  const turns = textPage ? turnsOfText(pdfium, textPage) : shown
  if (turns === shown) return textPage
  api.FPDFText_ClosePage(textPage)
  api.FPDFPage_SetRotation(page, turns)
  try {
    return api.FPDFText_LoadPage(page)
  } finally {
    api.FPDFPage_SetRotation(page, shown)
  }
}

/** Lends PDFium's text of a page; the number is its own and ends with the call. */
function withPageText<T>(page: EnginePage, empty: T, read: (textPage: number, count: number, pdfium: Pdfium) => T): T {
  explainGlyphNames(page)
  return page.document.readPage(page, ({ handle }, pdfium) => {
    const textPage = loadPageText(pdfium, handle)
    if (!textPage) return empty
    try {
      return read(textPage, pdfium.api.FPDFText_CountChars(textPage), pdfium)
    } finally {
      pdfium.api.FPDFText_ClosePage(textPage)
    }
  })
}

/** What the page says, without places and in PDFium's order. Several times as fast as reading letter by letter. */
export const readPlainText = (page: EnginePage): string =>
  withPageText(page, '', (textPage, count, pdfium) =>
    pdfium.withMemory(count * 2 + 2, (memory) => {
      const written = pdfium.call.FPDFText_GetText?.(textPage, 0, count, memory) ?? 0
      const text = new TextDecoder('utf-16le').decode(
        pdfium.bytes.subarray(memory, memory + Math.max(0, written - 1) * 2),
      )
      return text.replace(/[\uf721-\uf7ff]/g, (letter) => String.fromCharCode(toPlainLetter(letter.charCodeAt(0))))
    }),
  )

/** A full page of a newspaper has a fifth of them. With millions, reading would take minutes. */
const MAX_CHARACTERS = 250_000

/** The letters of a page in reading order, right-to-left text too, with the breaks that PDFium saw between them. */
export const readPageCharacters = (page: EnginePage): PageCharacter[] =>
  withPageText(page, [], (textPage, count, pdfium) =>
    pdfium.withMemory(64, (memory) => {
      const characters: PageCharacter[] = []
      const reader = new CharacterReader(pdfium, textPage, memory, readHeadings(page))
      const getCode = pdfium.lookUp('FPDFText_GetUnicode')
      const codeAt = (index: number) => getCode(textPage, index) >>> 0
      for (let index = 0; index < Math.min(count, MAX_CHARACTERS); index++) {
        const code = codeAt(index)
        if (code === 0) continue
        // Letters beyond the first 65,536 come in two halves.
        const next = isFirstHalf(code) && index + 1 < count ? codeAt(index + 1) : 0
        characters.push(
          reader.read(index, code > 0x10ffff ? NO_CHARACTER : code, isSecondHalf(next) ? next : undefined),
        )
        if (isSecondHalf(next)) index++
      }
      return characters
    }),
  )

/** What each letter covers with ink: the brackets and roots of formulas hang far below the line that they claim. */
export const readInkBoxes = (page: EnginePage): PageBox[] =>
  withPageText(page, [], (textPage, count, pdfium) =>
    pdfium.withMemory(32, (memory) => {
      const getBox = pdfium.lookUp('FPDFText_GetCharBox')
      return Array.from({ length: Math.min(count, MAX_CHARACTERS) }, (_, index) => {
        getBox(textPage, index, memory, memory + 8, memory + 16, memory + 24)
        const [left = 0, right = 0, bottom = 0, top = 0] = pdfium.doubles(memory, 4)
        return { left, top, right, bottom }
      })
    }),
  )
