const JPEG_START = 0xffd8
const APP1 = 0xffe1
const EXIF = 0x45786966
const ORIENTATION_TAG = 0x0112
/** Cameras write the tag near the beginning. */
const SEARCHED_BYTES = 64 * 1024

function orientationInExif(view: DataView, tiffStart: number): number | undefined {
  const isLittleEndian = view.getUint16(tiffStart) === 0x4949
  const directory = tiffStart + view.getUint32(tiffStart + 4, isLittleEndian)
  const count = view.getUint16(directory, isLittleEndian)
  for (let entry = directory + 2; entry < directory + 2 + count * 12; entry += 12) {
    if (view.getUint16(entry, isLittleEndian) === ORIENTATION_TAG) return view.getUint16(entry + 8, isLittleEndian)
  }
  return undefined
}

function findOrientation(view: DataView): number | undefined {
  if (view.getUint16(0) !== JPEG_START) return undefined
  for (let offset = 2; offset + 4 <= view.byteLength; ) {
    const marker = view.getUint16(offset)
    if (marker === APP1 && view.getUint32(offset + 4) === EXIF) return orientationInExif(view, offset + 10)
    if (marker >> 8 !== 0xff) return undefined
    offset += 2 + view.getUint16(offset + 2)
  }
  return undefined
}

/** 1 to 8 as cameras write it; nothing for other files and damaged tags. */
export async function jpegOrientation(file: Blob): Promise<number | undefined> {
  const view = new DataView(await file.slice(0, SEARCHED_BYTES).arrayBuffer())
  try {
    return findOrientation(view)
  } catch (error) {
    if (error instanceof RangeError) return undefined
    throw error
  }
}
