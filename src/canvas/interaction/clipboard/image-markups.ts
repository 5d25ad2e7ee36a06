import type { PageDimensions } from '@/annotations/page-dimensions'
import {
  type AnnotationDraft,
  type AnnotationRecord,
  normalizeAnnotation,
  type ResourceReference,
} from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import type { PagePoint } from '@/core/geometry/points'
import { compressImage, recompressPhoto } from '@/core/images/compress'
import { normalizeImageFile } from '@/core/images/convert'
import { loadImageFromBlob } from '@/core/images/load'
import { applyExifOrientation } from '@/core/images/orientation'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { insertAnnotationImage, saveAnnotationResource } from '@/documents/annotations/resources'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { withComputedBounds } from '../../renderers/annotation-bounds'
import { placeImage } from './image-placement'

/** Larger ones are made smaller: everybody who opens the page loads them. */
const MAX_IMAGE_FILE_BYTES = 1_000_000
const PHOTO_QUALITY = 0.8

interface ProcessedImage {
  readonly file: Blob
  readonly width: number
  readonly height: number
}

async function prepareImage(file: Blob): Promise<ProcessedImage> {
  // PDF files know neither all kinds of pictures nor that a photo lies on its side.
  const upright = await applyExifOrientation(await normalizeImageFile(file))
  let image = await recompressPhoto(upright, PHOTO_QUALITY)
  if (image.size > MAX_IMAGE_FILE_BYTES) image = await compressImage(image, { maxBytes: MAX_IMAGE_FILE_BYTES })
  const { naturalWidth: width, naturalHeight: height } = await loadImageFromBlob(image)
  return { file: image, width, height }
}

/** Makes a picture ready for a markup. The user hears when it can't be used. */
async function processImageFile(file: Blob, { documentId }: PageKey): Promise<ProcessedImage> {
  try {
    return await prepareImage(file)
  } catch (cause) {
    const data = { documentId, fileSizeBytes: file.size, fileType: file.type }
    const failure = new UnexpectedError('Failed to process image file').withCause(cause).withData(data)
    messageCritical('processing image', failure)
    throw failure
  }
}

/** Keeps a picture on this device, ready to be drawn. */
async function storeImageResource(file: Blob, { documentId }: PageKey): Promise<ResourceReference> {
  const key = newId()
  await saveAnnotationResource(key, { file }, { documentId })
  insertAnnotationImage(key, file)
  return { key }
}

interface NewImage extends Partial<AnnotationRecord> {
  readonly file: Blob
  /** The middle of the picture; by default that of the page. */
  readonly point?: PagePoint | null | undefined
  readonly pageKey: PageKey
  readonly dimensions: PageDimensions
}

/** A markup that shows the picture, still to be added to the page. */
export async function createImageAnnotation(image: NewImage): Promise<AnnotationRecord> {
  const { file: original, point, pageKey, dimensions, ...fields } = image
  const { file, ...size } = await processImageFile(original, pageKey)
  const reference = await storeImageResource(file, pageKey)
  const placement = placeImage(dimensions, size, point ?? undefined)
  const draft: AnnotationDraft = { ...fields, type: 'image', ...placement, resourceReferences: [reference] }
  return withComputedBounds(normalizeAnnotation(draft))
}
