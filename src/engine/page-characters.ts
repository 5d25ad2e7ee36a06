import type { Point } from '@/core/geometry/points'
import type { Quad } from '@/core/geometry/quads'
import type { Pdfium } from './loader'
import type { EnginePage, SixNumbers } from './page'

export interface PageCharacter {
  readonly text: string
  /** In page space, named as the reader of the letter sees its corners: turned text has turned quads. */
  readonly quad: Quad<'page'>
  /** Where the letter stands on its baseline. */
  readonly origin: Point<'page'>
  /** The direction of the writing, and how the letter stands on it. */
  readonly matrix: SixNumbers
  readonly fontSize: number
  /** How far tall and deep letters of the font reach from the baseline, in parts of its size. */
  readonly heights: FontHeights
  /** PDFium put it there to part words and lines; it covers nothing. */
  readonly isGenerated: boolean
  /** Parts a word at the end of a line. */
  readonly isHyphen: boolean
}

export interface FontHeights {
  readonly ascent: number
  readonly descent: number
}

/** Boxes come upright, also for turned letters: the true corners follow from the matrix. */
function cornersOf(
  [a, b, c, d]: SixNumbers,
  [left, bottom, right, top]: readonly [number, number, number, number],
  origin: readonly [number, number],
  size: number,
  { ascent, descent }: FontHeights,
): [number, number][] {
  const sign = Math.sign(size) || 1
  const slant = Math.abs(b) + Math.abs(c)
  const upright = Math.abs(a) + Math.abs(d)
  const [x0, x1] = (slant < upright ? a : c) * sign < 0 ? [right, left] : [left, right]
  const [y0, y1] = (slant < upright ? d : b) * sign < 0 ? [top, bottom] : [bottom, top]
  if (slant < upright / 1000) {
    return [
      [x0, y0],
      [x1, y0],
      [x1, y1],
      [x0, y1],
    ]
  }
  if (upright < slant / 1000) {
    return [
      [x0, y0],
      [x0, y1],
      [x1, y1],
      [x1, y0],
    ]
  }
  const low = descent * size
  const high = ascent * size
  const height = Math.abs(high - low)
  const width =
    sign *
    (Math.abs(a) >= Math.abs(b)
      ? (right - left - Math.abs(c) * height) / Math.abs(a)
      : (top - bottom - Math.abs(d) * height) / Math.abs(b))
  const place = (x: number, y: number): [number, number] => [origin[0] + a * x + c * y, origin[1] + b * x + d * y]
  return [place(0, low), place(width, low), place(width, high), place(0, high)]
}

const NO_HEIGHTS: FontHeights = { ascent: 1, descent: 0 }

const NO_CHARACTER = 0xfffd
const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00
const isSecondHalf = (code: number) => code >= 0xdc00 && code < 0xe000

/** Reads one page; the functions are looked up once, for they run for every letter. */
class CharacterReader {
  private readonly heights = new Map<number, FontHeights>()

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
    const { memory, pdfium, textPage } = this
    const isGenerated = this.call('FPDFText_IsGenerated', textPage, index) === 1
    this.call('FPDFText_GetMatrix', textPage, index, memory)
    this.call('FPDFText_GetLooseCharBox', textPage, index, memory + 24)
    this.call('FPDFText_GetCharOrigin', textPage, index, memory + 40, memory + 48)
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0, left = 0, top = 0, right = 0, bottom = 0] = pdfium.floats(
      memory,
      10,
    )
    const [x = 0, y = 0] = pdfium.doubles(memory + 40, 2)
    const matrix: SixNumbers = [a, b, c, d, e, f]
    const fontSize = pdfium.call.FPDFText_GetFontSize?.(textPage, index) ?? 0
    const heights = isGenerated ? NO_HEIGHTS : this.heightsAt(index)
    const corners = cornersOf(matrix, [left, bottom, right, top], [x, y], fontSize, heights)
    const [bottomLeft, bottomRight, topRight, topLeft] = corners.map(([px, py]): Point<'page'> => ({ x: px, y: py }))
    const origin = { x, y }
    return {
      text: second === undefined ? String.fromCodePoint(code) : String.fromCharCode(code, second),
      quad: {
        topLeft: topLeft ?? origin,
        topRight: topRight ?? origin,
        bottomRight: bottomRight ?? origin,
        bottomLeft: bottomLeft ?? origin,
      },
      origin,
      matrix,
      fontSize,
      heights,
      isGenerated,
      isHyphen: this.call('FPDFText_IsHyphen', textPage, index) === 1,
    }
  }
}

/** The letters of a page in reading order, right-to-left text too, with the breaks that PDFium saw between them. */
export function readPageCharacters(page: EnginePage): PageCharacter[] {
  return page.document.readPage(page, ({ handle }, pdfium) => {
    const textPage = pdfium.api.FPDFText_LoadPage(handle)
    if (!textPage) return []
    try {
      return pdfium.withMemory(64, (memory) => {
        const characters: PageCharacter[] = []
        const reader = new CharacterReader(pdfium, textPage, memory)
        const count = pdfium.api.FPDFText_CountChars(textPage)
        const codeAt = (index: number) => (pdfium.call.FPDFText_GetUnicode?.(textPage, index) ?? 0) >>> 0
        for (let index = 0; index < count; index++) {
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
      })
    } finally {
      pdfium.api.FPDFText_ClosePage(textPage)
    }
  })
}
