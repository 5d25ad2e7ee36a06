import { addTextFonts, TEXT_FONTS } from '@/core/text/font-files'
import { canDrawText, loadFontsFor, splitTextByFont } from '@/core/text/font-outlines'
import { DEFAULT_FONT_FAMILY } from './records'
import { canvasFont, createCanvasMeasurement, type TextMeasurement } from './text-measurement'

const TEXT_FONT_FILES = TEXT_FONTS.map(({ url }) => url)

let hasCanvasFonts = false

/** Gives a worker's canvas the fonts that the page has. */
async function loadCanvasFonts(text: string) {
  const fonts: FontFaceSet | undefined = Reflect.get(globalThis, 'fonts')
  if (fonts && !hasCanvasFonts) addTextFonts(fonts)
  hasCanvasFonts = true
  await fonts?.load(canvasFont(1, DEFAULT_FONT_FAMILY), text)
}

/**
 * Whether a text must be left to the browser's canvas: for letters that the font files lack, the page shows those of the
 * machine. Afterwards a canvas can draw the text.
 */
export async function needsCanvas(text: string): Promise<boolean> {
  if (typeof OffscreenCanvas !== 'function') return false
  if (canDrawText(await loadFontsFor(text, TEXT_FONT_FILES), text)) return false
  await loadCanvasFonts(text)
  return true
}

/** Latin letters are as wide beside others as alone. The font parser takes long, and files may have thousands of texts. */
const STEADY = /^[ -\u024f]*$/

/**
 * Measures as the page does. All that will be measured must be given first, so that no large font is loaded for nothing;
 * every family counts as the one that text boxes have by default.
 */
export async function loadFontFileMeasurement(text: string): Promise<TextMeasurement> {
  const fonts = await loadFontsFor(text, TEXT_FONT_FILES)
  const widthOf = (line: string) =>
    splitTextByFont(fonts, line).reduce(
      (width, run) => width + run.font.getAdvanceWidth(run.text, 1, { kerning: false }),
      0,
    )
  const letterWidths = new Map<string, number>()
  const widthOfLetter = (letter: string) => {
    const width = letterWidths.get(letter) ?? widthOf(letter)
    letterWidths.set(letter, width)
    return width
  }
  const byFonts: TextMeasurement = (fontSize) => (line) => {
    const width = STEADY.test(line)
      ? Array.from(line).reduce((sum, letter) => sum + widthOfLetter(letter), 0)
      : widthOf(line)
    return { width: width * fontSize }
  }
  if (!(await needsCanvas(text))) return byFonts
  const byCanvas = createCanvasMeasurement()
  return (fontSize) => (line) => (canDrawText(fonts, line) ? byFonts : byCanvas)(fontSize, DEFAULT_FONT_FAMILY)(line)
}
