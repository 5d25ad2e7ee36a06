import { clamp } from '@/core/values/numbers'

export const PICTURE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/bmp', 'image/gif']

/** Side of the square that is cut out, in pixels */
export const CROP_SIZE = 230
export const MAX_ZOOM = 9

interface Size {
  readonly width: number
  readonly height: number
}

/** Which part of a picture is seen: its middle in the picture's own pixels, and steps of a tenth */
export interface Crop {
  readonly x: number
  readonly y: number
  readonly zoom: number
}

export const centredCrop = ({ width, height }: Size): Crop => ({ x: width / 2, y: height / 2, zoom: 0 })

/** Side of the part that is seen, in the picture's pixels */
export const cropSide = ({ width, height }: Size, zoom: number): number => Math.min(width, height) / (1 + zoom / 10)

/** The part never leaves the picture. */
function keepWithin(picture: Size, { x, y, zoom }: Crop): Crop {
  const half = cropSide(picture, zoom) / 2
  return { x: clamp(x, half, picture.width - half), y: clamp(y, half, picture.height - half), zoom }
}

/** Moves the picture under the frame by pixels of the frame. */
export function moveCrop(picture: Size, crop: Crop, moved: { readonly x: number; readonly y: number }): Crop {
  const scale = cropSide(picture, crop.zoom) / CROP_SIZE
  return keepWithin(picture, { ...crop, x: crop.x - moved.x * scale, y: crop.y - moved.y * scale })
}

/** What is in the middle stays there. */
export const zoomCrop = (picture: Size, crop: Crop, zoom: number): Crop =>
  keepWithin(picture, { ...crop, zoom: clamp(zoom, 0, MAX_ZOOM) })
