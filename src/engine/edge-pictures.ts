import { zlibSync } from 'fflate'
import { matrixScaleX, matrixScaleY } from '@/core/geometry/matrices'
import { type EdgeRect, makeRect, rectsOverlap, transformRect } from '@/core/geometry/rectangles'
import { readJpegSize } from '@/core/images/jpeg-size'
import { name, nameOf, type PdfDictionary } from './objects/values'
import type { EnginePage } from './page'
import { drawPicture, type PixelSize } from './pictures'
import { eachPlacedPicture } from './placed-pictures'

const MAX_SIDE = 2000
const UNIT = makeRect(0, 0, 1, 1)

/** PDFium draws a JPEG of another size than its dictionary says, but can't take anything out of it. */
function settleSize(picture: PdfDictionary): PixelSize {
  const isJpeg = nameOf([picture.get('Filter')].flat().at(-1)) === 'DCTDecode'
  const size = isJpeg ? readJpegSize(picture.data()) : undefined
  if (size) picture.assign({ Width: size.width, Height: size.height })
  return { width: picture.number('Width') ?? 0, height: picture.number('Height') ?? 0 }
}

/** Masks by colour or without one need their own pixels. */
const canRefine = (picture: PdfDictionary) =>
  !picture.has('Mask') && !picture.boolean('ImageMask') && !picture.dictionary('SMask')?.has('Matte')

async function refine({ document }: EnginePage, picture: PdfDictionary, channels: 1 | 3, size: PixelSize) {
  const data = await drawPicture(document, picture, size, {}, (pixels) => {
    const parts = new Uint8Array(size.width * size.height * channels)
    for (let at = 0; at < parts.length; at++) {
      parts[at] = pixels[Math.floor(at / channels) * 4 + (at % channels)] ?? 0
    }
    return parts
  })
  picture.setData(zlibSync(data), 'FlateDecode')
  for (const key of ['DecodeParms', 'Decode']) picture.remove(key)
  const colorSpace = name(channels === 1 ? 'DeviceGray' : 'DeviceRGB')
  picture.assign({ Width: size.width, Height: size.height, ColorSpace: colorSpace, BitsPerComponent: 8 })
}

/**
 * A pixel that lies half in a region is taken out with what lies around it. So pictures on the region's edge get pixels
 * no larger than a point: some are a single one, stretched over the page.
 */
export async function refinePictures(page: EnginePage, region: EdgeRect<'page'>): Promise<void> {
  const wanted = new Map<PdfDictionary, PixelSize>()
  eachPlacedPicture([page], (picture, matrix) => {
    if (!rectsOverlap(transformRect(UNIT, matrix), region)) return
    const known = wanted.get(picture)
    const side = (length: number, before = 0) => Math.max(before, Math.min(MAX_SIDE, Math.ceil(length)))
    const width = side(matrixScaleX(matrix), known?.width)
    wanted.set(picture, { width, height: side(matrixScaleY(matrix), known?.height) })
  })
  for (const [picture, { width, height }] of wanted) {
    const mask = picture.dictionary('SMask')
    for (const part of [picture, ...(mask ? [mask] : [])]) {
      const own = settleSize(part)
      const isCoarse = own.width < width || own.height < height
      const size = { width: Math.max(own.width, width), height: Math.max(own.height, height) }
      if (isCoarse && canRefine(picture)) await refine(page, part, part === mask ? 1 : 3, size)
    }
  }
}
