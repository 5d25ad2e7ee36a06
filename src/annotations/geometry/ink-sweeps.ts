import type { Footprint } from './ink-footprints'

const FULL_TURN = 2 * Math.PI

/** How far an ellipse reaches from its centre in a direction. */
const reach = ({ radiusX, radiusY }: Footprint, cos: number, sin: number) =>
  Math.sqrt(radiusX * radiusX * cos * cos + radiusY * radiusY * sin * sin)

/**
 * Gives the corners of the hull of two ellipses, in the order of their angle. Goes round the directions and takes the
 * corner of the ellipse that reaches farther. Where the other one takes over, both touch the same line, whose direction is
 * found by halving. With `onlyTo`, the curve around the first ellipse is left out: for the next sweep along a stroke.
 */
export function createEllipseSweep(corners: number) {
  const cosines = Float64Array.from({ length: corners }, (_, i) => Math.cos((FULL_TURN * i) / corners))
  const sines = Float64Array.from({ length: corners }, (_, i) => Math.sin((FULL_TURN * i) / corners))

  return (from: Footprint, to: Footprint, addCorner: (x: number, y: number) => void, onlyTo = false) => {
    const dx = to.x - from.x
    const dy = to.y - from.y
    const lead = (cos: number, sin: number) => dx * cos + dy * sin + reach(to, cos, sin) - reach(from, cos, sin)
    const touch = (ellipse: Footprint, cos: number, sin: number) => {
      const length = reach(ellipse, cos, sin) || 1
      const { x, y, radiusX, radiusY } = ellipse
      addCorner(x + (radiusX * radiusX * cos) / length, y + (radiusY * radiusY * sin) / length)
    }
    const changeOver = (index: number, isNowTo: boolean) => {
      let [low, high] = [index - 1, index]
      for (let i = 0; i < 8; i++) {
        const middle = (low + high) / 2
        const angle = (FULL_TURN * middle) / corners
        if (lead(Math.cos(angle), Math.sin(angle)) > 0 === isNowTo) high = middle
        else low = middle
      }
      const angle = (FULL_TURN * high) / corners
      touch(isNowTo ? from : to, Math.cos(angle), Math.sin(angle))
      touch(isNowTo ? to : from, Math.cos(angle), Math.sin(angle))
    }

    let wasTo = lead(cosines[corners - 1] ?? 1, sines[corners - 1] ?? 0) > 0
    for (let i = 0; i < corners; i++) {
      const cos = cosines[i] ?? 1
      const sin = sines[i] ?? 0
      const isTo = lead(cos, sin) > 0
      if (isTo !== wasTo) changeOver(i, isTo)
      if (isTo || !onlyTo) touch(isTo ? to : from, cos, sin)
      wasTo = isTo
    }
  }
}
