import { expect, it, vi } from 'vitest'
import { createTabChannel } from './tab-channel'

interface Messages {
  count: number
  other: string
}

it('reaches each listener of the type, one-time listeners once, and the sender only when it asks for it', async () => {
  const here = createTabChannel<Messages>('test')
  const there = createTabChannel<Messages>('test', { emitToSelf: true })
  const [once, big, always, own] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()]
  here.onOnce('count', once)
  here.onOnceFiltered('count', ({ value = 0 }) => value > 1, big)
  here.on('count', always)
  there.on('count', own)
  there.off('count', always)
  for (const value of [1, 2, 3]) there.emit('count', value)
  there.emit('other', 'nobody listens')
  expect(own).toHaveBeenCalledTimes(3)
  expect(own.mock.lastCall?.[0]).not.toHaveProperty('nativeEvent')
  await vi.waitFor(() => expect(always).toHaveBeenCalledTimes(3))
  const valuesOf = (listener: typeof once) => listener.mock.calls.map(([message]) => message.value)
  expect([once, big, always].map(valuesOf)).toEqual([[1], [2], [1, 2, 3]])
})
