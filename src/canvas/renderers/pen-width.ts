import type { Path } from '@/core/geometry/path-commands'
import { fromFixedPoint, pathToPolygons, polygonArea } from '@/core/geometry/polygons'
import { polylineLength } from '@/core/geometry/polylines'

const widths = new WeakMap<Path, number>()

/** How wide a pen was on the whole, by the outline of its stroke: that is twice as long, and holds all of its ink. */
export function penWidth(outline: Path): number {
  const known = widths.get(outline)
  if (known !== undefined) return known
  let area = 0
  let length = 0
  for (const ring of pathToPolygons(outline)) {
    // Where the stroke meets itself, what it surrounds is a ring that runs the other way.
    area += polygonArea(ring)
    length += polylineLength(ring, true)
  }
  const width = length && fromFixedPoint((2 * Math.abs(area)) / length)
  widths.set(outline, width)
  return width
}
