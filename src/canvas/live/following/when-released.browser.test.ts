import { expect, test, vi } from 'vitest'
import { whenReleased } from './when-released'

const point = (type: string, pointerId: number) => window.dispatchEvent(new PointerEvent(type, { pointerId }))

test('what comes while a pointer is down waits until all are lifted, and only the last of it is shown', async () => {
  const show = vi.fn()
  const views = whenReleased(show)
  views.take('at once')
  expect(show).toHaveBeenLastCalledWith('at once')
  point('pointerdown', 1)
  point('pointerdown', 2)
  views.take('old')
  views.take('new')
  point('pointerup', 2)
  await new Promise((resolve) => setTimeout(resolve))
  expect(show).toHaveBeenCalledOnce()
  point('pointercancel', 1)
  await vi.waitFor(() => expect(show.mock.calls).toEqual([['at once'], ['new']]))
  views.stop()
})
