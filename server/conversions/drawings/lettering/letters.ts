// The letters of drawings: which font draws them, how wide they are, and what of the fonts goes into the PDF

import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import createBidi from 'bidi-js'
import { Font, Glyph, Path, parse } from 'opentype.js'
import type { Point } from '@/core/geometry/points'
import { embedFont } from '@/engine/objects/fonts'
import type { ObjectStore } from '@/engine/objects/object-store'
import type { PdfDictionary } from '@/engine/objects/values'
import type { TextFont } from '../records'
import { joinArabic } from './arabic'
import { toSigns } from './typefaces'

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
const bidi = createBidi()

/** As the letters lie on the paper, from left to right */
const inDrawnOrder = (text: string): string =>
  RIGHT_TO_LEFT.test(text) ? bidi.getReorderedString(text, bidi.getEmbeddingLevels(text)) : text

/** Whether a line begins on its right, as most of its words are written */
export function isRightToLeft(runs: readonly LetterRun[]): boolean {
  const letters = runs.map(({ text }) => text).join('')
  return (
    [...letters].filter((letter) => RIGHT_TO_LEFT.test(letter)).length > (letters.match(/\p{L}/gu)?.length ?? 0) / 2
  )
}

/** Letters of one face, as they lie on the paper */
export interface LetterRun {
  readonly face: Face
  readonly text: string
  /** For a font size of 1 */
  readonly width: number
  /** Beside the letters of the font */
  readonly scale: Point
}

/** One font file, and what is used of it */
class Face {
  private readonly used = new Map<string, number>()
  private readonly font: Font
  private readonly isSmall: boolean

  constructor(
    private readonly file: Buffer,
    /** By which pages call it */
    readonly key: string,
  ) {
    this.font = parse(file.buffer.slice(file.byteOffset, file.byteOffset + file.byteLength) as ArrayBuffer)
    // The object library embeds this kind whole: megabytes for a few letters.
    this.isSmall = file.toString('latin1', 0, 4) !== 'OTTO'
  }

  has(letter: string): boolean {
    return this.font.charToGlyphIndex(letter) !== 0
  }

  widthOf(letter: string): number {
    return (this.font.charToGlyph(letter).advanceWidth ?? 0) / this.font.unitsPerEm
  }

  /** The room on both sides of its strokes */
  bearingsOf(letter: string): { readonly left: number; readonly right: number } {
    const glyph = this.font.charToGlyph(letter)
    const { x1, x2 } = glyph.getBoundingBox()
    return { left: x1 / this.font.unitsPerEm, right: ((glyph.advanceWidth ?? 0) - x2) / this.font.unitsPerEm }
  }

  get isUsed(): boolean {
    return this.used.size > 0
  }

  /** As letters are written in a page: from now on, the PDF needs them. */
  encode(text: string): string {
    let codes = ''
    for (const letter of text) {
      const known = this.used.get(letter) ?? (this.isSmall ? this.font.charToGlyphIndex(letter) : this.used.size + 1)
      this.used.set(letter, known)
      codes += known.toString(16).padStart(4, '0')
    }
    return codes
  }

  async embed(objects: ObjectStore): Promise<PdfDictionary> {
    const letters = [...this.used.keys()]
    const file = this.isSmall ? this.file : this.makeSmall(letters)
    return (await embedFont(objects, file, letters.join(''))).dictionary
  }

  /** With these letters alone, in the order in which they were first used */
  private makeSmall(letters: readonly string[]): Uint8Array {
    const { unitsPerEm, ascender, descender } = this.font
    const none = new Glyph({ name: '.notdef', unicode: 0, advanceWidth: unitsPerEm / 2, path: new Path() })
    const glyphs = letters.map((letter, index) => {
      const { advanceWidth, path } = this.font.charToGlyph(letter)
      return new Glyph({ name: `letter${index}`, unicode: letter.codePointAt(0) ?? 0, advanceWidth, path })
    })
    const names = { familyName: this.key, styleName: 'Regular' }
    const font = new Font({ ...names, unitsPerEm, ascender, descender, glyphs: [none, ...glyphs] })
    return new Uint8Array(font.toArrayBuffer())
  }
}

/** The room before the first stroke of a text and behind the last one, which doesn't count in drawings */
export function findBearings(runs: readonly LetterRun[]): { readonly left: number; readonly right: number } {
  const [first, last] = [runs[0], runs.at(-1)]
  const [start = ' ', end = ' '] = [[...(first?.text ?? '')][0], [...(last?.text ?? '')].at(-1)]
  return {
    left: first ? first.face.bearingsOf(start).left * first.scale.x : 0,
    right: last ? last.face.bearingsOf(end).right * last.scale.x : 0,
  }
}

const FAMILIES = { sans: 'Arimo', serif: 'Tinos', mono: 'Cousine' } as const
/**
 * Of capital letters, for a font size of 1, in Arial, Times New Roman and Courier New. Ours are as wide as theirs, but some
 * of them a little lower.
 */
const CAPITALS = { sans: 0.716, serif: 0.662, mono: 0.571 } as const

/** Chinese letters of fonts that are drawn with a pen are slender, and as high as Latin capitals. */
const SLENDER = { x: 0.52, y: 0.75 }
const CHINESE = /[\u3000-\u9fff\uac00-\ud7af\uff00-\uffef]/
const AS_THEY_ARE: Point = { x: 1, y: 1 }

/** For letters that those three lack, by what a text tells of its language: Chinese signs look different in Japan. */
const FURTHER: readonly (readonly [RegExp, readonly string[]])[] = [
  [/[\u3040-\u30ff]/, ['JP', 'Hans', 'KR', 'Hebrew']],
  [/[\uac00-\ud7af]/, ['KR', 'Hans', 'JP', 'Hebrew']],
  [/(?:)/, ['Hebrew', 'Arabic', 'Hans', 'JP', 'KR']],
]

export class Letters {
  private readonly faces = new Map<string, Face>()

  constructor(private readonly files: readonly string[]) {}

  private faceOf(pattern: RegExp): Face | undefined {
    const path = this.files.find((file) => pattern.test(basename(file)))
    if (!path) return undefined
    const known = this.faces.get(path) ?? new Face(readFileSync(path), `F${this.faces.size}`)
    this.faces.set(path, known)
    return known
  }

  private mainFace({ family, isBold, isItalic }: TextFont): Face {
    const style = `${isBold ? '700Bold' : '400Regular'}${isItalic ? '_Italic' : ''}`
    const face = this.faceOf(new RegExp(`^${FAMILIES[family]}_${style}\\.`)) ?? this.faceOf(/^Arimo_400Regular\./)
    if (!face) throw new Error('The fonts are missing.')
    return face
  }

  /** From capital letters to the size that fonts count in */
  sizeFor({ family }: TextFont, height: number): number {
    return height / CAPITALS[family]
  }

  runs(text: string, font: TextFont): LetterRun[] {
    const main = this.mainFace(font)
    const runs: { face: Face; text: string; width: number; scale: Point }[] = []
    const slender = { ...SLENDER, x: SLENDER.x / font.width }
    const signs = font.isOfSigns ? toSigns(text) : text
    for (const letter of inDrawnOrder(joinArabic(signs.normalize()))) {
      const face = main.has(letter) ? main : this.findFurther(text, letter, main)
      const scale = font.isOfStrokes && CHINESE.test(letter) ? slender : AS_THEY_ARE
      let run = runs.at(-1)
      if (run?.face !== face || run.scale !== scale) {
        run = { face, text: '', width: 0, scale }
        runs.push(run)
      }
      run.text += letter
      run.width += face.widthOf(letter) * scale.x
    }
    return runs
  }

  private findFurther(text: string, letter: string, main: Face): Face {
    const names = FURTHER.find(([language]) => language.test(text))?.[1] ?? []
    for (const name of names) {
      const face = this.faceOf(new RegExp(`^Noto\\w+${name}-`))
      if (face?.has(letter)) return face
    }
    return main
  }

  /** Once all pages are written: only the letters on them come along. */
  async embed(objects: ObjectStore): Promise<Record<string, PdfDictionary>> {
    const fonts: Record<string, PdfDictionary> = {}
    for (const face of this.faces.values()) if (face.isUsed) fonts[face.key] = await face.embed(objects)
    return fonts
  }
}
