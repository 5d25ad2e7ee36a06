import { toCubicPath } from '@/core/geometry/curves'
import { IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import type { Path } from '@/core/geometry/path-commands'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import type { EmbeddedFont } from './objects/fonts'
import { formatNumber } from './objects/library'
import type { ObjectStore } from './objects/object-store'
import { name, type PdfDictionary, type PdfInput } from './objects/values'
import type { EnginePage } from './page'

export interface DrawingStyle {
  /** "#rrggbb"; "none", null or nothing leaves it out. */
  readonly fill?: string | null
  readonly fillOpacity?: number
  readonly stroke?: string | null
  readonly strokeOpacity?: number
  readonly strokeWidth?: number
  /** Lengths in points. */
  readonly dash?: readonly number[]
  readonly lineCap?: 'butt' | 'round' | 'square'
  readonly lineJoin?: 'miter' | 'round' | 'bevel'
  readonly miterLimit?: number
  readonly multiply?: boolean
}

const CAPS = { butt: 0, round: 1, square: 2 }
const JOINS = { miter: 0, round: 1, bevel: 2 }

const numbers = (...values: readonly number[]) => values.map((value) => formatNumber(roundTo(value, 1e5))).join(' ')

/** Red, green and blue of "#rrggbb", as operators want them. */
export const colorOperands = (text: string) =>
  numbers(...[1, 3, 5].map((at) => Number.parseInt(text.slice(at, at + 2), 16) / 255 || 0))

const isColor = (text: string | null | undefined): text is string =>
  typeof text === 'string' && text !== 'none' && text !== ''

/** To a thousandth of a point: finer than any printer, and short in the file. */
const coordinate = (value: number) => (Number.isFinite(value) ? `${roundTo(value, 1000)}` : '0')

function pathOperators(path: Path): string {
  const lines: string[] = []
  for (const command of toCubicPath(path)) {
    if (command.type === 'Z') {
      lines.push('h')
      continue
    }
    const end = `${coordinate(command.x)} ${coordinate(command.y)}`
    if (command.type !== 'C') lines.push(`${end} ${command.type === 'M' ? 'm' : 'l'}`)
    else {
      const { x1, y1, x2, y2 } = command
      lines.push(`${coordinate(x1)} ${coordinate(y1)} ${coordinate(x2)} ${coordinate(y2)} ${end} c`)
    }
  }
  return lines.join('\n')
}

/** Paths that are drawn again and again, such as letters, are written once. */
const knownOperators = new WeakMap<Path, string>()

function operatorsOf(path: Path): string {
  const operators = knownOperators.get(path) ?? pathOperators(path)
  knownOperators.set(path, operators)
  return operators
}

/** Collects a drawing, then puts it on a page or makes a form of it, such as an annotation's appearance. */
export class ContentBuilder {
  private readonly operators: string[] = []
  private readonly states: Record<string, PdfInput> = {}
  private readonly pictures: Record<string, PdfDictionary> = {}
  private readonly fonts: Record<string, PdfDictionary> = {}

  constructor(private readonly objects: ObjectStore) {}

  get isEmpty(): boolean {
    return this.operators.length === 0
  }

  /** Draws a path with the given style, in which nothing visible may remain. The matrix must not enlarge it much. */
  path(path: Path, style: DrawingStyle, matrix: Matrix2D = IDENTITY_MATRIX): this {
    const { fill, fillOpacity = 1, stroke, strokeOpacity = 1, strokeWidth = 1 } = style
    const fills = isColor(fill) && fillOpacity > 0
    const strokes = isColor(stroke) && strokeOpacity > 0 && strokeWidth > 0
    if (!path.length || (!fills && !strokes)) return this
    const out = [`/${this.state(fills ? fillOpacity : 1, strokes ? strokeOpacity : 1, style.multiply)} gs`]
    if (fills) out.push(`${colorOperands(fill)} rg`)
    if (strokes) {
      out.push(`${colorOperands(stroke)} RG ${numbers(strokeWidth)} w`)
      out.push(`${CAPS[style.lineCap ?? 'butt']} J ${JOINS[style.lineJoin ?? 'miter']} j`)
      if (style.miterLimit) out.push(`${numbers(style.miterLimit)} M`)
      // A pattern of nothing but zeros would hang or blacken some viewers.
      if (style.dash?.some((length) => length > 0)) out.push(`[${numbers(...style.dash)}] 0 d`)
    }
    const shape = pathOperators(path)
    // Some programs, those behind printers among them, give what is filled and stroked at once a single opacity.
    const isDrawnTwice = fills && strokes && fillOpacity !== strokeOpacity
    const paint = isDrawnTwice ? `f\n${shape}\nS` : fills ? (strokes ? 'B' : 'f') : 'S'
    return this.wrapped(matrix, `${out.join('\n')}\n${shape}\n${paint}`)
  }

  /**
   * Fills outlines that stand at a place each. A letter that comes again is the same text in the file, which packing
   * makes nothing of.
   */
  letters(
    letters: readonly { readonly path: Path; readonly x: number; readonly y: number }[],
    { fill, fillOpacity = 1 }: DrawingStyle,
    matrix: Matrix2D = IDENTITY_MATRIX,
  ): this {
    const visible = letters.filter(({ path }) => path.length > 0)
    if (!visible.length || !isColor(fill) || fillOpacity <= 0) return this
    const out = [`/${this.state(fillOpacity, 1)} gs ${colorOperands(fill)} rg`]
    // Each place counts from the last one, as it was rounded.
    let [penX, penY] = [0, 0]
    for (const { path, x, y } of visible) {
      const [dx, dy] = [coordinate(x - penX), coordinate(y - penY)]
      out.push(`1 0 0 1 ${dx} ${dy} cm\n${operatorsOf(path)}\nf`)
      penX += Number(dx)
      penY += Number(dy)
    }
    return this.wrapped(matrix, out.join('\n'))
  }

  /** Writes text that stays text, from the matrix' origin along the baseline. */
  text(
    text: string,
    { font, size, fill, fillOpacity = 1 }: DrawingStyle & { readonly font: EmbeddedFont; readonly size: number },
    matrix: Matrix2D = IDENTITY_MATRIX,
  ): this {
    if (!text || !isColor(fill) || fillOpacity <= 0) return this
    const known = Object.entries(this.fonts).find(([, dictionary]) => dictionary === font.dictionary)?.[0]
    const key = known ?? `F${Object.keys(this.fonts).length}`
    this.fonts[key] = font.dictionary
    const style = `/${this.state(fillOpacity, 1)} gs ${colorOperands(fill)} rg /${key} ${numbers(size)} Tf`
    return this.wrapped(matrix, `BT ${style} <${font.encode(text)}> Tj ET`)
  }

  /** Shows a picture, which is one unit wide and high, or a form in its own size. */
  picture(picture: PdfDictionary, matrix: Matrix2D, opacity = 1): this {
    const key = `X${Object.keys(this.pictures).length}`
    this.pictures[key] = picture
    return this.wrapped(matrix, `/${this.state(opacity, opacity)} gs /${key} Do`)
  }

  /** What is drawn meanwhile is seen inside the path only. */
  clipped(path: Path, draw: () => void): this {
    this.operators.push(`q\n${pathOperators(path)}\nW n`)
    draw()
    this.operators.push('Q')
    return this
  }

  private wrapped(matrix: Matrix2D, operators: string): this {
    const isMoved = matrix.some((value, index) => value !== IDENTITY_MATRIX[index])
    this.operators.push(`q\n${isMoved ? `${numbers(...matrix)} cm\n` : ''}${operators}\nQ`)
    return this
  }

  private state(fillOpacity: number, strokeOpacity: number, multiply = false): string {
    const key = `G${Math.round(fillOpacity * 1000)}_${Math.round(strokeOpacity * 1000)}${multiply ? 'M' : ''}`
    this.states[key] = {
      Type: name('ExtGState'),
      ca: fillOpacity,
      CA: strokeOpacity,
      BM: name(multiply ? 'Multiply' : 'Normal'),
    }
    return key
  }

  /** A form that shows what lies in the box. */
  toForm({ left, top, right, bottom }: EdgeRect, matrix: Matrix2D = IDENTITY_MATRIX): PdfDictionary {
    const hasFonts = Object.keys(this.fonts).length > 0
    return this.objects.addStream(
      {
        Type: name('XObject'),
        Subtype: name('Form'),
        // Enough for a page of any size, and short in the file.
        BBox: [left, top, right, bottom].map((value) => roundTo(value, 1e5)),
        Matrix: matrix.map((value) => roundTo(value, 1e8)),
        Resources: { ExtGState: this.states, XObject: this.pictures, Font: hasFonts ? this.fonts : undefined },
      },
      new TextEncoder().encode(this.operators.join('\n')),
    )
  }

  /** Puts the drawing on a page, above or beneath everything else. Page coordinates, without regard to rotation. */
  drawOn(page: EnginePage, where: 'above' | 'beneath' = 'above') {
    if (this.isEmpty) return
    let text = this.operators.join('\n')
    for (const [kind, entries] of [
      ['ExtGState', this.states],
      ['XObject', this.pictures],
      ['Font', this.fonts],
    ] as const) {
      for (const [key, value] of Object.entries(entries)) {
        const pageKey = page.addResource(kind, value)
        text = text.replaceAll(`/${key} `, `/${pageKey} `)
      }
    }
    page.addContent(text, where)
  }
}
