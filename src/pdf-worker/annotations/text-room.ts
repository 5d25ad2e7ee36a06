import { isTextType } from '@/annotations/kinds'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { DEFAULT_FONT_FAMILY, normalizeAnnotation } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { splitLines } from '@/annotations/text-layout'
import { textMeasurer } from '@/annotations/text-measurement'
import { rectWidth } from '@/core/geometry/rectangles'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { ConvertedAnnotation } from '../contract'
import { PRIVATE_KEYS } from './keys'
import { prepareTextMeasurement } from './text-drawing'

/** By how much our letters are wider at most than those of the usual fonts. What is longer was broken into lines. */
const MOST_WIDENING = 1.3

/**
 * The letters of other programs are often narrower than ours. Once such a text is written anew, because somebody has given
 * it another colour or copied it, a box that just held it would lack its last words.
 */
export async function withRoomForText(
  { cropBox: { left, top, right, bottom }, rotation }: EnginePage,
  annotation: PdfDictionary,
  markup: ConvertedAnnotation,
): Promise<ConvertedAnnotation> {
  if (!isTextType(markup.type) || annotation.has(PRIVATE_KEYS.turns)) return markup
  const { type, content, bounds, matrix, geometry, turns, strokeWidth = 0, tertiarySize } = markup
  const text = normalizeAnnotation({ type, content, bounds, matrix, geometry, turns, strokeWidth, tertiarySize })
  try {
    await prepareTextMeasurement([text])
    const widthOf = textMeasurer(strokeWidth, DEFAULT_FONT_FAMILY)
    const isBroken = splitLines(content).some((line) => widthOf(line).width > MOST_WIDENING * rectWidth(bounds))
    const fitted = autosizeTextAnnotation(text, pageDimensionsFromCrop([left, top, right, bottom], rotation), {
      heightOnly: isBroken || type === 'callout',
      growOnly: true,
    })
    const place = { bounds: fitted.bounds ?? bounds, matrix: fitted.matrix }
    return { ...markup, ...place, ...(fitted.geometry && { geometry: fitted.geometry }) }
  } catch (failure) {
    console.warn('Without fonts, nobody knows how much room a text needs', failure)
    return markup
  }
}
