import { realInput } from '@/ui/kit/real-input'

export interface FrameTimes {
  perSecond: number
  /** Of a hundred frames, those that came later than 16.7 ms after the one before */
  latePercent: number
  /** Milliseconds that the page worked for a frame, from its first script to its last paint; one frame in 20 took longer. */
  work: number
}

/** A frame of 60 a second, and what clocks differ by */
const LATE_MS = 17.5

/** Watches the frames that the browser draws while something runs. */
export async function measureFrames(run: () => Promise<unknown>): Promise<FrameTimes> {
  const times: number[] = []
  const work: number[] = []
  const afterPaint = new MessageChannel()
  afterPaint.port1.onmessage = ({ data }) => work.push(performance.now() - data)
  let frame = requestAnimationFrame(function tick(now) {
    times.push(now)
    frame = requestAnimationFrame(tick)
    afterPaint.port2.postMessage(performance.now())
  })
  await run()
  cancelAnimationFrame(frame)
  afterPaint.port1.close()
  const gaps = times.slice(1).map((time, index) => time - (times[index] ?? time))
  const total = gaps.reduce((sum, gap) => sum + gap, 0)
  return {
    perSecond: Math.round((gaps.length / total) * 1000),
    latePercent: (gaps.filter((gap) => gap > LATE_MS).length / gaps.length) * 100,
    work: work.toSorted((a, b) => a - b)[Math.floor(work.length * 0.95)] ?? 0,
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
