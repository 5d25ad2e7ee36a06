import type { MutablePoint, Point } from '@/core/geometry/points'
import { clampedMapRange, lerp } from '@/core/values/numbers'
import { PenPredictor } from './pen-predictor'

/** Times in seconds, lengths in the units of the samples. */
const STROKE_MODELER_PARAMS = {
  /** A resting hand trembles: below the floor of speed, the pen counts as where it was on average for so long. */
  wobbleTimeout: 0.05,
  wobbleSpeedFloor: 1.31,
  wobbleSpeedCeiling: 1.44,
  /** The tip of the stroke hangs on a spring behind the pen and moves through syrup. */
  springMassConstant: 11 / 32400,
  dragConstant: 72,
  minOutputRate: 360,
  endOfStrokeStoppingDistance: 0.001,
  useKalmanPredictor: true,
  kalmanProcessNoise: 2e-4,
  kalmanMeasurementNoise: 0.5,
  kalmanMinCatchupVelocity: 0.5,
  kalmanPredictionInterval: 1 / 60,
} as const

export type StrokeModelerParams = { readonly [Name in keyof typeof STROKE_MODELER_PARAMS]: number | boolean } & {
  readonly [Name in Exclude<keyof typeof STROKE_MODELER_PARAMS, 'useKalmanPredictor'>]: number
}

export interface PenSample extends Point {
  readonly pressure: number
  readonly time: number
}

export interface ModeledPoint extends Point {
  readonly pressure: number
  readonly velocity: number
}

/** After that long the tip has come to rest at the pen. */
const SETTLING_TIME = 0.25
/** Shorter steps are no longer seen; a pen that rests would only pile up points. */
const SMALLEST_STEP = 0.01

interface TimedPosition extends Point {
  /** Seconds and length of the way since the sample before. */
  readonly duration: number
  readonly length: number
}

/**
 * Turns the samples of a pen into a smooth line: takes the tremble out of a slow hand, lets the tip follow on a spring, and
 * fills the gaps between samples with points in even steps of time.
 */
export class StrokeModeler {
  private readonly params: StrokeModelerParams
  private readonly predictor: PenPredictor
  private recent: TimedPosition[] = []
  private lastSample: PenSample | undefined
  /** Where the spring is fastened: the pen without its tremble. */
  private anchor: MutablePoint = { x: 0, y: 0 }
  private tip: MutablePoint = { x: 0, y: 0 }
  private speed: MutablePoint = { x: 0, y: 0 }

  constructor(params: StrokeModelerParams = STROKE_MODELER_PARAMS) {
    this.params = params
    this.predictor = new PenPredictor(params)
  }

  /** Begins a stroke. */
  down(sample: PenSample): ModeledPoint {
    this.recent = []
    this.lastSample = sample
    this.anchor = { x: sample.x, y: sample.y }
    this.tip = { x: sample.x, y: sample.y }
    this.speed = { x: 0, y: 0 }
    this.predictor.reset(sample)
    return { x: sample.x, y: sample.y, pressure: sample.pressure, velocity: 0 }
  }

  move(sample: PenSample): ModeledPoint[] {
    const last = this.lastSample
    if (!last) return []
    const elapsed = sample.time - last.time
    const from = this.anchor
    this.anchor = this.withoutWobble(sample, last, elapsed)
    this.lastSample = sample
    this.predictor.update(sample, elapsed)

    const time = Math.min(elapsed, SETTLING_TIME)
    const steps = Math.max(1, Math.ceil(time * this.params.minOutputRate))
    const points: ModeledPoint[] = []
    let drawn: Point = { x: this.tip.x, y: this.tip.y }
    for (let i = 1; i <= steps; i++) {
      const t = i / steps
      this.pull(lerp(from.x, this.anchor.x, t), lerp(from.y, this.anchor.y, t), time / steps)
      if (Math.abs(this.tip.x - drawn.x) + Math.abs(this.tip.y - drawn.y) < SMALLEST_STEP) continue
      drawn = this.addTip(points, lerp(last.pressure, sample.pressure, t))
    }
    return points
  }

  /** Ends a stroke: the tip runs on until it is nearest to the place where the pen was lifted, and is led there. */
  up(sample: PenSample): ModeledPoint[] {
    const points = this.move(sample)
    const { minOutputRate, endOfStrokeStoppingDistance } = this.params
    for (let i = 0; i < SETTLING_TIME * minOutputRate; i++) {
      const distance = Math.hypot(sample.x - this.tip.x, sample.y - this.tip.y)
      this.pull(sample.x, sample.y, 1 / minOutputRate)
      // The spring would swing back and draw a hook.
      const isNearer = Math.hypot(sample.x - this.tip.x, sample.y - this.tip.y) < distance
      if (distance < endOfStrokeStoppingDistance || !isNearer) break
      this.addTip(points, sample.pressure)
    }
    return endAt(points, sample)
  }

  /** How the line would go on if the pen kept its way: from the tip to the pen, and a moment ahead of it. */
  predict(): ModeledPoint[] {
    if (!this.lastSample || !this.params.useKalmanPredictor) return []
    return this.predictor.predict(this.tip, this.speed, this.lastSample.pressure)
  }

  private addTip(points: ModeledPoint[], pressure: number): ModeledPoint {
    const { x, y } = this.tip
    const point = { x, y, pressure, velocity: Math.hypot(this.speed.x, this.speed.y) }
    points.push(point)
    return point
  }

  private pull(anchorX: number, anchorY: number, time: number) {
    const { springMassConstant, dragConstant } = this.params
    this.speed.x += ((anchorX - this.tip.x) / springMassConstant - dragConstant * this.speed.x) * time
    this.speed.y += ((anchorY - this.tip.y) / springMassConstant - dragConstant * this.speed.y) * time
    this.tip.x += this.speed.x * time
    this.tip.y += this.speed.y * time
  }

  private withoutWobble(sample: PenSample, last: PenSample, duration: number): MutablePoint {
    const { wobbleTimeout, wobbleSpeedFloor, wobbleSpeedCeiling } = this.params
    const length = Math.hypot(sample.x - last.x, sample.y - last.y)
    this.recent.push({ x: sample.x, y: sample.y, duration, length })
    let [x, y, time, way, count] = [0, 0, 0, 0, 0]
    for (let i = this.recent.length - 1; i >= 0 && time < wobbleTimeout; i--, count++) {
      const position = this.recent[i]
      if (!position) break
      x += position.x * position.duration
      y += position.y * position.duration
      time += position.duration
      way += position.length
    }
    this.recent.splice(0, this.recent.length - count)
    if (time === 0) return { x: sample.x, y: sample.y }
    const trust = clampedMapRange(way / time, wobbleSpeedFloor, wobbleSpeedCeiling, 0, 1)
    return { x: lerp(x / time, sample.x, trust), y: lerp(y / time, sample.y, trust) }
  }
}

/** Bends a piece of line, more and more towards its end, so that this lies at the given place. */
function endAt(points: readonly ModeledPoint[], { x, y, pressure }: PenSample): ModeledPoint[] {
  const end = points.at(-1)
  if (!end) return [{ x, y, pressure, velocity: 0 }]
  return points.map((point, index) => {
    const share = ((index + 1) / points.length) ** 2
    return { ...point, x: point.x + share * (x - end.x), y: point.y + share * (y - end.y) }
  })
}
