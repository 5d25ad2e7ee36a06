import { expect, test } from 'vitest'
import { formatDuration } from './dates'

const AGO = { round: true, ago: true } as const

test.each([
  [30_000, AGO, 'just now'],
  [300_000, AGO, '5 mins ago'],
  [90_000_000, AGO, 'yesterday'],
  [180_000_000, AGO, '2 days ago'],
  [7_200_000, { format: 'short' }, '2h'],
  [93_784_000, { format: 'long', withSeconds: true }, '1 day 2 hours 3 minutes 4 seconds'],
] as const)('%d ms with %j: %s', (milliseconds, options, text) => {
  expect(formatDuration(milliseconds, options)).toBe(text)
})
