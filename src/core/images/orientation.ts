import { imageToBlob } from './convert'
import { jpegOrientation } from './exif'

/**
 * PDF files know no orientation tag, so a photo that has one is drawn anew as it is seen. Browsers turn it themselves when
 * they decode it: turning it here as well would turn it twice.
 */
export async function applyExifOrientation(file: Blob): Promise<Blob> {
  const orientation = await jpegOrientation(file)
  if (orientation === undefined || orientation < 2) return file
  return imageToBlob(await createImageBitmap(file, { imageOrientation: 'from-image' }), file.type)
}
