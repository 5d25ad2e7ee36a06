import type { Matrix2D } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import type { Quad } from '@/core/geometry/quads'
import type { PageBox } from '@/core/geometry/rectangles'
import { explainGlyphNames } from './glyph-names'
import type { Pdfium } from './loader'
import type { EnginePage } from './page'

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
    /** How far tall and deep letters of the font reach from the baseline, in parts of its size. */
    readonly heights: FontHeights,
    /** PDFium put it there to part words and lines; it covers nothing. */
    readonly isGenerated: boolean,
    /** Parts a word at the end of a line. */
    readonly isHyphen: boolean,
  ) {}

  /** Named as the reader of the letter sees its corners: turned text has turned quads. */
  get quad(): Quad<'page'> {
    return quadOf(this)
  }
}

export interface FontHeights {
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
function quadOf({ matrix: [a, b, c, d], box, origin, fontSize: size, heights }: PageCharacter): Quad<'page'> {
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
  const low = heights.descent * size
  const high = heights.ascent * size
  const height = Math.abs(high - low)
  const width =
    sign *
    (Math.abs(a) >= Math.abs(b)
      ? (right - left - Math.abs(c) * height) / Math.abs(a)
      : (top - bottom - Math.abs(d) * height) / Math.abs(b))
  return quadBetween(0, low, width, high, (x, y) => ({ x: origin.x + a * x + c * y, y: origin.y + b * x + d * y }))
}

const NO_HEIGHTS: FontHeights = { ascent: 1, descent: 0 }

const NO_CHARACTER = 0xfffd
/** Small capitals and old figures come from a private area, each 0xf700 above the letter that they mean. */
const toPlainLetter = (code: number) => (code > 0xf720 && code <= 0xf7ff ? code - 0xf700 : code)
const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00
const isSecondHalf = (code: number) => code >= 0xdc00 && code < 0xe000

/** Reads one page; the functions are looked up once, for they run for every letter. */
class CharacterReader {
  private readonly heights = new Map<number, FontHeights>()
  private floats: Float32Array = new Float32Array()
  private doubles: Float64Array = new Float64Array()

  constructor(
    private readonly pdfium: Pdfium,
    private readonly textPage: number,
    /** Room for a matrix, a box, a point and a number. */
    private readonly memory: number,
  ) {}

  private call(name: string, ...args: number[]): number {
    return this.pdfium.call[name]?.(...args) ?? 0
  }

  private heightsAt(index: number): FontHeights {
    const object = this.call('FPDFText_GetTextObject', this.textPage, index)
    const font = object ? this.call('FPDFTextObj_GetFont', object) : 0
    const known = this.heights.get(font)
    if (known) return known
    const measure = (name: string, fallback: number) =>
      font && this.call(name, font, 1, this.memory) ? (this.pdfium.floats(this.memory, 1)[0] ?? fallback) : fallback
    const heights = { ascent: measure('FPDFFont_GetAscent', 0.8), descent: measure('FPDFFont_GetDescent', -0.2) }
    this.heights.set(font, heights)
    return heights
  }

  read(index: number, code: number, second: number | undefined): PageCharacter {
    const { memory, textPage } = this
    const isGenerated = this.call('FPDFText_IsGenerated', textPage, index) === 1
    const fontSize = this.call('FPDFText_GetFontSize', textPage, index)
    const heights = isGenerated ? NO_HEIGHTS : this.heightsAt(index)
    this.call('FPDFText_GetMatrix', textPage, index, memory)
    this.call('FPDFText_GetLooseCharBox', textPage, index, memory + 24)
    this.call('FPDFText_GetCharOrigin', textPage, index, memory + 40, memory + 48)
    // Gone whenever PDFium's memory has grown.
    if (!this.floats.length) {
      this.floats = this.pdfium.floats(memory, 10)
      this.doubles = this.pdfium.doubles(memory + 40, 2)
    }
    const { floats, doubles } = this
    const at = (place: number) => floats[place] ?? 0
    const matrix: Matrix2D = [at(0), at(1), at(2), at(3), at(4), at(5)]
    const box = { left: at(6), top: at(7), right: at(8), bottom: at(9) }
    const origin = { x: doubles[0] ?? 0, y: doubles[1] ?? 0 }
    const text = second === undefined ? String.fromCodePoint(toPlainLetter(code)) : String.fromCharCode(code, second)
    const isHyphen = this.call('FPDFText_IsHyphen', textPage, index) === 1
    return new PageCharacter(text, box, origin, matrix, fontSize, heights, isGenerated, isHyphen)
  }
}

/** Lends PDFium's text of a page; the number is its own and ends with the call. */
function withPageText<T>(page: EnginePage, empty: T, read: (textPage: number, count: number, pdfium: Pdfium) => T): T {
  explainGlyphNames(page)
  return page.document.readPage(page, ({ handle }, pdfium) => {
    const textPage = pdfium.api.FPDFText_LoadPage(handle)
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
      const reader = new CharacterReader(pdfium, textPage, memory)
      const codeAt = (index: number) => (pdfium.call.FPDFText_GetUnicode?.(textPage, index) ?? 0) >>> 0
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
