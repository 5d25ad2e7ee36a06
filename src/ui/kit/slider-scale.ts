import { clamp, lerp } from '@/core/values/numbers'

/** The step near a value, or the same everywhere */
type SliderStep = number | ((value: number) => number)

export interface SliderRange {
  readonly min: number
  readonly max: number
  /** Rising values between both ends, each as far from the next one: small values get more of the track. */
  readonly scale?: readonly number[]
  readonly step?: SliderStep
}

const ends = ({ min, max, scale = [] }: SliderRange): readonly number[] => [min, ...scale, max]

/** Where a value lies on the track, from 0 to 1 */
export function positionOf(value: number, range: SliderRange): number {
  const points = ends(range)
  const within = clamp(value, range.min, range.max)
  const next = points.findIndex((point, index) => index > 0 && point > within)
  const segment = next < 0 ? points.length - 2 : next - 1
  const [from = 0, to = 1] = points.slice(segment)
  return (segment + (within - from) / (to - from)) / (points.length - 1)
}

const stepNear = (value: number, step: SliderStep = 0): number => (typeof step === 'number' ? step : step(value))

/** To the nearest multiple of the step; halves go down. */
function rounded(value: number, { min, max, step }: SliderRange): number {
  const size = stepNear(value, step)
  const whole = size > 0 ? Math.ceil(value / size - 0.5 - 1e-9) * size : value
  return clamp(Number(whole.toFixed(6)), min, max)
}

export function valueAt(position: number, range: SliderRange): number {
  const points = ends(range)
  const place = clamp(position, 0, 1) * (points.length - 1)
  const segment = Math.min(Math.floor(place), points.length - 2)
  const [from = 0, to = 1] = points.slice(segment)
  return rounded(lerp(from, to, place - segment), range)
}

/** What an arrow key does: one step up or down, where steps differ by those that lie ahead. */
export function nextStep(value: number, direction: 1 | -1, range: SliderRange): number {
  const size = stepNear(value + direction * 1e-6, range.step) || (range.max - range.min) / 100
  return rounded(value + direction * size, range)
}
