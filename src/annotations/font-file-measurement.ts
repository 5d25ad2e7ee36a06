import { FONT_FILES } from '@/core/font-files'
import { loadFontsFor, splitTextByFont } from '@/core/font-outlines'
import type { TextMeasurement } from './text-measurement'

/** In the order in which the page looks for a character too. */
const TEXT_FONT_FILES = [FONT_FILES.regular, FONT_FILES.hebrew, FONT_FILES.japanese, FONT_FILES.korean]

/**
 * Measures without a canvas, as the page does. All that will be measured must be given first, so that no large font is
 * loaded for nothing; every family counts as the one that text boxes have by default.
 */
export async function loadFontFileMeasurement(text: string): Promise<TextMeasurement> {
  const fonts = await loadFontsFor(text, TEXT_FONT_FILES)
  return (fontSize) => (line) => ({
    width: splitTextByFont(fonts, line).reduce(
      (width, run) => width + run.font.getAdvanceWidth(run.text, fontSize, { kerning: false }),
      0,
    ),
  })
}
