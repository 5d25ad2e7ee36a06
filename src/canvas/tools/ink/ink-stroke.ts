import { cross, dot, type Point, pointDistance, subtractPoints, vectorLength } from '@/core/geometry/points'
import { clamp } from '@/core/values/numbers'
import { type ModeledPoint, type PenSample, StrokeModeler } from './stroke-modeler'

export interface StrokePoint extends Point {
  /** Multiplies the brush: pressure of a pen, slowness of everything else. */
  readonly radius: number
  readonly velocity: number
}

export interface StrokeRadiusParams {
  minRadius?: number
  speedAtMinRadius?: number
  /** By how much the radius may change for each unit of way. */
  maxRadiusChangeRate?: number
}

/** What is read of a pointer event. */
export interface InkEvent {
  readonly pressure?: number
  readonly pointerType?: string
  /** Milliseconds. */
  readonly timeStamp?: number
}

/** One stroke from the touch of the pen until it is lifted. */
export interface InkStrokeState extends Required<StrokeRadiusParams> {
  readonly modeler: StrokeModeler
  pointerType: string
  lastPoint: StrokePoint | null
  lastDataPoint: PenSample | null
  hasMoved: boolean
  /** The speed of the pointer over the last sixth of a second. */
  smoothVelocity: number
  lastPredictedFrom: Point | null
  lastPredictedEnd: Point | null
  predictionPerpendicularError: number
  predictionOvershootError: number
  predictionAngleError: number
}

const VELOCITY_SMOOTHING = 10 / 60
const SMALLEST_TIME_STEP = 0.002
const DEFAULT_PRESSURE = 0.5

export function createInkStrokeState({
  minRadius = 0.4,
  speedAtMinRadius = 800,
  maxRadiusChangeRate = 0.02,
}: StrokeRadiusParams = {}): InkStrokeState {
  return {
    minRadius,
    speedAtMinRadius,
    maxRadiusChangeRate,
    modeler: new StrokeModeler(),
    pointerType: 'mouse',
    lastPoint: null,
    lastDataPoint: null,
    hasMoved: false,
    smoothVelocity: 0,
    lastPredictedFrom: null,
    lastPredictedEnd: null,
    predictionPerpendicularError: 0,
    predictionOvershootError: 0,
    predictionAngleError: 0,
  }
}

/** In seconds. Events may share their time or come out of order; within a stroke, time always moves on. */
function strokeTimestamp(state: InkStrokeState, milliseconds = performance.now()) {
  const time = milliseconds / 1000
  const last = state.lastDataPoint?.time
  return last === undefined || time > last ? time : last + SMALLEST_TIME_STEP
}

const toSample = (state: InkStrokeState, { x, y }: Point, event: InkEvent): PenSample => ({
  x,
  y,
  pressure: event.pressure ?? DEFAULT_PRESSURE,
  time: strokeTimestamp(state, event.timeStamp),
})

export function strokeRadius(state: InkStrokeState, point: Point, pressure: number, velocity: number): number {
  const { minRadius, lastPoint } = state
  if (state.pointerType === 'pen') return clamp(1 / 3 + 2 * pressure, minRadius, 1)
  const slowness = lastPoint && Number.isFinite(velocity) ? 1 - clamp(velocity / state.speedAtMinRadius, 0, 1) : 1
  const target = minRadius + (1 - minRadius) * slowness
  if (!lastPoint || !state.hasMoved) return target
  const change = (1 - minRadius) * state.maxRadiusChangeRate * pointDistance(lastPoint, point)
  return clamp(clamp(target, lastPoint.radius - change, lastPoint.radius + change), minRadius, 1)
}

function toStrokePoint(state: InkStrokeState, { x, y, pressure, velocity }: ModeledPoint): StrokePoint {
  return { x, y, radius: strokeRadius(state, { x, y }, pressure, velocity), velocity }
}

export function startInkStroke(state: InkStrokeState, point: Point, event: InkEvent): StrokePoint {
  state.pointerType = event.pointerType ?? state.pointerType
  const sample = toSample(state, point, event)
  state.lastDataPoint = sample
  state.lastPoint = toStrokePoint(state, state.modeler.down(sample))
  return state.lastPoint
}

function addSample(state: InkStrokeState, sample: PenSample, modeled: readonly ModeledPoint[]): StrokePoint[] {
  const last = state.lastDataPoint
  if (last) {
    const elapsed = sample.time - last.time
    const velocity = pointDistance(last, sample) / elapsed
    state.smoothVelocity += (velocity - state.smoothVelocity) * (1 - Math.exp(-elapsed / VELOCITY_SMOOTHING))
  }
  state.lastDataPoint = sample
  return modeled.map((point) => {
    state.lastPoint = toStrokePoint(state, point)
    state.hasMoved = true
    return state.lastPoint
  })
}

/** The new points of the line; none while the pen rests. */
export function moveInkStroke(state: InkStrokeState, point: Point, event: InkEvent): StrokePoint[] {
  const sample = toSample(state, point, event)
  return addSample(state, sample, state.modeler.move(sample))
}

export function endInkStroke(state: InkStrokeState, point: Point, event: InkEvent): StrokePoint[] {
  const sample = toSample(state, point, event)
  return addSample(state, sample, state.modeler.up(sample))
}

/** Predictions cover that much of the way ahead. */
const HORIZON = 1.5 / 60
const MAX_SPEED = 1500
const MAX_PERPENDICULAR_ERROR = 8
const MAX_OVERSHOOT = 2
const MAX_ANGLE_ERROR = Math.PI / 12
/** Fingers turn more suddenly than pens: their predictions are shorter and distrusted sooner. */
const TOUCH_FACTOR = 0.666
const SHORTEST_VECTOR = 0.5

/** Errors count at once and are forgotten slowly. */
const follow = (error: number, sample: number) => error + (sample - error) * (sample > error ? 0.9 : 0.333)

/** Compares the last prediction with the way that the stroke has really taken. */
function updatePredictionErrors(state: InkStrokeState) {
  const { lastPredictedFrom: from, lastPredictedEnd: end, lastPoint } = state
  if (!from || !end || !lastPoint) return
  const predicted = subtractPoints(end, from)
  const actual = subtractPoints(lastPoint, from)
  const predictedLength = vectorLength(predicted)
  const actualLength = vectorLength(actual)
  if (predictedLength < SHORTEST_VECTOR) return
  state.predictionPerpendicularError = follow(
    state.predictionPerpendicularError,
    Math.abs(cross(predicted, actual)) / predictedLength,
  )
  state.predictionOvershootError = follow(state.predictionOvershootError, Math.max(0, predictedLength - actualLength))
  if (actualLength <= SHORTEST_VECTOR) return
  const cosine = clamp(dot(predicted, actual) / (predictedLength * actualLength), -1, 1)
  state.predictionAngleError = follow(state.predictionAngleError, Math.acos(cosine))
}

/** Cuts the line after the point at which it has the given length. */
function cutToLength(points: readonly StrokePoint[], length: number): StrokePoint[] {
  let way = 0
  const end = points.findIndex((point, i) => {
    const previous = points[i - 1]
    if (previous) way += pointDistance(previous, point)
    return previous !== undefined && way >= length
  })
  return end < 0 ? [...points] : points.slice(0, end + 1)
}

/**
 * How the line will probably go on, to be drawn until the next event comes. Nothing where the last predictions went wrong:
 * a tail that jumps back is worse than a line that lags.
 */
export function predictStroke(state: InkStrokeState, pointerType: string): StrokePoint[] | null {
  const trust = pointerType === 'touch' ? TOUCH_FACTOR : 1
  updatePredictionErrors(state)
  const maxLength = state.smoothVelocity * HORIZON * trust
  const points = cutToLength(
    state.modeler.predict().map((point) => toStrokePoint(state, point)),
    maxLength,
  )
  const end = points.at(-1) ?? null
  state.lastPredictedFrom = end && state.lastPoint
  state.lastPredictedEnd = state.lastPredictedFrom && end
  const isTrusted =
    state.smoothVelocity < MAX_SPEED * trust &&
    state.predictionPerpendicularError < MAX_PERPENDICULAR_ERROR * trust &&
    state.predictionOvershootError < maxLength * MAX_OVERSHOOT * trust &&
    state.predictionAngleError < MAX_ANGLE_ERROR * trust
  return end && isTrusted ? points : null
}

/**
 * What is drawn from the line's end on, until the next event comes. The line itself lags behind the pen, and where nobody
 * can say how it goes on, or only for a short way, the tail follows the pen's own samples: ink reaches it at every event.
 */
export function strokeTail(state: InkStrokeState, recentSamples: readonly Point[]): readonly StrokePoint[] {
  const predicted = predictStroke(state, state.pointerType)
  const { lastPoint } = state
  const pen = recentSamples.at(-1)
  if (!lastPoint || !pen) return predicted ?? []
  const end = predicted?.at(-1)
  const ahead = end
    ? recentSamples.filter((sample) => dot(subtractPoints(sample, end), subtractPoints(pen, lastPoint)) > 0)
    : recentSamples
  return [...(predicted ?? []), ...ahead.map(({ x, y }) => ({ ...(end ?? lastPoint), x, y }))]
}
