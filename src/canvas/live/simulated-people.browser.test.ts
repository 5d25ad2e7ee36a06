import { afterEach, expect, test, vi } from 'vitest'
import { addDocument } from '@/documents/store/documents-slice'
import { subscribeCursors, subscribeViews } from './simulated-people'

vi.hoisted(() => localStorage.setItem('MOCK_ON_CURSOR', 'yes'))

afterEach(() => {
  vi.useRealTimers()
  localStorage.removeItem('MOCK_ON_CURSOR')
})

test('everybody who has the document moves a pointer, and who is followed shows a view, until nobody listens', () => {
  vi.useFakeTimers()
  addDocument({ id: 'plan', userIds: ['ada', 'ben'] })
  const [pointer, view] = [vi.fn(), vi.fn()]
  const stops = [subscribeCursors(pointer, 'plan'), subscribeViews(view, 'plan', '1')]
  vi.advanceTimersByTime(1000)
  expect(pointer.mock.calls.map(([{ userId, connectionId }]) => [userId, connectionId])).toEqual([
    ['ada', '0'],
    ['ben', '1'],
  ])
  expect(view.mock.lastCall).toMatchObject([{ userId: 'ben', data: { entries: [{ pageIndex: 3 }] } }])
  for (const stop of stops) stop()
  vi.advanceTimersByTime(5000)
  expect(pointer).toHaveBeenCalledTimes(2)
})
