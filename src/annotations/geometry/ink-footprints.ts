/** The brush at one place of a stroke. */
export interface Footprint {
  readonly x: number
  readonly y: number
  readonly radiusX: number
  readonly radiusY: number
}

/** How far the brush leaves its way from a to b at the footprint between them; a unit of radius counts as its size. */
function deviation(a: Footprint, b: Footprint, between: Footprint, size: number) {
  const dx = b.x - a.x
  const dy = b.y - a.y
  const squaredLength = dx * dx + dy * dy
  const along = squaredLength === 0 ? 0 : ((between.x - a.x) * dx + (between.y - a.y) * dy) / squaredLength
  const t = along < 0 ? 0 : Math.min(along, 1)
  const offX = a.x + t * dx - between.x
  const offY = a.y + t * dy - between.y
  const offRadiusX = Math.abs(a.radiusX + t * (b.radiusX - a.radiusX) - between.radiusX)
  const offRadiusY = Math.abs(a.radiusY + t * (b.radiusY - a.radiusY) - between.radiusY)
  return Math.sqrt(offX * offX + offY * offY) + Math.max(offRadiusX, offRadiusY) * size
}

/** Leaves footprints out that the sweep between their neighbours covers but for the tolerance. */
export function thinFootprints(footprints: readonly Footprint[], tolerance: number, size: number): Footprint[] {
  const kept = new Uint8Array(footprints.length)
  kept[0] = 1
  kept[footprints.length - 1] = 1
  const spans = [0, footprints.length - 1]
  while (spans.length > 0) {
    const end = spans.pop() ?? 0
    const start = spans.pop() ?? 0
    const a = footprints[start]
    const b = footprints[end]
    if (!a || !b) continue
    let farthest = 0
    let largest = tolerance
    for (let i = start + 1; i < end; i++) {
      const between = footprints[i]
      const distance = between ? deviation(a, b, between, size) : 0
      if (distance > largest) {
        largest = distance
        farthest = i
      }
    }
    if (farthest === 0) continue
    kept[farthest] = 1
    spans.push(start, farthest, farthest, end)
  }
  return footprints.filter((_, index) => kept[index] === 1)
}
