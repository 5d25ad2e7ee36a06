import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { isWebKit } from '@/core/platform/platform'
import { dispatch } from '@/core/store/access'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../toolbox/current-tool'
import { SampleToolPage } from './sample-tool-page'

Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })
expect(isWebKit()).toBe(true)

test('a text that is written low on an iPad moves up before the keyboard that covers it, and nothing else moves it', async () => {
  await page.viewport(900, 800)
  const seen = Object.assign(new EventTarget(), { scale: 1, offsetTop: 0, height: 800 })
  vi.spyOn(window, 'visualViewport', 'get').mockReturnValue(seen as unknown as VisualViewport)
  const change = (part: Partial<typeof seen>) => Object.assign(seen, part).dispatchEvent(new Event('resize'))
  dispatch(setCurrentTool('text'))
  mount(
    <div style={{ width: 900, height: 800 }}>
      <SampleToolPage toolId="text" />
    </div>,
  )
  const bottom = (selector: string) => find(selector).getBoundingClientRect().bottom
  await realInput.mouse('move', [400, 700])
  await realInput.click([400, 700])
  await vi.waitFor(() => expect(document.activeElement).toBe(find('[data-text-annotation-input]')))
  const { width } = find('[data-page]').getBoundingClientRect()
  // Fingers enlarge the window.
  const before = bottom('[data-text-annotation-input]')
  change({ scale: 2, height: 400 })
  expect(bottom('[data-text-annotation-input]')).toBe(before)
  change({ scale: 1, height: 450 })
  await vi.waitFor(() => expect(bottom('[aria-label="Text Cancel Gripper"]')).toBeLessThan(450))
  expect(bottom('[data-text-annotation-input]')).toBeGreaterThan(300)
  expect(find('[data-page]').getBoundingClientRect().width).toBe(width)
})
