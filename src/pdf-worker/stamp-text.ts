import { needsCanvas } from '@/annotations/font-file-measurement'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { createCanvasMeasurement } from '@/annotations/text-measurement'
import { composeMatrices, flipVerticalMatrix, type Matrix2D, translationMatrix } from '@/core/geometry/matrices'
import { isCanvasReadable } from '@/core/images/canvas-pixels'
import { FONT_FILES, FURTHER_FONT_FILES } from '@/core/text/font-files'
import {
  canDrawText,
  type Font,
  fontFileOf,
  loadFontsFor,
  orderForDrawing,
  splitTextByFont,
} from '@/core/text/font-outlines'
import type { ContentBuilder } from '@/engine/content-builder'
import type { EngineDocument } from '@/engine/document'
import { type EmbeddedFont, embedFont } from '@/engine/objects/fonts'
import type { ObjectStore } from '@/engine/objects/object-store'
import { drawTextPicture } from './annotations/text-pictures'
import type { StampFont } from './contract'

/** The family that the application brings along. */
const OWN_FAMILY = 'Noto Sans'

/** Letters that change their shape beside others: font files alone say how. */
const SHAPED = /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff]/

/** Fonts of this kind are embedded almost whole: megabytes for a Japanese word. */
const isHardToShrink = (file: Uint8Array) =>
  new TextDecoder().decode(file.subarray(0, 4)) === 'OTTO' && file.length > 300_000

interface Run {
  readonly font: Font
  readonly text: string
  /** Without it, outlines are drawn. */
  readonly embedded: EmbeddedFont | undefined
}

interface Ink {
  readonly size: number
  readonly fill: string
  readonly fillOpacity?: number
}

function advance({ font, text, embedded }: Run, size: number): number {
  if (!embedded) return font.getAdvanceWidth(text, size)
  // Letter by letter, for the text is written without kerning.
  return Array.from(text).reduce((sum, character) => sum + font.getAdvanceWidth(character, size), 0)
}

const measureByCanvas = createCanvasMeasurement()

/** Measures and draws texts in one font, with others for the letters that it lacks. */
export class StampTexts {
  private constructor(
    /** Texts that aren't among them are drawn by the browser. */
    private readonly runs: ReadonlyMap<string, readonly Run[]>,
    private readonly font: Font | undefined,
    private readonly objects: ObjectStore,
  ) {}

  /** All texts must be given beforehand, so that the file gets their letters and no others. */
  static async prepare(
    document: EngineDocument,
    { fontFamily, fontVariant = 'regular', fontUrl }: Partial<StampFont>,
    texts: readonly string[],
  ): Promise<StampTexts> {
    const own = FONT_FILES[fontVariant] ?? FONT_FILES.regular
    const wanted = fontFamily === OWN_FAMILY ? own : fontUrl || own
    const urls = [...new Set([wanted, own, FONT_FILES.regular, ...FURTHER_FONT_FILES])]
    const fonts = await loadFontsFor(`x${texts.join('')}`, urls)

    const parts = new Map<string, { font: Font; text: string }[]>()
    const characters = new Map<Font, Set<string>>()
    for (const text of new Set(texts)) {
      if (!canDrawText(fonts, text) && (await needsCanvas(text)) && isCanvasReadable()) continue
      const pieces = await orderForDrawing(text)
      const runs = pieces.flatMap((piece) => splitTextByFont(fonts, piece))
      parts.set(text, runs)
      for (const { font, text: run } of runs) {
        if (!SHAPED.test(run)) characters.set(font, new Set([...(characters.get(font) ?? []), ...run]))
      }
    }
    const embedded = new Map<Font, EmbeddedFont>()
    for (const [font, used] of characters) {
      const file = fontFileOf(font)
      if (isHardToShrink(file)) continue
      try {
        embedded.set(font, await embedFont(document.objects, file, [...used].join('')))
      } catch (error) {
        console.warn('A font can not be embedded: its letters are drawn', error)
      }
    }
    const runsOf = (list: readonly { font: Font; text: string }[]) =>
      list.map((run) => ({ ...run, embedded: SHAPED.test(run.text) ? undefined : embedded.get(run.font) }))
    return new StampTexts(new Map([...parts].map(([text, list]) => [text, runsOf(list)])), fonts[0], document.objects)
  }

  width(text: string, size: number): number {
    const runs = this.runs.get(text)
    if (!runs) return measureByCanvas(size, DEFAULT_FONT_FAMILY)(text).width
    return runs.reduce((sum, run) => sum + advance(run, size), 0)
  }

  /** From the baseline to the top of tall letters. */
  height(size: number): number {
    return this.font ? (this.font.ascender / this.font.unitsPerEm) * size : size
  }

  /** The matrix' origin is where the baseline begins. */
  draw(content: ContentBuilder, text: string, { size, fill, fillOpacity = 1 }: Ink, matrix: Matrix2D) {
    const runs = this.runs.get(text)
    if (!runs) {
      const drawn = drawTextPicture(this.objects, text, size, fill)
      content.picture(drawn.picture, composeMatrices(drawn.matrix, flipVerticalMatrix(), matrix), fillOpacity)
      return
    }
    let pen = 0
    for (const run of runs) {
      const place = composeMatrices(translationMatrix(pen, 0), matrix)
      if (run.embedded) content.text(run.text, { font: run.embedded, size, fill, fillOpacity }, place)
      else {
        const { commands } = run.font.getPath(run.text, 0, 0, size)
        content.path(commands, { fill, fillOpacity }, composeMatrices(flipVerticalMatrix(), place))
      }
      pen += advance(run, size)
    }
  }
}
