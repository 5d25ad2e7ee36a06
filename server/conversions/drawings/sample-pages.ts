// Sample drawings as pages, for tests that look at them

import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import type { EnginePage } from '@/engine/page'
import { readSettings } from '../../settings'
import { plotDrawing } from './plot'
import { readDrawing } from './reading/reader'
import { type Place, rectangle, type SampleDrawing, text } from './sample-drawing'

export const { drawingFonts } = readSettings({})

export const plot = async (drawing: SampleDrawing): Promise<EngineDocument> =>
  EngineDocument.open(await plotDrawing(readDrawing(drawing.toBytes()), drawingFonts))

/** Of A4 on its side: a model with such a frame is shown as large as it is. */
const [WIDTH, HEIGHT] = [297, 210]
export const frame = () => [rectangle(0, 0, WIDTH, HEIGHT), text('A4', [280, 5], 3)]

export const square = (left: number, bottom: number, size: number) =>
  [
    [left, bottom],
    [left + size, bottom],
    [left + size, bottom + size],
    [left, bottom + size],
  ] as const

/** The colour at so many millimetres from the lower left corner */
export function colorAt(page: EnginePage, [x, y]: Place): string {
  const zoom = 4 / (72 / 25.4)
  const region = { zoom, rotation: 0, left: 0, top: 0, width: WIDTH * 4, height: HEIGHT * 4 } as const
  return drawPageRegion(page, region, {}, (pixels) => {
    const at = (Math.round((HEIGHT - y) * 4) * region.width + Math.round(x * 4)) * 4
    return [0, 1, 2].map((channel) => (pixels[at + channel] ?? 0).toString(16).padStart(2, '0')).join('')
  })
}
