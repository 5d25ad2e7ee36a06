import { Listeners } from '@/core/messaging/listeners'

/** Widths are asked for in one font at a time. */
export type TextMeasurer = (text: string) => { readonly width: number }

/**
 * The one place where the page and the worker differ: the page measures with its canvas, the worker with the font
 * files. For the same font both must give the same widths, or a text would break its lines differently on screen and in
 * the file. So neither uses kerning, which the font parser can't read from every file, and whoever draws the text sets
 * it without kerning too.
 */
export type TextMeasurement = (fontSize: number, fontFamily: string) => TextMeasurer

export const canvasFont = (size: number, family: string) => `normal 400 ${size}px ${family}`

/** Browsers round small sizes; letters of this size give widths that hold at every zoom. */
const CANVAS_FONT_SIZE = 100

export function createCanvasMeasurement(): TextMeasurement {
  let context: OffscreenCanvasRenderingContext2D | null = null
  let contextFont = ''
  return (size, family) => {
    const font = canvasFont(CANVAS_FONT_SIZE, family)
    return (text) => {
      context ??= new OffscreenCanvas(1, 1).getContext('2d')
      if (!context) return { width: 0 }
      // Another measurer may have been used in between.
      if (contextFont !== font) {
        context.font = contextFont = font
        context.fontKerning = 'none'
      }
      return { width: (context.measureText(text).width / CANVAS_FONT_SIZE) * size }
    }
  }
}

let current = createCanvasMeasurement()
const listeners = new Listeners()

/** Shapes that depend on text are measured again when this changes. */
export const getTextMeasurement = () => current

/** To be called again whenever a font arrives: what was measured without it is wrong. */
export function setTextMeasurement(measurement: TextMeasurement) {
  current = measurement
  listeners.trigger()
}

export const onTextMeasurementChange = listeners.add

export const textMeasurer: TextMeasurement = (fontSize, fontFamily) => current(fontSize, fontFamily)
