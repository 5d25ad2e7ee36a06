import type { BrushShape } from '@/annotations/geometry/ink-brush'
import type { ToolSettings } from '@/annotations/tool-styles'
import { UnexpectedError } from '@/core/errors'
import type { StrokeRadiusParams } from './ink-stroke'

export type PenLook = Pick<ToolSettings, 'strokeWidth' | 'blendMode' | 'penType'>

/** The brush of a pen, and how its width follows the hand */
export type PenShape = BrushShape & StrokeRadiusParams

/** A wide pen is hardly narrower in a fast stroke: the ends of its strokes would look torn. */
const variableMinRadius = (radius: number) => 0.45 + 0.54 * Math.log(1 + ((radius - 1) / 49) * (Math.E - 1))

/** In pixels, where `scale` pixels are a point of the page */
export function inkStrokeShape(
  { strokeWidth = 0, blendMode, penType }: PenLook,
  scale: number,
  inkType?: 'tape',
): PenShape {
  const radius = (strokeWidth / 2) * scale
  const even = { minRadius: 1, scale }
  if (inkType === 'tape') return { type: 'ellipse', radiusX: radius / 2, radiusY: radius, ...even }
  if (blendMode) {
    // A chisel, twice as high as wide and cut at a slant
    const shape = [
      { x: -radius, y: 2 * radius },
      { x: 2 * radius, y: 2 * radius },
      { x: radius, y: -2 * radius },
      { x: -2 * radius, y: -2 * radius },
    ]
    return { type: 'polyline', shape, ...even }
  }
  const type = penType ?? 'fixed'
  switch (type) {
    case 'calligraphy':
      return { type: 'ellipse', radiusX: radius, radiusY: radius / 2, isCalligraphy: true, ...even }
    case 'fixed':
      return { type: 'ellipse', radiusX: radius, radiusY: radius, ...even }
    case 'variable': {
      const minRadius = variableMinRadius(radius)
      const width = { minRadius, speedAtMinRadius: 1200, maxRadiusChangeRate: 1 / 30 }
      return { type: 'ellipse', radiusX: radius, radiusY: radius, scale, ...width }
    }
    default:
      throw new UnexpectedError('Unreachable').withData({ penType: type satisfies never })
  }
}
