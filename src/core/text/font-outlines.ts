import type { Bidi } from 'bidi-js'
import type { Font, Glyph } from 'opentype.js'
import { translationMatrix } from '../geometry/matrices'
import { type Path, type PathCommand, transformPathRaw } from '../geometry/path-commands'
import { orderRunsByLevel, runBidiClass, type TextDirection, writtenDirection } from './bidi'
import { FONT_FILES, FURTHER_FONT_FILES } from './font-files'

export type { Font }

/** Each file is loaded once, however many ask for it; one that failed is tried again at the next call. */
function loadOnce<T>(load: (url: string) => Promise<T>) {
  const loaded = new Map<string, Promise<T>>()
  return (url: string): Promise<T> => {
    const known = loaded.get(url) ?? load(url)
    loaded.set(url, known)
    known.catch(() => loaded.delete(url))
    return known
  }
}

async function loadFontFile(url: string): Promise<ArrayBuffer> {
  const response = await fetch(url)
  if (!response.ok) throw new Error(`Font file ${url} answered ${response.status}`)
  return response.arrayBuffer()
}

const files = new WeakMap<Font, ArrayBuffer>()

const loadFont = loadOnce(async (url) => {
  const [{ parse }, bytes] = await Promise.all([import('opentype.js'), loadFontFile(url)])
  const font = parse(bytes)
  files.set(font, bytes)
  return font
})

/** What the font was parsed from, and goes on reading in. */
export const fontFileOf = (font: Font): Uint8Array => new Uint8Array(files.get(font) ?? [])

export const fontLoader = (url: string) => (): Promise<Font> => loadFont(url)

const hasGlyph = (font: Font, character: string) => font.charToGlyphIndex(character) !== 0

/** Breaks lines, or steers how others are drawn. */
const INVISIBLE = /[\p{Cc}\p{DI}]/u

/** Marks over letters and Indian letters find their place by rules that the font parser doesn't follow. */
const SHAPED = /[\p{M}\p{Script=Devanagari}]/u

/** Whether the fonts draw a text as browsers do: they have all its letters, and each stands for itself. */
export const canDrawText = (fonts: readonly Font[], text: string): boolean =>
  Array.from(text.normalize()).every(
    (character) =>
      INVISIBLE.test(character) || (!SHAPED.test(character) && fonts.some((font) => hasGlyph(font, character))),
  )

/** The first font that knows the character, else the first of all. */
const pickFont = (fonts: readonly Font[], character: string): Font | undefined =>
  fonts.find((font) => hasGlyph(font, character)) ?? fonts[0]

export interface TextRun {
  font: Font
  text: string
}

export function splitTextByFont(fonts: readonly Font[], text: string): TextRun[] {
  const runs: TextRun[] = []
  for (const character of text.normalize().replaceAll('\t', ' ')) {
    if (INVISIBLE.test(character)) continue
    const font = pickFont(fonts, character)
    const last = runs.at(-1)
    if (last && last.font === font) last.text += character
    else if (font) runs.push({ font, text: character })
  }
  return runs
}

const CHINESE = /\p{Script=Han}/u

/** Large fallback fonts are only loaded for a text that needs them. */
export async function loadFontsFor(text: string, urls: readonly string[]): Promise<Font[]> {
  const loaded: Font[] = []
  let missing = Array.from(text.normalize()).filter((character) => !INVISIBLE.test(character))
  for (const url of urls) {
    if (missing.length === 0) break
    // As large as all others together
    if (url === FONT_FILES.chinese && !missing.some((character) => CHINESE.test(character))) continue
    const font = await fontLoader(url)()
    loaded.push(font)
    missing = missing.filter((character) => !hasGlyph(font, character))
  }
  return loaded
}

// The font parser joins the letters of an Arabic word and reverses them itself: such a word must stay whole.
const ARABIC_LETTER = /[\u0600-\u065F\u066A-\u06D2\u06FA-\u06FF]/

/** Reading its tables takes longer than ordering a thousand lines. */
let loadedBidi: Promise<Bidi> | undefined

function loadBidi(): Promise<Bidi> {
  loadedBidi ??= import('bidi-js').then(({ default: create }) => create())
  loadedBidi.catch(() => {
    loadedBidi = undefined
  })
  return loadedBidi
}

/** Pieces of one line from left to right, as a screen shows it. */
function visualPieces(text: string, direction: TextDirection, bidi: Bidi): string[] {
  const { levels } = bidi.getEmbeddingLevels(text, direction)
  const pieces: { text: string; level: number; isArabic: boolean }[] = []
  let index = 0
  for (const character of text) {
    const level = levels[index] ?? 0
    const isRightToLeft = level % 2 === 1
    const isArabic = isRightToLeft && ARABIC_LETTER.test(character)
    const last = pieces.at(-1)
    const joins = !isRightToLeft || (isArabic && last?.isArabic) || runBidiClass(character) === 'NSM'
    if (last?.level === level && joins) last.text += character
    else {
      const shown = isRightToLeft ? (bidi.getMirroredCharacter(character) ?? character) : character
      pieces.push({ text: shown, level, isArabic })
    }
    index += character.length
  }
  return orderRunsByLevel(pieces).map((piece) => piece.text)
}

/** The same for callers that draw the pieces themselves. */
export const orderForDrawing = async (text: string): Promise<string[]> =>
  visualPieces(text, writtenDirection(text), await loadBidi())

export interface TextOutlineOptions {
  fontSize: number
  x?: number
  /** The baseline; y grows downwards. */
  y?: number
  /** Of the paragraph that a line belongs to; by default, that of the text itself. */
  direction?: TextDirection
  /** Everything else goes to the font parser. */
  [option: string]: unknown
}

/** One letter, drawn at the origin. Where a text repeats a letter, it repeats the very path. */
export interface PlacedLetter {
  readonly path: Path
  readonly x: number
  readonly y: number
}

const letterPaths = new WeakMap<Font, Map<string, Path>>()

/** More than any text with the letters of a few alphabets in a few sizes. */
const MAX_LETTERS = 20_000

function letterPath(font: Font, glyph: Glyph, fontSize: number, options: object): Path {
  const known = letterPaths.get(font) ?? new Map<string, Path>()
  letterPaths.set(font, known)
  const key = `${glyph.index} ${fontSize}`
  const path = known.get(key) ?? glyph.getPath(0, 0, fontSize, options, font).commands
  if (known.size > MAX_LETTERS) known.clear()
  known.set(key, path)
  return path
}

/** Places the outlines of a text's letters, with the fonts in their order of preference for each character. */
const placeLetters =
  (fontUrls: readonly string[]) =>
  async (text: string, placing: TextOutlineOptions): Promise<PlacedLetter[]> => {
    if (text === '') return []
    const { fontSize, x = 0, y = 0, direction = writtenDirection(text), ...options } = placing
    const [loaded, bidi] = await Promise.all([loadFontsFor(text, fontUrls), loadBidi()])
    const letters: PlacedLetter[] = []
    let penX = x
    for (const piece of visualPieces(text, direction, bidi)) {
      for (const { font, text: run } of splitTextByFont(loaded, piece)) {
        penX = font.forEachGlyph(run, penX, y, fontSize, options, (glyph, glyphX, glyphY) =>
          letters.push({ path: letterPath(font, glyph, fontSize, options), x: glyphX, y: glyphY }),
        )
      }
    }
    return letters
  }

/** Draws a text as one path of filled outlines. */
export const textToPathCommands = (fontUrls: readonly string[]) => {
  const place = placeLetters(fontUrls)
  return async (text: string, options: TextOutlineOptions): Promise<PathCommand[]> =>
    (await place(text, options)).flatMap(({ path, x, y }) => transformPathRaw(path, translationMatrix(x, y)))
}

export const textAdvanceWidth = (fontUrl: string) => async (text: string, fontSize: number) =>
  (await fontLoader(fontUrl)()).getAdvanceWidth(text, fontSize)

export const fontAscenderHeight = (fontUrl: string) => async (fontSize: number) => {
  const { ascender, unitsPerEm } = await fontLoader(fontUrl)()
  return (ascender / unitsPerEm) * fontSize
}

const placeTextBoxLetters = placeLetters([FONT_FILES.regular, ...FURTHER_FONT_FILES])

/** For the text of text boxes and callouts, which is measured and shown without kerning everywhere. */
export const placeCaptionLetters = (text: string, options: TextOutlineOptions) =>
  placeTextBoxLetters(text, { kerning: false, ...options })
