import type { ParsedFrame } from 'gifuct-js'
import type { IFD } from 'utif2'
import { BadInputError, MemoryError, UnexpectedError } from '../errors'

// The PDF worker decodes images too: nothing here may need a page.

/** The largest width or height that becomes a page of its own. */
export const MAX_IMAGE_DIMENSION = 16384

const fileNameOf = (file: Blob) => ('name' in file ? String(file.name) : undefined)

const malformed = (file: Blob) =>
  new BadInputError('BAD_INPUT_MALFORMED_IMAGE', 'Malformed image.').withData({ fileName: fileNameOf(file) })

function toImageData(file: Blob, pixels: Uint8Array, width: number, height: number) {
  try {
    return new ImageData(new Uint8ClampedArray(pixels.buffer as ArrayBuffer, pixels.byteOffset, pixels.length), width)
  } catch (cause) {
    if (!(cause instanceof TypeError && cause.message.includes('larger than 2 GB'))) throw cause
    throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'Image is too large to process.')
      .withData({ fileName: fileNameOf(file), width, height })
      .withCause(cause)
  }
}

const PRINTING_COLORS = 5

/** The codec would ask the page's window how they look, and workers have none. */
function toScreenColors(page: IFD) {
  if (first(page.t262) !== PRINTING_COLORS) return
  const count = first(page.t277) ?? 4
  const inks = page.data
  page.data = Uint8Array.from({ length: page.width * page.height * 3 }, (_, index) => {
    const pixel = Math.floor(index / 3) * count
    return ((255 - (inks[pixel + (index % 3)] ?? 0)) * (255 - (inks[pixel + 3] ?? 0))) / 255
  })
  Object.assign(page, { t258: [8, 8, 8], t262: [2], t277: [3] })
}

const first = (tag: IFD[string] | undefined) => (Array.isArray(tag) ? Number(tag[0]) : undefined)

/** One page after the other, for scans may have hundreds. */
export async function* decodeTiffPages(file: Blob): AsyncGenerator<ImageBitmap> {
  const [{ default: codec }, bytes] = await Promise.all([import('utif2'), file.arrayBuffer()])
  const read = <T>(work: () => T): T => {
    try {
      return work()
    } catch (cause) {
      // It throws numbers and letters.
      throw malformed(file).withCause(cause)
    }
  }
  for (const page of read(() => codec.decode(bytes))) {
    const pixels = read(() => {
      codec.decodeImage(bytes, page)
      // Some cameras store previews that hold no pixels.
      if (!page.width) return undefined
      toScreenColors(page)
      return codec.toRGBA8(page)
    })
    if (pixels) yield await createImageBitmap(toImageData(file, pixels, page.width, page.height))
    page.data = new Uint8Array()
  }
}

/** The first image of the file. */
export async function decodeTiff(file: Blob): Promise<ImageBitmap> {
  for await (const page of decodeTiffPages(file)) return page
  throw new Error('Failed to decode TIFF file')
}

/** Draws a frame over what is there; its transparent pixels leave that as it is. */
function blitFrame(pixels: Uint8ClampedArray, width: number, { patch, dims }: ParsedFrame) {
  const source = new Uint32Array(patch.buffer, patch.byteOffset, patch.length / 4)
  const target = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length / 4)
  for (let y = 0; y < dims.height; y++) {
    const row = (dims.top + y) * width + dims.left
    for (let x = 0; x < dims.width; x++) {
      const pixel = source[y * dims.width + x]
      if (pixel) target[row + x] = pixel
    }
  }
}

function clearFrame(pixels: Uint8ClampedArray, width: number, { dims }: ParsedFrame) {
  for (let y = dims.top; y < dims.top + dims.height; y++) {
    pixels.fill(0, (y * width + dims.left) * 4, (y * width + dims.left + dims.width) * 4)
  }
}

const DISPOSE_TO_BACKGROUND = 2
const DISPOSE_TO_PREVIOUS = 3

/** Each frame as it is seen: drawn over what the frame before it left. */
export async function decodeGifFrames(
  file: Blob,
  { startIndex = 0, endIndex }: { startIndex?: number; endIndex?: number } = {},
): Promise<ImageBitmap[]> {
  const [{ parseGIF, decompressFrame }, bytes] = await Promise.all([import('gifuct-js'), file.arrayBuffer()])
  if (!new TextDecoder('latin1').decode(bytes.slice(0, 6)).startsWith('GIF8')) throw malformed(file)
  const gif = parseGIF(bytes)
  const frames = gif.frames.filter((frame) => 'image' in frame)
  const end = endIndex ?? frames.length
  UnexpectedError.assert(startIndex < end, `Start index ${startIndex} must be less than end index ${end}`)

  const { width, height } = gif.lsd
  const bitmaps: ImageBitmap[] = []
  let base = new Uint8ClampedArray(width * height * 4)
  for (const compressed of frames.slice(startIndex, end)) {
    const frame = decompressFrame(compressed, gif.gct, true)
    const pixels = base.slice()
    blitFrame(pixels, width, frame)
    bitmaps.push(await createImageBitmap(new ImageData(pixels, width)))
    if (frame.disposalType === DISPOSE_TO_PREVIOUS) continue
    base = pixels
    if (frame.disposalType === DISPOSE_TO_BACKGROUND) clearFrame(base, width, frame)
  }
  return bitmaps
}

async function decodeByPlatform(file: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file)
  } catch (cause) {
    if (!(cause instanceof Error && cause.name === 'InvalidStateError')) throw cause
    // Each browser has its own words for it.
    if (/decode/.test(cause.message)) throw malformed(file).withCause(cause)
    if (!cause.message.includes('The object is in an invalid state.')) throw cause
    throw new BadInputError('BAD_INPUT_IMAGE_RESOLUTION', 'Image dimensions are too large to process.')
      .withData({ fileName: fileNameOf(file), maxDimension: MAX_IMAGE_DIMENSION })
      .withCause(cause)
  }
}

/** One bitmap for most files, one for each frame of a GIF. */
export async function decodeImageFrames(file: Blob): Promise<ImageBitmap[]> {
  switch (file.type.toLowerCase()) {
    case 'image/tiff':
    case 'image/tif':
      return [await decodeTiff(file)]
    case 'image/gif':
      return decodeGifFrames(file)
    default:
      return [await decodeByPlatform(file)]
  }
}
