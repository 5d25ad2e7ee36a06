/*
 * Tests the stroke functions without a canvas or real pointer events. A stroke is given as a
 * function from time to place, so that the drawn line can be compared with where the pen truly was
 * at any moment. The functions change the state they are given: each stroke needs a fresh one, and
 * a test that goes on after draw() must use later time stamps. The tests cover the line itself,
 * then its width, then the tail that is drawn ahead of it.
 */
import { describe, expect, it } from 'vitest'
import { polylineLength } from '@/core/geometry/polylines'
import {
  createInkStrokeState,
  endInkStroke,
  type InkStrokeState,
  moveInkStroke,
  predictStroke,
  type StrokePoint,
  startInkStroke,
  strokeRadius,
  strokeTail,
} from './ink-stroke'

type Way = (seconds: number) => { x: number; y: number }

/** Draws along a way with 120 samples a second. */
function draw(state: InkStrokeState, way: Way, seconds: number, pointerType = 'mouse') {
  // The kind of pointer is passed only here; the state keeps it for the rest of the stroke.
  const points: StrokePoint[] = [startInkStroke(state, way(0), { timeStamp: 0, pressure: 0.5, pointerType })]
  const tails: (StrokePoint[] | null)[] = []
  for (let i = 1; i <= seconds * 120; i++) {
    points.push(...moveInkStroke(state, way(i / 120), { timeStamp: (i * 1000) / 120, pressure: 0.5 }))
    // Asked after every sample, since each prediction is also judged against the next piece of the
    // line. The tail at index 0 belongs to sample 1.
    tails.push(predictStroke(state, pointerType))
  }
  return { points, tails }
}

const straight =
  (speed: number): Way =>
  (t) => ({ x: speed * t, y: 0 })
/**
 * Radius 60 at 6 radians a second: a speed of 360, or 3 units between samples.
 */
const circle: Way = (t) => ({ x: 60 * Math.cos(6 * t), y: 60 * Math.sin(6 * t) })

/** When the way comes nearest to a point, around a moment */
function nearestTime(way: Way, { x, y }: { x: number; y: number }, moment: number) {
  // 161 moments, half a millisecond apart, from 40 ms before to 40 ms after.
  const times = Array.from({ length: 161 }, (_, i) => moment - 0.04 + i / 2000)
  const distance = (time: number) => Math.hypot(way(time).x - x, way(time).y - y)
  return times.reduce((best, time) => (distance(time) < distance(best) ? time : best))
}

/** How much the line turns in all. */
function totalTurn(points: readonly { x: number; y: number }[]) {
  let turn = 0
  for (let i = 2; i < points.length; i++) {
    const [a, b, c] = [points[i - 2], points[i - 1], points[i]]
    if (!a || !b || !c) continue
    const angle = Math.atan2(c.y - b.y, c.x - b.x) - Math.atan2(b.y - a.y, b.x - a.x)
    // Folds the difference into half a turn either way: from 3.1 to -3.1 radians is a turn of
    // about 0.08, not 6.2.
    turn += Math.abs(Math.atan2(Math.sin(angle), Math.cos(angle)))
  }
  return turn
}

describe('the line of a stroke', () => {
  it('smooths a shaky hand without leaving its way', () => {
    // The circle with a fast tremor of 0.8 units on it.
    const shaky: Way = (t) => {
      const { x, y } = circle(t)
      return { x: x + 0.8 * Math.sin(t * 400), y: y + 0.8 * Math.cos(t * 700) }
    }
    const samples = Array.from({ length: 120 }, (_, i) => shaky(i / 120))
    const { points } = draw(createInkStrokeState(), shaky, 1)
    expect(totalTurn(points)).toBeLessThan(totalTurn(samples) / 3)
    for (const { x, y } of points) expect(Math.abs(Math.hypot(x, y) - 60)).toBeLessThan(3)
  })

  it('has no gaps, ends exactly where the pen was lifted and draws no hook there', () => {
    const state = createInkStrokeState()
    const { points } = draw(state, straight(900), 0.5)
    const end = { x: 450, y: 0 }
    // The last sample was at 500 ms, so the pen is lifted one millisecond later.
    points.push(...endInkStroke(state, end, { timeStamp: 501, pressure: 0.5 }))
    expect(points.at(-1)).toMatchObject(end)
    // Running past the end and back would make the line longer than 450.
    expect(polylineLength(points)).toBeCloseTo(450, 1)
    // The samples lie 900 / 120 = 7.5 units apart, so steps below 5 show that points are filled in
    // between them.
    for (const [i, point] of points.entries()) expect(point.x - (points[i - 1]?.x ?? 0)).toBeLessThan(5)
  })

  it('runs out smoothly where the pen was lifted in the middle of a bend', () => {
    const state = createInkStrokeState()
    draw(state, circle, 0.5)
    const points = endInkStroke(state, circle(0.5), { timeStamp: 501, pressure: 0.5 })
    expect(points.at(-1)?.x).toBeCloseTo(circle(0.5).x, 3)
    expect(totalTurn(points)).toBeLessThan(Math.PI / 4)
  })

  it('catches up with a resting pen and then adds nothing', () => {
    const state = createInkStrokeState()
    draw(state, straight(600), 0.5)
    const rest = (timeStamp: number) => moveInkStroke(state, { x: 300, y: 0 }, { timeStamp, pressure: 0.5 })
    rest(550)
    // Zero digits allow a difference of less than 0.5.
    expect(rest(750).at(-1)?.x).toBeCloseTo(300, 0)
    rest(1000)
    expect(rest(1250)).toEqual([])
  })

  it('stays finite when events share their time or come out of order', () => {
    const state = createInkStrokeState()
    startInkStroke(state, { x: 0, y: 0 }, { timeStamp: 1000 })
    // With the start at 1000 ms, these become 1002, 1004, 1006 and 1010: a time that does not move
    // on is replaced by the last one plus 2 ms. Speeds are thus never divided by zero.
    const points = [1000, 1000, 900, 1010].flatMap((timeStamp, i) =>
      moveInkStroke(state, { x: 5 * (i + 1), y: 0 }, { timeStamp }),
    )
    expect(points.length).toBeGreaterThan(0)
    // One sum is enough: it is not finite if any of its parts is not.
    expect(points.every(({ x, radius, velocity }) => Number.isFinite(x + radius + velocity))).toBe(true)
  })
})

describe('the width of a stroke', () => {
  it('follows the pressure of a pen', () => {
    const state = { ...createInkStrokeState({ minRadius: 0.4 }), pointerType: 'pen' }
    const radii = [0, 0.1, 0.5, 1].map((pressure) => strokeRadius(state, { x: 0, y: 0 }, pressure, 0))
    // The radius is 1/3 + 2 * pressure, held between 0.4 and 1: no pressure gives 0.333 and is
    // raised to 0.4, 0.1 gives 0.533, and 0.5 already exceeds 1.
    for (const [i, radius] of [0.4, 0.533, 1, 1].entries()) expect(radii[i]).toBeCloseTo(radius, 3)
  })

  it('narrows gradually when a mouse runs fast', () => {
    const state = createInkStrokeState()
    const { points } = draw(state, straight(1000), 0.5)
    // 1000 is above the 800 at which the radius is least.
    expect(points.at(-1)?.radius).toBe(0.4)
    for (const [i, { x, radius }] of points.entries()) {
      const previous = points[i - 1]
      // The radius may change by (1 - 0.4) * 0.02 = 0.012 for each unit of way, so going from 1 to
      // 0.4 takes at least 50 units. The first point after the start is exempt, as the limit holds
      // only once the stroke has moved.
      if (i > 1 && previous) expect(previous.radius - radius).toBeLessThanOrEqual(0.6 * 0.02 * (x - previous.x) + 1e-9)
    }
  })
})

describe('the predicted tail', () => {
  const lengthOf = (tail: readonly StrokePoint[] | null | undefined) => (tail ? polylineLength(tail) : 0)

  it('reaches from the line almost to the pen, less far for a finger', () => {
    const { tails } = draw(createInkStrokeState(), circle, 1)
    // The smoothed speed starts at zero and limits the tail's length, so the first 20 tails are
    // left out.
    const shown = tails.slice(20)
    expect(shown.filter(Boolean).length / shown.length).toBeGreaterThan(0.95)
    const pen = circle(1)
    const end = tails.at(-1)?.at(-1)
    expect(end && Math.hypot(end.x - pen.x, end.y - pen.y)).toBeLessThan(6)
    const finger = draw(createInkStrokeState(), straight(400), 1, 'touch').tails.at(-1)
    const mouse = draw(createInkStrokeState(), straight(400), 1, 'mouse').tails.at(-1)
    // With zero digits, this allows anything within 0.5 of the factor; the next line makes sure
    // that the finger's tail is really the shorter one.
    expect(lengthOf(finger) / lengthOf(mouse)).toBeCloseTo(0.666, 0)
    expect(lengthOf(finger)).toBeLessThan(lengthOf(mouse))
  })

  it('is left out while the pen is too fast, and after a sudden turn', () => {
    expect(draw(createInkStrokeState(), straight(1700), 1).tails.at(-1)).toBeNull()
    expect(draw(createInkStrokeState(), straight(1100), 1).tails.at(-1)).not.toBeNull()
    // The speed limit of 1500 shrinks to 999 for a finger, so 1100 is too fast for it but not for
    // a mouse.
    expect(draw(createInkStrokeState(), straight(1100), 1, 'touch').tails.at(-1)).toBeNull()
    const corner: Way = (t) => (t < 0.5 ? { x: 800 * t, y: 0 } : { x: 400, y: 800 * (t - 0.5) })
    // The corner is at sample 60, and these are the tails of samples 63 to 67, when the wrong
    // predictions still count.
    const afterCorner = draw(createInkStrokeState(), corner, 1).tails.slice(62, 67)
    expect(afterCorner.filter(Boolean)).toEqual([])
  })

  // Its speed along x swings between 650 and 2150, on both sides of the limit for predictions.
  const turning: Way = (t) => ({ x: 1400 * t + 150 * Math.sin(5 * t), y: 40 * Math.sin(12 * t) })
  it.each([straight(300), straight(3000), circle, turning])(
    'shows ink up to the pen, and never takes it back',
    (way) => {
      const state = createInkStrokeState()
      startInkStroke(state, way(0), { timeStamp: 0 })
      let furthest = 0
      for (let i = 1; i <= 120; i++) {
        // The current sample and the two before it; at the start, times before zero are held at
        // zero.
        const samples = [i - 2, i - 1, i].map((sample) => way(Math.max(0, sample) / 120))
        moveInkStroke(state, way(i / 120), { timeStamp: (i * 1000) / 120 })
        const end = strokeTail(state, samples).at(-1) ?? way(0)
        // Where on its way the pen is, or will be soon, when it passes the end of the ink
        const reached = nearestTime(way, end, i / 120)
        // The ink may end at most 1 ms behind the pen and step back by at most 2 ms, which leaves
        // room for the half-millisecond grid of the search.
        expect(reached).toBeGreaterThan(Math.max(i / 120 - 0.001, furthest - 0.002))
        furthest = reached
      }
    },
  )
})
