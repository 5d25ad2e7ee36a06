import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { DEFAULT_FONT_FAMILY, normalizeAnnotation } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { splitLines } from '@/annotations/text-layout'
import { textMeasurer } from '@/annotations/text-measurement'
import { delayResolve } from '@/core/async/calls'
import { composeMatrices, type Matrix2D, matrixScaleX, translationMatrix } from '@/core/geometry/matrices'
import { type EdgeRect, rectWidth } from '@/core/geometry/rectangles'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { ConvertedAnnotation } from '../contract'
import { PRIVATE_KEYS } from './keys'
import { prepareTextMeasurement } from './text-drawing'
import { TEXT_ALIGNMENTS } from './text-looks'

/** By how much our letters are wider at most than those of the usual fonts. What is longer was broken into lines. */
const MOST_WIDENING = 1.3

/** Milliseconds for which markups wait for a font on a slow line. */
const MOST_WAITING = 2000

let isFontLate = false

/** What our first font lacks. The files of the others have megabytes: such letters count as wide as a usual one. */
const FURTHER_LETTERS = /[\u0530-\u1dff\u2190-\u{10ffff}]/gu

const isTextOfOthers = (annotation: PdfDictionary) =>
  annotation.name('Subtype') === 'FreeText' && !annotation.has(PRIVATE_KEYS.turns)

/**
 * Whether there are texts that need room, and a font to measure them. To be asked before it is the document's turn: its
 * pages are not to wait for a font.
 */
export async function canGiveRoom(annotations: readonly PdfDictionary[]): Promise<boolean> {
  if (!annotations.some(isTextOfOthers)) return false
  const prepared = prepareTextMeasurement([normalizeAnnotation({ type: 'text' })]).then(
    () => true,
    (failure) => {
      console.warn('Without fonts, nobody knows how much room a text needs', failure)
      return false
    },
  )
  const isReady = await Promise.race([prepared, delayResolve(undefined, isFontLate ? 0 : MOST_WAITING)])
  // The pictures of further pages wait until the markups of one are read: they do so once, not for each page.
  isFontLate = isReady === undefined
  return isReady ?? false
}

/** Some programs draw a text larger or smaller than it then stands on the page. */
const widthOnPage = (bounds: EdgeRect, matrix: Matrix2D) => matrixScaleX(matrix) * rectWidth(bounds)

/**
 * The letters of other programs are often narrower than ours. Once such a text is written anew, because somebody has given
 * it another colour or copied it, a box that just held it would lack its last words.
 */
export function withRoomForText(
  { cropBox: { left, top, right, bottom }, rotation }: EnginePage,
  annotation: PdfDictionary,
  markup: ConvertedAnnotation,
): ConvertedAnnotation {
  if (!isTextOfOthers(annotation)) return markup
  const { type, bounds, matrix, geometry, turns, strokeWidth = 0, tertiarySize, horizontalAlignment } = markup
  const content = markup.content.replace(FURTHER_LETTERS, 'n')
  const text = normalizeAnnotation({ type, content, bounds, matrix, geometry, turns, strokeWidth, tertiarySize })
  const widthOf = textMeasurer(strokeWidth, DEFAULT_FONT_FAMILY)
  const width = widthOnPage(bounds, matrix)
  const isBroken = splitLines(content).some((line) => widthOf(line).width > MOST_WIDENING * width)
  const fitted = autosizeTextAnnotation(text, pageDimensionsFromCrop([left, top, right, bottom], rotation), {
    heightOnly: isBroken || type === 'callout',
    growOnly: true,
  })
  const grown = widthOnPage(fitted.bounds ?? bounds, fitted.matrix) - width
  // Letters that end at the right side, or stand in the middle, stay there.
  const shift = (grown * Math.max(TEXT_ALIGNMENTS.indexOf(horizontalAlignment), 0)) / 2
  const place = {
    bounds: fitted.bounds ?? bounds,
    matrix: composeMatrices(translationMatrix(-shift, 0), fitted.matrix),
  }
  return { ...markup, ...place, ...(fitted.geometry && { geometry: fitted.geometry }) }
}
