import { useSyncExternalStore } from 'react'
import { Listeners } from '@/core/messaging/listeners'
import { DAY } from '@/core/text/dates'
import { DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS } from '@/core/values/numbers'

const UNIT_MS = [DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS, 1] as const

/** Days, hours, minutes, seconds, milliseconds */
const DURATION_UNIT_NAMES = {
  short: ['d', 'h', 'm', 's', 'ms'],
  medium: ['day', 'hour', 'min', 'second', 'millisec'],
  long: ['day', 'hour', 'minute', 'second', 'millisecond'],
} as const

interface DurationOptions {
  readonly withMilliseconds?: boolean
  readonly withSeconds?: boolean
  /** Tells how long it has been. */
  readonly ago?: boolean
  /** Only the largest unit that isn't 0 */
  readonly round?: boolean
  readonly format?: keyof typeof DURATION_UNIT_NAMES
}

export function formatDuration(
  milliseconds: number,
  {
    withMilliseconds = false,
    withSeconds = withMilliseconds,
    ago = false,
    round = false,
    format = 'medium',
  }: DurationOptions = {},
): string {
  if (ago && round && Math.floor(milliseconds / DAY_MS) === 1) return 'yesterday'
  const units = DURATION_UNIT_NAMES[format].slice(0, withMilliseconds ? 5 : withSeconds ? 4 : 3)
  let rest = milliseconds
  const parts = units.flatMap((unit, index) => {
    const size = UNIT_MS[index] ?? 1
    const count = Math.floor(rest / size)
    rest -= count * size
    if (count === 0) return []
    return format === 'short' ? `${count}${unit}` : `${count} ${unit}${count > 1 ? 's' : ''}`
  })
  const text = (round ? parts.slice(0, 1) : parts).join(' ')
  if (!ago) return text
  return text ? `${text} ago` : 'just now'
}

// One clock for all: a list shows dozens of dates.
const listeners = new Listeners()
let now = Date.now()
let timer: ReturnType<typeof setInterval> | undefined
let watching = 0

function watchMinutes(listener: () => void) {
  if (watching++ === 0) {
    now = Date.now()
    timer = setInterval(() => {
      now = Date.now()
      listeners.trigger()
    }, MINUTE_MS)
  }
  const stop = listeners.add(listener)
  return () => {
    stop()
    if (--watching === 0) clearInterval(timer)
  }
}

function describeDate(date: number, at: number): string {
  const passed = Math.max(0, at - date)
  return passed < 7 * DAY_MS ? formatDuration(passed, { round: true, ago: true }) : DAY.format(date)
}

/** "3 hours ago"; after a week, the day */
export const DateFromNow = ({ date }: { readonly date: number }) =>
  useSyncExternalStore(watchMinutes, () => describeDate(date, Math.max(now, date)))
