import { clamp } from '../values/numbers'

/**
 * How far to scroll back in `elapsed` seconds while something is dragged at `position`: nothing away from the edges,
 * and faster the closer it is to one. Subtract it from the scroll offset.
 */
export function autoscrollSpeed(
  position: number,
  lowerBound: number,
  upperBound: number,
  elapsed: number,
  edgeSize: number,
  speed: number,
): number {
  const toLower = position - lowerBound
  const toUpper = upperBound - position
  const nearest = Math.min(toLower, toUpper)
  if (nearest >= edgeSize) return 0
  const distance = speed * clamp(1 - nearest / edgeSize, 0, 1) * elapsed
  return toLower < toUpper ? distance : -distance
}
