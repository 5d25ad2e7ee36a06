/*
 * Mounts a viewport and records what both hooks return at each draw, so that the values and the
 * number of draws can be checked while the view moves.
 */
import { expect, test, vi } from 'vitest'
import { mount } from '@/ui/kit/mount'
import { useCurrentPageIndex, usePagesShareView } from './current-page'
import { sampleScene, sampleViewer } from './sample-scene'
import { EViewport } from './viewport'
import { useViewport } from './viewport-context'

const drawn = vi.fn()

function Reader() {
  const viewport = useViewport()
  drawn(useCurrentPageIndex(viewport), usePagesShareView(viewport))
  return null
}

test('the page before the reader is told once, and when two of them share the view', async () => {
  const viewer = sampleViewer()
  const style = { width: 600, height: 800 }
  mount(<EViewport viewer={viewer} scene={sampleScene()} style={style} noPadding staticChildren={<Reader />} />)
  await vi.waitFor(() => expect(drawn).toHaveBeenLastCalledWith(0, false))
  drawn.mockClear()
  // The 500 pixels come in one synchronous run, so the throttle merges their events into few
  // readings; one draw per step would break the limit below.
  for (let i = 0; i < 50; i++) viewer.viewport?.translate(0, -10)
  await vi.waitFor(() => expect(drawn).toHaveBeenLastCalledWith(1, true))
  expect(drawn.mock.calls.length).toBeLessThan(3)
  viewer.viewport?.translate(0, -300)
  await vi.waitFor(() => expect(drawn).toHaveBeenLastCalledWith(1, false))
})
