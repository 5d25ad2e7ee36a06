import type { Point } from '@/core/geometry/points'
import type { ModeledPoint } from './stroke-modeler'

interface PredictorParams {
  readonly minOutputRate: number
  readonly kalmanProcessNoise: number
  readonly kalmanMeasurementNoise: number
  readonly kalmanMinCatchupVelocity: number
  readonly kalmanPredictionInterval: number
}

/** Position, and its first, second and third derivative, with one sample as the unit of time. */
type Motion = [number, number, number, number]

/** Two samples give a speed, three an acceleration; before that every prediction is a guess. */
const SAMPLES_NEEDED = 4
/** What is known of a motion at its start: the place well, the speed hardly. */
const INITIAL_VARIANCE = [0.5, 400, 25, 1]
/** Where a change of jerk by one moves the pen within one sample. */
const NOISE_INFLUENCE = [1 / 6, 1 / 2, 1, 1]

const advance = ([position, speed, acceleration, jerk]: Motion, time: number): Motion => [
  position + time * (speed + time * (acceleration / 2 + (time * jerk) / 6)),
  speed + time * (acceleration + (time * jerk) / 2),
  acceleration + time * jerk,
  jerk,
]

/**
 * A Kalman filter over the samples of the pen. How far it trusts a new sample depends only on how many there were, so both
 * axes share the covariance.
 */
export class PenPredictor {
  private readonly params: PredictorParams
  private x: Motion = [0, 0, 0, 0]
  private y: Motion = [0, 0, 0, 0]
  private covariance = new Float64Array(16)
  private samples = 0
  private interval = 0

  constructor(params: PredictorParams) {
    this.params = params
  }

  reset({ x, y }: Point) {
    this.x = [x, 0, 0, 0]
    this.y = [y, 0, 0, 0]
    this.covariance.fill(0)
    for (const [i, variance] of INITIAL_VARIANCE.entries()) this.covariance[i * 5] = variance
    this.samples = 1
    this.interval = 0
  }

  update({ x, y }: Point, elapsed: number) {
    const gain = this.nextGain()
    this.x = correct(advance(this.x, 1), x, gain)
    this.y = correct(advance(this.y, 1), y, gain)
    this.interval = this.interval === 0 ? elapsed : this.interval + (elapsed - this.interval) * 0.1
    this.samples++
  }

  /** A curve from the tip of the line to where the pen will be, in even steps of time. */
  predict(tip: Point, tipSpeed: Point, pressure: number): ModeledPoint[] {
    const { minOutputRate, kalmanMinCatchupVelocity, kalmanPredictionInterval } = this.params
    if (this.samples < SAMPLES_NEEDED || this.interval === 0) return []
    const ahead = kalmanPredictionInterval / this.interval
    const [targetX, speedX] = advance(this.x, ahead)
    const [targetY, speedY] = advance(this.y, ahead)
    const endSpeedX = speedX / this.interval
    const endSpeedY = speedY / this.interval
    const distance = Math.hypot(targetX - tip.x, targetY - tip.y)
    const time = distance / Math.max(Math.hypot(endSpeedX, endSpeedY), kalmanMinCatchupVelocity)
    const steps = Math.min(Math.ceil(time * minOutputRate), minOutputRate / 4)
    const points: ModeledPoint[] = []
    for (let i = 1; i <= steps; i++) {
      const t = i / steps
      // The cubic curve that leaves the tip and reaches the target with their own speeds.
      const fromTip = (1 + 2 * t) * (1 - t) * (1 - t)
      const leave = t * (1 - t) * (1 - t) * time
      const arrive = t * t * (t - 1) * time
      points.push({
        x: fromTip * tip.x + (1 - fromTip) * targetX + leave * tipSpeed.x + arrive * endSpeedX,
        y: fromTip * tip.y + (1 - fromTip) * targetY + leave * tipSpeed.y + arrive * endSpeedY,
        pressure,
        velocity: Math.hypot(tipSpeed.x + (endSpeedX - tipSpeed.x) * t, tipSpeed.y + (endSpeedY - tipSpeed.y) * t),
      })
    }
    return points
  }

  /** Lets a sample's time pass for what is known, and takes the new sample into account. */
  private nextGain(): Motion {
    const { kalmanProcessNoise, kalmanMeasurementNoise } = this.params
    const p = this.covariance
    // The covariance of an advanced motion: the same step applied to its columns and then to its rows.
    for (const [stride, step] of [
      [4, 1],
      [1, 4],
    ] as const) {
      for (let i = 0; i < 4; i++) {
        const at = i * step
        const moved = advance([p[at] ?? 0, p[at + stride] ?? 0, p[at + 2 * stride] ?? 0, p[at + 3 * stride] ?? 0], 1)
        for (let j = 0; j < 4; j++) p[at + j * stride] = moved[j] ?? 0
      }
    }
    for (let i = 0; i < 16; i++) {
      p[i] = (p[i] ?? 0) + kalmanProcessNoise * (NOISE_INFLUENCE[i >> 2] ?? 0) * (NOISE_INFLUENCE[i & 3] ?? 0)
    }
    const uncertainty = (p[0] ?? 0) + kalmanMeasurementNoise
    const gain = [0, 4, 8, 12].map((row) => (p[row] ?? 0) / uncertainty) as Motion
    const firstRow = p.slice(0, 4)
    for (let i = 0; i < 16; i++) p[i] = (p[i] ?? 0) - (gain[i >> 2] ?? 0) * (firstRow[i & 3] ?? 0)
    return gain
  }
}

function correct(motion: Motion, measured: number, gain: Motion): Motion {
  const surprise = measured - motion[0]
  return motion.map((value, i) => value + (gain[i] ?? 0) * surprise) as Motion
}
