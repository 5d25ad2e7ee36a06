// Remarks and symbols that lie far beside the sheets: nobody plots them, but they are part of the drawing. They share a page.

import { composeMatrices, translationMatrix } from '@/core/geometry/matrices'
import { offsetRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { POINTS_PER_MM } from '../painting/pen'
import type { Sheet, SheetPart } from './sheet-records'

const GAP = 10 * POINTS_PER_MM
/** A4, unless one of them is larger */
const LEAST_WIDTH = 210 * POINTS_PER_MM
const LEAST_HEIGHT = 297 * POINTS_PER_MM

const moved = (part: SheetPart, dx: number, dy: number): SheetPart => ({
  ...part,
  toPage: composeMatrices(part.toPage, translationMatrix(dx, dy)),
  region: offsetRect(part.region, dx, dy),
  areas: part.areas.map((area) => ({ ...area, box: offsetRect(area.box, dx, dy) })),
})

/** Row by row from the top, the highest first */
export function packScraps(scraps: readonly SheetPart[]): Sheet[] {
  const sorted = scraps.toSorted((a, b) => rectHeight(b.region) - rectHeight(a.region))
  const width = Math.max(LEAST_WIDTH, ...sorted.map(({ region }) => rectWidth(region) + 2 * GAP))
  const height = Math.max(LEAST_HEIGHT, ...sorted.map(({ region }) => rectHeight(region) + 2 * GAP))
  const pages: SheetPart[][] = []
  let [x, y, next] = [0, 0, 0]
  for (const scrap of sorted) {
    const size = { x: rectWidth(scrap.region), y: rectHeight(scrap.region) }
    if (pages.length > 0 && x + size.x + GAP > width) [x, y] = [GAP, next]
    if (pages.length === 0 || y - size.y < GAP) {
      pages.push([])
      ;[x, y] = [GAP, height - GAP]
    }
    if (x === GAP) next = y - size.y - GAP
    pages.at(-1)?.push(moved(scrap, x - scrap.region.left, y - size.y - scrap.region.top))
    x += size.x + GAP
  }
  return pages.map((parts) => ({ width, height, parts }))
}
