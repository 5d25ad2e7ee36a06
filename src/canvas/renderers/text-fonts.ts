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
  const measureAnew = () => setTextMeasurement(createCanvasMeasurement())
  // Safari has no event for all of them.
  for (const { loaded } of addTextFonts(document.fonts)) loaded.then(measureAnew, () => undefined)
}

function subscribe(listener: () => void) {
  registerTextFonts()
  return onTextMeasurementChange(listener)
}

/** Draws a component again when a font arrives: its lines may break elsewhere now. */
export const useTextFonts = () => useSyncExternalStore(subscribe, getTextMeasurement)

/** A browser asks for a font once it draws a letter that needs it, and then maybe for the next one. */
export async function untilTextFontsAreThere(): Promise<void> {
  const draw = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  for (await draw(); document.fonts.status === 'loading'; await draw()) await document.fonts.ready
}
