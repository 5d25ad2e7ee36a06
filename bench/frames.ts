import { cdp } from 'vitest/browser'
import { realInput } from '@/ui/kit/real-input'

export interface FrameTimes {
  perSecond: number
  /** Of a hundred frames, those that came later than 16.7 ms after the one before */
  latePercent: number
  /** Milliseconds that the processor spent on the page's main thread for a frame, whatever else it had to do */
  work: number
}

/** A frame of 60 a second, and what clocks differ by */
const LATE_MS = 17.5

const session = () => cdp() as unknown as { send: (method: string, params?: object) => Promise<unknown> }

/** In milliseconds, since the page began */
async function mainThreadTime(): Promise<number> {
  await session().send('Performance.enable', { timeDomain: 'threadTicks' })
  const { metrics } = (await session().send('Performance.getMetrics')) as { metrics: { name: string; value: number }[] }
  return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
}

/** Watches the frames that the browser draws while something runs. */
export async function measureFrames(run: () => Promise<unknown>): Promise<FrameTimes> {
  const times: number[] = []
  const start = await mainThreadTime()
  let frame = requestAnimationFrame(function tick(now) {
    times.push(now)
    frame = requestAnimationFrame(tick)
  })
  await run()
  cancelAnimationFrame(frame)
  const work = (await mainThreadTime()) - start
  const gaps = times.slice(1).map((time, index) => time - (times[index] ?? time))
  const total = gaps.reduce((sum, gap) => sum + gap, 0)
  return {
    perSecond: Math.round((gaps.length / total) * 1000),
    latePercent: (gaps.filter((gap) => gap > LATE_MS).length / gaps.length) * 100,
    work: work / gaps.length,
  }
}

/** Turns the wheel at every frame for some time. `delta` is asked for each turn. */
export async function turnWheel(ms: number, delta: (part: number) => number, ...modifiers: 'ctrl'[]): Promise<void> {
  const start = performance.now()
  for (let part = 0; part < 1; part = (performance.now() - start) / ms) {
    await realInput.wheel([500, 300], [0, delta(part)], ...modifiers)
  }
}

async function scrollEmptyPage(): Promise<FrameTimes> {
  const container = document.body.appendChild(document.createElement('div'))
  Object.assign(container.style, { position: 'absolute', inset: '0', overflow: 'auto', background: 'white', zIndex: 9 })
  container.innerHTML = '<div style="height: 800000px"></div>'
  const times = await measureFrames(() => turnWheel(1000, () => 400))
  container.remove()
  return times
}

const tell = ({ perSecond, latePercent, work }: FrameTimes) =>
  `${perSecond} frames a second, ${latePercent.toFixed(1)} % late, ${work.toFixed(1)} ms of work`

/**
 * Late frames in a hundred, beyond those of an empty page that is scrolled in between: what else the machine does. The
 * middle one of some rounds counts, so that one disturbance doesn't.
 */
export async function lateFrames(turn: () => Promise<unknown>, rounds = 5): Promise<number> {
  const late: number[] = []
  for (let round = 0; round < rounds; round++) {
    const empty = await scrollEmptyPage()
    const own = await measureFrames(turn)
    late.push(Math.max(0, own.latePercent - empty.latePercent))
    console.log(`${tell(own)}; an empty page: ${tell(empty)}`)
  }
  return late.toSorted((a, b) => a - b)[late.length >> 1] ?? 0
}
