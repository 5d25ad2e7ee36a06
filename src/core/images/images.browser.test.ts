import { GIFEncoder } from 'gifenc'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { compressImage, searchCompression } from './compress'
import { imageToBlob, normalizeImageFile } from './convert'
import { decodeGifFrames, decodeImageFrames } from './decode'
import { encodeImage } from './encode'
import { drawImageAt, fitCanvas, fitWithin, loadImage } from './load'
import { applyExifOrientation } from './orientation'

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

const RED = [255, 0, 0, 255]
const BLUE = [0, 0, 255, 255]

/** Left half red, right half blue. */
async function picture(width: number, height: number, type = 'image/png') {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No canvas')
  context.fillStyle = 'rgb(255 0 0)'
  context.fillRect(0, 0, width / 2, height)
  context.fillStyle = 'rgb(0 0 255)'
  context.fillRect(width / 2, 0, width / 2, height)
  return canvas.convertToBlob({ type, quality: 1 })
}

function pixel(image: ImageBitmap, x: number, y: number) {
  return [...(drawImageAt(image, image).getContext('2d')?.getImageData(x, y, 1, 1).data ?? [])]
}

describe('image files', () => {
  it.each(['image/tiff', 'image/gif', 'image/bmp', 'image/webp', 'image/png'])('writes and reads %s', async (type) => {
    const file = await encodeImage(await picture(7, 4), type)
    expect(file.type).toBe(type)
    const [image] = await decodeImageFrames(new File([file], 'a', { type: type.toUpperCase() }))
    if (!image) throw new Error('Nothing decoded')
    expect([image.width, image.height]).toEqual([7, 4])
    const [left, right] = [pixel(image, 0, 3), pixel(image, 6, 0)]
    for (let i = 0; i < 4; i++) {
      expect(Math.abs((left[i] ?? 0) - (RED[i] ?? 0))).toBeLessThan(8)
      expect(Math.abs((right[i] ?? 0) - (BLUE[i] ?? 0))).toBeLessThan(8)
    }
  })

  it('turns what a PDF file can not hold into a PNG', async () => {
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="5" height="3"><text>é</text></svg>'
    const tiff = await encodeImage(await picture(4, 4), 'image/TIFF')
    const jpeg = await picture(4, 4, 'image/jpeg')
    expect((await normalizeImageFile(new Blob([svg], { type: 'image/svg+xml' }))).type).toBe('image/png')
    expect((await normalizeImageFile(tiff)).type).toBe('image/png')
    expect(await normalizeImageFile(jpeg)).toBe(jpeg)
  })

  it.each([
    ['left', 1, [RED, BLUE]],
    ['cleared away', 2, [[0, 0, 0, 0], BLUE]],
  ])('draws a frame of a GIF over what the one before it %s', async (_, dispose, seen) => {
    const encoder = GIFEncoder()
    const options = { palette: [[0, 0, 0], RED.slice(0, 3), BLUE.slice(0, 3)], transparent: true, transparentIndex: 0 }
    encoder.writeFrame(new Uint8Array([1, 1]), 2, 1, { ...options, dispose })
    encoder.writeFrame(new Uint8Array([0, 2]), 2, 1, { ...options, dispose })
    encoder.finish()
    const gif = new Blob([encoder.bytes()], { type: 'image/gif' })
    const frames = await decodeGifFrames(gif, { endIndex: 9 })
    expect(frames).toHaveLength(2)
    expect(frames[1] && [pixel(frames[1], 0, 0), pixel(frames[1], 1, 0)]).toEqual(seen)
    await expect(decodeGifFrames(gif, { startIndex: 2, endIndex: 2 })).rejects.toThrow('Start index 2 must be less')
  })

  it('names a damaged file', async () => {
    const damaged = (type: string) => decodeImageFrames(new File(['no image'], 'plan', { type }))
    const failure = { uniqueCode: 'BAD_INPUT_MALFORMED_IMAGE', data: { fileName: 'plan' } }
    await expect(damaged('image/png')).rejects.toMatchObject(failure)
    await expect(damaged('image/gif')).rejects.toMatchObject(failure)
  })

  it('refuses an image without pixels', async () => {
    const image = new Image(0, 0)
    await expect(imageToBlob(image, 'image/png')).rejects.toMatchObject({ uniqueCode: 'BAD_INPUT_CANVAS_DIMENSIONS' })
  })
})

/** As a phone writes it that was held upright: the sensor's picture lies on its side. */
function withOrientation(jpeg: ArrayBuffer, orientation: number) {
  const exif = new Uint8Array(38)
  const view = new DataView(exif.buffer)
  view.setUint16(0, 0xffe1)
  view.setUint16(2, 36)
  view.setUint32(4, 0x45786966)
  view.setUint32(10, 0x4d4d002a)
  view.setUint32(14, 8)
  view.setUint16(18, 1)
  view.setUint16(20, 0x0112)
  view.setUint16(22, 3)
  view.setUint32(24, 1)
  view.setUint16(28, orientation)
  return new Blob([jpeg.slice(0, 2), exif, jpeg.slice(2)], { type: 'image/jpeg' })
}

describe('orientation of photos', () => {
  it('turns a photo upright once', async () => {
    const jpeg = await (await picture(32, 16, 'image/jpeg')).arrayBuffer()
    const photo = withOrientation(jpeg, 6)
    const upright = await createImageBitmap(await applyExifOrientation(photo))
    expect([upright.width, upright.height]).toEqual([16, 32])
    const [red = 0, , blue = 0] = pixel(upright, 8, 2)
    expect(red).toBeGreaterThan(200)
    expect(blue).toBeLessThan(50)
  })

  it('leaves other files alone', async () => {
    const photo = withOrientation(await (await picture(32, 16, 'image/jpeg')).arrayBuffer(), 1)
    const png = await picture(3, 3)
    expect([await applyExifOrientation(photo), await applyExifOrientation(png)]).toEqual([photo, png])
    expect(await applyExifOrientation(png)).toBe(png)
  })
})

describe('sizes', () => {
  it('fits images into whole pixels', () => {
    expect(fitWithin({ width: 5000, height: 3000 }, 4096)).toEqual({ width: 4096, height: 2457 })
    expect(fitWithin({ width: 50, height: 30 }, 4096)).toEqual({ width: 50, height: 30 })
  })

  it('tries out a canvas for large images only, and none larger than they are', () => {
    const made = vi.spyOn(document, 'createElement')
    expect(fitCanvas({ width: 4000, height: 3000 })).toEqual({ width: 4000, height: 3000 })
    expect(made).not.toHaveBeenCalled()
    expect(fitCanvas({ width: 5000, height: 10 })).toEqual({ width: 5000, height: 10 })
    expect(fitCanvas({ width: 32768, height: 20 })).toEqual({ width: 16384, height: 10 })
    expect(made).toHaveBeenCalledTimes(2)
  })

  it('scales down what no canvas could hold', async () => {
    const url = URL.createObjectURL(await picture(60, 30))
    const image = await loadImage(url, { downscaleLargeImages: true, maxDimension: 20 })
    expect([image.width, image.height]).toEqual([20, 10])
  })
})

describe('compression', () => {
  const sized = (bytes: number) => new Blob([new Uint8Array(bytes)])

  it('comes close to the limit without going beyond the full size', async () => {
    const factors: number[] = []
    const search = (fullSize: number) =>
      searchCompression(1000, 7, 12, async (factor) => {
        factors.push(factor)
        return sized(Math.round(fullSize * factor ** 2))
      })
    const result = await search(5000)
    expect(result.size).toBeLessThanOrEqual(1000)
    expect(result.size).toBeGreaterThan(900)
    expect(factors.length).toBeGreaterThanOrEqual(7)
    await search(900)
    expect(Math.max(...factors)).toBe(1)
  })

  it('gives the smallest result where none fits', async () => {
    let tries = 0
    const result = await searchCompression(10, 7, 12, async () => sized(100 - tries++))
    expect([tries, result.size]).toEqual([12, 89])
  })

  it('scales a PNG, but lowers the quality of a JPEG', async () => {
    const noise = new ImageData(
      Uint8ClampedArray.from({ length: 200 * 100 * 4 }, (_, i) => (i % 4 === 3 ? 255 : (i * i) % 251)),
      200,
    )
    const image = await createImageBitmap(noise)
    for (const [type, keepsSize] of [
      ['image/png', false],
      ['image/jpeg', true],
    ] as const) {
      const file = await imageToBlob(image, type)
      expect(await compressImage(file, { maxBytes: file.size + 1 })).toBe(file)
      const compressed = await compressImage(file, { maxBytes: file.size * 0.6 })
      expect(compressed.size).toBeLessThanOrEqual(file.size * 0.6)
      expect((await createImageBitmap(compressed)).width === 200).toBe(keepsSize)
    }
  })
})
