import { expect, it, vi } from 'vitest'
import { deserializeError, type SerializedError, serializeError } from '../errors'
import { canvasToBlob, readPixels, unreadableCanvasReason } from './canvas-pixels'

it('refuses to read a canvas where Firefox gives noise, and the user hears why, also from a worker', async () => {
  const canvas = new OffscreenCanvas(4, 4)
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D
  const noise = new ImageData(new Uint8ClampedArray(64).fill(90), 4)
  vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'getImageData').mockReturnValue(noise)

  expect(() => readPixels(context)).toThrow()
  const failure = await canvasToBlob(canvas, 'image/png').catch((error) => serializeError(error))
  expect(unreadableCanvasReason(deserializeError(failure as SerializedError))).toMatch('another browser')
})
