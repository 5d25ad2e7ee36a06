import { expect, test, vi } from 'vitest'
import { takeInHand } from '@/documents/annotations/unfinished-work'
import { whenReleased } from './when-released'

const point = (type: string, pointerId: number) => window.dispatchEvent(new PointerEvent(type, { pointerId }))

test('what comes while a pointer is down, or something half done, waits, and only the last of it is shown', async () => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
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

  const letGo = takeInHand('an area', () => true)
  views.take('beside the area')
  expect(show).toHaveBeenCalledTimes(2)
  letGo()
  await vi.waitFor(() => expect(show).toHaveBeenLastCalledWith('beside the area'))

  // Whoever looks at another program goes on following.
  const letGoOfText = takeInHand('a text', () => true)
  views.take('beside the text')
  hasFocus.mockReturnValue(false)
  window.dispatchEvent(new FocusEvent('blur'))
  await vi.waitFor(() => expect(show).toHaveBeenLastCalledWith('beside the text'))
  letGoOfText()
  views.stop()
})
