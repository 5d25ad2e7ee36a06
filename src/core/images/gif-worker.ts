import { applyPalette, GIFEncoder, quantize } from 'gifenc'

interface Picture {
  data: Uint8ClampedArray
  width: number
  height: number
}

function isTransparent(data: Uint8ClampedArray) {
  for (let i = 3; i < data.length; i += 4) if ((data[i] ?? 0) < 128) return true
  return false
}

addEventListener('message', ({ data: picture }: MessageEvent<Picture>) => {
  const { data, width, height } = picture
  const transparent = isTransparent(data)
  const format = transparent ? 'rgba4444' : 'rgb565'
  const palette = quantize(data, 256, { format, oneBitAlpha: transparent })
  const transparentIndex = transparent ? palette.findIndex((color) => color[3] === 0) : 0
  const encoder = GIFEncoder()
  encoder.writeFrame(applyPalette(data, palette, format), width, height, { palette, transparent, transparentIndex })
  encoder.finish()
  postMessage(encoder.bytes())
})
