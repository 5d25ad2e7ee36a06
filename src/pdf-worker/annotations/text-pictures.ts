import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { canvasFont, textMeasurer } from '@/annotations/text-measurement'
import type { Matrix2D } from '@/core/geometry/matrices'
import { readPixels } from '@/core/images/canvas-pixels'
import { type TextDirection, writtenDirection } from '@/core/text/bidi'
import type { ObjectStore } from '@/engine/objects/object-store'
import type { PdfDictionary } from '@/engine/objects/values'
import { embedPixels } from '../pixel-pictures'

/** More than 400 on an inch: letters stay sharp on paper. */
const PIXELS_PER_POINT = 6
const MAX_PIXELS = 4000

export interface TextPicture {
  readonly picture: PdfDictionary
  /** From the start of the text's baseline; y grows downwards. */
  readonly matrix: Matrix2D
}

/** Hundreds of markups may have the same sign. */
const drawnFor = new WeakMap<ObjectStore, Map<string, TextPicture>>()

/** A line of text as the browser's canvas draws it. */
export function drawTextPicture(
  objects: ObjectStore,
  text: string,
  fontSize: number,
  color: string,
  direction = writtenDirection(text),
): TextPicture {
  const known = drawnFor.get(objects) ?? new Map<string, TextPicture>()
  drawnFor.set(objects, known)
  const key = `${fontSize} ${color} ${direction} ${text}`
  const picture = known.get(key) ?? draw(objects, text, fontSize, color, direction)
  known.set(key, picture)
  return picture
}

function draw(
  objects: ObjectStore,
  text: string,
  fontSize: number,
  color: string,
  direction: TextDirection,
): TextPicture {
  const scale = Math.min(PIXELS_PER_POINT, MAX_PIXELS / textMeasurer(fontSize, DEFAULT_FONT_FAMILY)(text).width)
  const canvas = new OffscreenCanvas(1, 1)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas to draw a text')
  const look = {
    font: canvasFont(fontSize * scale, DEFAULT_FONT_FAMILY),
    fontKerning: 'none',
    fillStyle: color,
    direction,
    textAlign: 'left',
  } as const
  const box = Object.assign(context, look).measureText(text)
  const left = Math.ceil(box.actualBoundingBoxLeft) + 1
  const ascent = Math.ceil(box.actualBoundingBoxAscent) + 1
  // Where Arabic stands beside digits or Latin words, Firefox says how far the longest of these parts reaches.
  canvas.width = left + Math.ceil(Math.max(box.actualBoundingBoxRight, box.width)) + 1
  canvas.height = ascent + Math.ceil(box.actualBoundingBoxDescent) + 1
  // A canvas of another size forgets all settings.
  Object.assign(context, look).fillText(text, left, ascent)
  const image = readPixels(context)
  const colorParts = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
  // Viewers that smooth a picture mix in the colour of what is transparent.
  for (let at = 0; at < image.data.length; at += 4) if (!image.data[at + 3]) image.data.set(colorParts, at)
  const [width, height] = [canvas.width / scale, canvas.height / scale]
  return {
    picture: embedPixels(objects, image),
    matrix: [width, 0, 0, -height, -left / scale, height - ascent / scale],
  }
}
