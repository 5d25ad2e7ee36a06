import { useSyncExternalStore } from 'react'
import {
  createCanvasMeasurement,
  getTextMeasurement,
  onTextMeasurementChange,
  setTextMeasurement,
} from '@/annotations/text-measurement'
import { FONT_FILES } from '@/core/font-files'

/**
 * The families that text boxes name. The Hebrew one stands first in their list, but has a space of its own: without its
 * range it would widen the spaces of every Latin text.
 */
const TEXT_FONTS: readonly { family: string; url: string; unicodeRange?: string }[] = [
  { family: 'Noto Sans', url: FONT_FILES.regular },
  { family: 'Noto Sans Hebrew', url: FONT_FILES.hebrew, unicodeRange: 'U+0590-05FF, U+20AA, U+FB1D-FB4F' },
  { family: 'Noto Sans JP', url: FONT_FILES.japanese },
  { family: 'Noto Sans KR', url: FONT_FILES.korean },
]

let registered = false

/** Makes the fonts of text boxes known; the browser fetches each file when a text first needs it. */
export function registerTextFonts() {
  if (registered) return
  registered = true
  const faces = TEXT_FONTS.map(
    ({ family, url, unicodeRange }) => new FontFace(family, `url("${url}")`, unicodeRange ? { unicodeRange } : {}),
  )
  for (const face of faces) document.fonts.add(face)
  document.fonts.addEventListener('loadingdone', ({ fontfaces }) => {
    if (fontfaces.some((face) => faces.includes(face))) setTextMeasurement(createCanvasMeasurement())
  })
}

function subscribe(listener: () => void) {
  registerTextFonts()
  return onTextMeasurementChange(listener)
}

/** Draws a component again when a font arrives: its lines may break elsewhere now. */
export const useTextFonts = () => useSyncExternalStore(subscribe, getTextMeasurement)
