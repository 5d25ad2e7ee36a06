import { multiplyMatrices } from '@/core/geometry/matrices'
import { type EdgeRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { jpegOrientation } from '@/core/images/exif'
import { readContent } from '@/engine/content'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { Copier } from '@/engine/objects/copying'
import { name, nameOf, type PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { isPlainJpeg } from '@/engine/pictures'
import { eachPlacedPicture } from '@/engine/placed-pictures'

type ViewRect = EdgeRect<'view'>

/** From the unit's square onto the page, as it is seen: y runs up */
type Placement = readonly [number, number, number, number, number, number]

interface PlacedPhoto {
  readonly picture: PdfDictionary
  readonly placement: Placement
}

/** The last picture that fills the place, upright and whole */
function findPicture(page: EnginePage, box: ViewRect): PlacedPhoto | undefined {
  const { height, matrix: view } = page.view()
  const place = [rectWidth(box), 0, 0, rectHeight(box), box.left, height - box.bottom]
  let found: PlacedPhoto | undefined
  eachPlacedPicture([page], (picture, matrix) => {
    const [a, b, c, d, e, f] = multiplyMatrices(matrix, view)
    const placement = [a, -b, c, -d, e, height - f] as const
    if (placement.every((value, index) => Math.abs(value - (place[index] ?? 0)) < 1)) found = { picture, placement }
  })
  return found
}

const PLACING = new Set(['q', 'Q', 'cm', 'Do'])

/** Scanners write nothing else on a page: of hundreds, none needs to be drawn. */
function isOnlyThing(page: EnginePage, picture: PdfDictionary): boolean {
  if (page.annotations.length > 0) return false
  const shown: string[] = []
  for (const { operator, operands } of readContent(page.content)) {
    if (!PLACING.has(operator)) return false
    if (operator === 'Do') shown.push(nameOf(operands[0]))
  }
  // A form may hold more than its picture.
  return shown.length === 1 && page.resources?.dictionary('XObject')?.dictionary(shown[0] ?? '') === picture
}

/** Pixels along the longer side of what is compared */
const COMPARED = 1000
/** Of 255: less than anybody sees */
const UNSEEN = 8

const isGrey = (picture: PdfDictionary) =>
  picture.name('ColorSpace') === 'DeviceGray' || picture.dictionaries('ColorSpace')[0]?.number('N') === 1

/** Whether the page shows there what the picture is, and nothing else: no words on it, no frame, no crop. */
async function isAllThatIsSeen(page: EnginePage, box: ViewRect, { picture, placement }: PlacedPhoto): Promise<boolean> {
  const zoom = Math.min(1, COMPARED / Math.max(rectWidth(box), rectHeight(box)))
  const [left, top] = [Math.ceil(box.left * zoom) + 1, Math.ceil(box.top * zoom) + 1]
  const width = Math.max(1, Math.floor(box.right * zoom) - 1 - left)
  const height = Math.max(1, Math.floor(box.bottom * zoom) - 1 - top)
  const region = { zoom, rotation: 0, left, top, width, height } as const
  const sheet = await EngineDocument.create()
  try {
    const bare = sheet.addPage(0, page.view())
    const copy = new Copier(page.document.objects, sheet.objects).copy(picture)
    // The file's profile stays behind: without it, some photos would be pale.
    copy.set('ColorSpace', name(isGrey(picture) ? 'DeviceGray' : 'DeviceRGB'))
    const key = bare.addResource('XObject', copy)
    bare.addContent(`${placement.join(' ')} cm /${key} Do`)
    const alone = drawPageRegion(bare, region, { patience: 30_000 }, (pixels) => pixels.slice())
    return drawPageRegion(page, region, { patience: 30_000 }, (pixels) =>
      pixels.every((value, index) => Math.abs(value - (alone[index] ?? 0)) < UNSEEN),
    )
  } finally {
    sheet.close()
  }
}

/**
 * The very file of a photo that is all of a figure. Drawn anew, it would take many times the room, unless it has far more
 * pixels than are seen: `most` is what that would take.
 */
export async function findPhoto(page: EnginePage, box: ViewRect, most: number): Promise<Uint8Array | undefined> {
  const photo = findPicture(page, box)
  if (!photo || !isPlainJpeg(photo.picture)) return undefined
  const bytes = photo.picture.encodedData()
  // PDF viewers leave a photo as it lies, all others turn it as the camera says.
  const isTurned = ((await jpegOrientation(new Blob([bytes.slice()]))) ?? 1) > 1
  if (isTurned) return undefined
  if (isOnlyThing(page, photo.picture)) return bytes
  return bytes.length < most && (await isAllThatIsSeen(page, box, photo)) ? bytes : undefined
}
