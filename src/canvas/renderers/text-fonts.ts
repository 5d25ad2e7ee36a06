import { useSyncExternalStore } from 'react'
import {
  createCanvasMeasurement,
  getTextMeasurement,
  onTextMeasurementChange,
  setTextMeasurement,
} from '@/annotations/text-measurement'
import { addTextFonts } from '@/core/text/font-files'

let registered = false

export function registerTextFonts() {
  if (registered) return
  registered = true
  const faces = addTextFonts(document.fonts)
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
