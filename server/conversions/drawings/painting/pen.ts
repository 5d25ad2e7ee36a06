// What is drawn on a page, in the words of PDF files. Each word that would say again what holds already is left out: plans
// have a hundred thousand lines.

import { composeMatrices, type Matrix2D, scaleMatrix } from '@/core/geometry/matrices'
import type { Path } from '@/core/geometry/path-commands'
import { colorOperands } from '@/engine/content-builder'
import type { Pixels } from '@/pdf-worker/pixel-pictures'
import type { LetterRun } from '../lettering/letters'
import type { Dashes, Layer } from '../records'

export const POINTS_PER_MM = 72 / 25.4

export interface Stroke {
  readonly color: string
  readonly opacity: number
  /** In points */
  readonly width: number
  /** Strokes and gaps in turn, in points */
  readonly dashes: Dashes
  readonly phase?: number
  /** It ends where its path does. Others are round, and reach half their width further. */
  readonly isCut?: boolean
}

/** To a thousandth of a point */
const number = (value: number) => Math.round(value * 1000) / 1000

const colors = new Map<string, string>()

function operandsOf(color: string): string {
  const known = colors.get(color) ?? colorOperands(color)
  colors.set(color, known)
  return known
}

/** The names by which all pages of a document call their layers and opacities */
export class PageNames {
  readonly layers = new Map<string, string>()
  readonly opacities = new Map<number, string>()
  readonly pictures = new Map<Pixels, string>()

  layer({ name }: Layer): string {
    const known = this.layers.get(name) ?? `L${this.layers.size}`
    this.layers.set(name, known)
    return known
  }

  opacity(value: number): string {
    const known = this.opacities.get(value) ?? `G${this.opacities.size}`
    this.opacities.set(value, known)
    return known
  }

  picture(picture: Pixels): string {
    const known = this.pictures.get(picture) ?? `P${this.pictures.size}`
    this.pictures.set(picture, known)
    return known
  }
}

interface State {
  stroke?: string
  fill?: string
  width?: string
  dashes?: string
  ends?: string
  opacity?: string
}

/** What a page begins with */
const START: State = { dashes: '[] 0 d', opacity: '' }

export class Pen {
  private readonly words: string[] = []
  private state: State = { ...START }
  private layerKey: string | undefined

  constructor(private readonly names: PageNames) {}

  /** Whatever comes next lies on it. */
  lieOn(layer: Layer | undefined): void {
    const key = layer && this.names.layer(layer)
    if (key === this.layerKey) return
    if (this.layerKey) this.words.push('EMC')
    if (key) this.words.push(`/OC /${key} BDC`)
    this.layerKey = key
  }

  private set(what: keyof State, word: string): void {
    if (this.state[what] === word) return
    this.state[what] = word
    this.words.push(word)
  }

  private setOpacity(value: number): void {
    if (value < 1 || this.state.opacity) this.set('opacity', `/${this.names.opacity(value)} gs`)
  }

  private trace(path: Path, [a, b, c, d, e, f]: Matrix2D): void {
    let words = ''
    const place = (x: number, y: number) => `${number(a * x + c * y + e)} ${number(b * x + d * y + f)} `
    for (const command of path) {
      if (command.type === 'M') words += `${place(command.x, command.y)}m `
      else if (command.type === 'L') words += `${place(command.x, command.y)}l `
      else if (command.type === 'Z') words += 'h '
      else if (command.type === 'C') {
        const { x1, y1, x2, y2, x, y } = command
        words += `${place(x1, y1)}${place(x2, y2)}${place(x, y)}c `
      }
    }
    this.words.push(words)
  }

  stroke(path: Path, matrix: Matrix2D, { color, opacity, width, dashes, phase = 0, isCut }: Stroke): void {
    if (path.length === 0) return
    this.setOpacity(opacity)
    this.set('stroke', `${operandsOf(color)} RG`)
    this.set('width', `${number(width)} w`)
    this.set('ends', isCut ? '0 J 0 j' : '1 J 1 j')
    this.set('dashes', `[${dashes.map(number).join(' ')}] ${number(phase)} d`)
    this.trace(path, matrix)
    this.words.push('S')
  }

  /** What lies in an even number of outlines stays free. */
  fill(paths: readonly Path[], matrix: Matrix2D, color: string, opacity = 1): void {
    const areas = paths.filter((path) => path.length > 2)
    if (areas.length === 0) return
    this.setOpacity(opacity)
    this.set('fill', `${operandsOf(color)} rg`)
    for (const path of areas) this.trace(path, matrix)
    this.words.push('f*')
  }

  /** The matrix leads from a font size of 1 to the page. */
  write({ face, text, scale }: LetterRun, matrix: Matrix2D, color: string): void {
    const [a, b, c, d, e, f] = composeMatrices(scaleMatrix(scale.x, scale.y), matrix)
    const size = Math.hypot(c, d)
    if (!(size > 0) || !matrix.every(Number.isFinite)) return
    this.setOpacity(1)
    this.set('fill', `${operandsOf(color)} rg`)
    const turn = [a, b, c, d].map((value) => Math.round((value / size) * 1e5) / 1e5)
    this.words.push(
      `BT /${face.key} ${number(size)} Tf ${turn.join(' ')} ${number(e)} ${number(f)} Tm <${face.encode(text)}> Tj ET`,
    )
  }

  /** The matrix leads from a square of one unit to the page. */
  paint(picture: Pixels, matrix: Matrix2D): void {
    this.setOpacity(1)
    this.words.push(`q ${matrix.map(number).join(' ')} cm /${this.names.picture(picture)} Do Q`)
  }

  /** What is drawn meanwhile is seen inside the path only. */
  clipped(path: Path, matrix: Matrix2D, draw: () => void): void {
    this.lieOn(undefined)
    const before = { ...this.state }
    this.words.push('q')
    this.trace(path, matrix)
    this.words.push('W n')
    draw()
    this.lieOn(undefined)
    this.words.push('Q')
    this.state = before
  }

  finish(): string {
    this.lieOn(undefined)
    return this.words.join('\n')
  }
}
