import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBatches } from './page-sync'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('what many markups ask for goes in few requests', () => {
  const sent: number[] = []
  const { add, stop } = createBatches((ids) => sent.push(ids.length))
  for (let id = 0; id < 600; id++) add(`${id}`)
  expect(sent).toEqual([512])
  vi.advanceTimersByTime(500)
  expect(sent).toEqual([512, 88])
  vi.advanceTimersByTime(2000)
  add('later')
  vi.advanceTimersByTime(0)
  expect(sent).toEqual([512, 88, 1])
  add('never')
  stop()
  vi.advanceTimersByTime(2000)
  expect(sent).toHaveLength(3)
})
