interface JpegSize {
  readonly width: number
  readonly height: number
  readonly components: number
}

/** From the header of its first frame. */
export function readJpegSize(bytes: Uint8Array): JpegSize | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 4 || view.getUint16(0) !== 0xffd8) return undefined
  for (let offset = 2; offset + 10 < bytes.length; ) {
    const marker = view.getUint16(offset)
    if (marker >> 8 !== 0xff) return undefined
    const isFrame = marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker)
    if (isFrame) {
      return {
        height: view.getUint16(offset + 5),
        width: view.getUint16(offset + 7),
        components: bytes[offset + 9] ?? 0,
      }
    }
    offset += marker === 0xffff ? 1 : 2 + view.getUint16(offset + 2)
  }
  return undefined
}
