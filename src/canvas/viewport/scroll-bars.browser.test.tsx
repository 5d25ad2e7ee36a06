import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { sampleScene, sampleViewer } from './sample-scene'
import { EViewport } from './viewport'

async function open(width: number) {
  await page.viewport(width, 600)
  const viewer = sampleViewer(100)
  const scene = sampleScene({ pages: 100 })
  const padding = { left: 0, top: 0, right: 0, bottom: 0 }
  mount(<EViewport viewer={viewer} scene={scene} padding={padding} style={{ width, height: 600 }} />)
  return { viewport: viewer.viewport, track: find('[aria-label="Viewport vertical scroll bar"]') }
}

test('the bar shows where the view is, is pulled through the whole document, and follows a click', async () => {
  const { viewport, track } = await open(1100)
  const shuttle = () => track.firstElementChild?.getBoundingClientRect() ?? new DOMRect()
  const top = () => shuttle().top
  expect(top()).toBeLessThan(10)
  expect(shuttle().height).toBe(28)
  viewport?.translate(0, -10)
  expect(track.parentElement?.dataset.visible).toBe('true')
  await realInput.mouse('down', [1095, 20])
  await realInput.mouse('move', [1095, 590])
  await realInput.mouse('up', [1095, 590])
  expect(viewport?.getCurrentItem()).toBe(99)
  expect(top()).toBeGreaterThan(560)
  expect(track.getAttribute('aria-valuenow')).toBe('100')
  await realInput.click([1095, 300])
  await vi.waitFor(() => expect(top() + 14).toBeCloseTo(300, 0))
})

test('on a narrow window, a tab with the number of the page takes its place', async () => {
  const { viewport, track } = await open(500)
  viewport?.goTo({ itemIndex: 49 }, { duration: 0 })
  expect(track.textContent).toBe('50')
  const { x, y } = find('[role="scrollbar"] svg').getBoundingClientRect()
  await realInput.mouse('down', [x, y])
  await realInput.mouse('move', [x, 590])
  await realInput.mouse('up', [x, 590])
  expect(track.textContent).toBe('100')
})
