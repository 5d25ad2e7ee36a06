// Colours, widths and patterns, as things and layers have them

import type * as acad from '@node-projects/acad-ts'
import { colorOf } from '../colours'
import type { Color, Dashes, Layer, Look } from '../records'

/** In millimetres, where a drawing leaves it open */
const USUAL_WIDTH = 0.25
export const INCH = 25.4

export const toColor = (color: acad.Color): Color =>
  color.isTrueColor ? colorOf(color.r, color.g, color.b) : color.index

const toDashes = (type: acad.LineType | null): Dashes => type?.segments.map(({ length }) => length) ?? []

export function readLayer(layer: acad.Layer, isOld: boolean, keepsAll: boolean): Layer {
  return {
    name: layer.name,
    color: toColor(layer.color),
    width: !isOld && layer.lineWeight >= 0 ? layer.lineWeight / 100 : USUAL_WIDTH,
    dashes: toDashes(layer.lineType),
    isFrozen: (layer.layerFlags & 1) !== 0,
    isPlotted: layer.isOn && (layer.plotFlag || keepsAll) && !isHelping(layer),
  }
}

/** The points that dimensions hold on to are on it, and never on paper. */
export const isHelping = ({ name }: acad.Layer) => /^defpoints$/i.test(name)

export function readColor({ bookColor, color: own }: acad.Entity): Look['color'] {
  const color = bookColor?.color ?? own
  if (color.isTrueColor) return toColor(color)
  return color.index === 256 ? 'layer' : color.index === 0 ? 'block' : toColor(color)
}

export function readWidth(weight: number): Look['width'] {
  if (weight >= 0) return weight / 100
  return weight === -1 ? 'layer' : weight === -2 ? 'block' : USUAL_WIDTH
}

export function readDashes(type: acad.LineType | null): Look['dashes'] {
  if (!type || /^bylayer$/i.test(type.name)) return 'layer'
  return /^byblock$/i.test(type.name) ? 'block' : toDashes(type)
}

/** Numbers above 90 stand for that of the layer or the insert, which nearly always have none. */
export const readOpacity = ({ value }: acad.Transparency) => (value > 0 && value <= 90 ? 1 - value / 100 : 1)
