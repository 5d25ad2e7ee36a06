import { bench } from 'vitest'

interface Figure {
  /** "times" compares with another program measured in the same run. */
  unit: 'ms' | 'a second' | 'percent' | 'KB' | 'MB' | 'records' | 'times'
  /** The figure may not be above it; for "a second", not below. */
  limit: number
  measure: () => number | Promise<number>
}

/** What the yardstick takes on the machine for which the limits were set */
const USUAL_YARDSTICK = 26

/** Sorting numbers costs the same in every version of the application: what differs between two runs is the machine. */
function yardstick(): number {
  const numbers = Array.from({ length: 200_000 }, (_, index) => (index * 7919) % 200_003)
  return timeOf(() => numbers.toSorted((a, b) => a - b))
}

/** Milliseconds that a function takes, the best of some runs: the others were disturbed. */
export function timeOf(run: () => unknown, runs = 5): number {
  let best = Number.POSITIVE_INFINITY
  for (let i = 0; i < runs; i++) {
    const start = performance.now()
    run()
    best = Math.min(best, performance.now() - start)
  }
  return best
}

/**
 * Measures something once and prints one line: name, value, unit, limit, and what the yardstick took beside it. Times
 * are told as the usual machine would take them, so that they mean the same everywhere.
 */
export function figure(name: string, { unit, limit, measure }: Figure): void {
  const once = { time: 0, iterations: 1, warmupTime: 0, warmupIterations: 0, throws: true }
  bench(
    name,
    async () => {
      const before = yardstick()
      const measured = await measure()
      const sort = (before + yardstick()) / 2
      const value = unit === 'ms' ? (measured * USUAL_YARDSTICK) / sort : measured
      const isGood = unit === 'a second' ? value >= limit : value <= limit
      const rounded = value < 10 ? value.toFixed(2) : Math.round(value)
      console.log(
        `${isGood ? 'good' : 'MISSED'} | ${name} | ${rounded} ${unit} | limit ${limit} | yardstick ${sort.toFixed(1)} ms`,
      )
    },
    once,
  )
}
