import { createRoot } from 'react-dom/client'
import { afterAll, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { BREAKPOINT_QUERIES, getBreakpointIndex, useActiveBreakpoints } from './screen-breakpoints'

afterAll(() => page.viewport(414, 896))

test.each([
  [551, 0],
  [1023, 1],
  [1024, 2],
  [1440, 3],
  [1536, 4],
])('a window %i pixels wide has layout %i', async (width, index) => {
  await page.viewport(width, 600)
  expect(getBreakpointIndex()).toBe(index)
  expect(BREAKPOINT_QUERIES()).toBe(BREAKPOINT_QUERIES())
})

function Names() {
  return <>{[...useActiveBreakpoints()].join()}</>
}

test('components follow the width', async () => {
  await page.viewport(800, 600)
  const host = document.createElement('div')
  const root = createRoot(host)
  root.render(<Names />)
  await vi.waitFor(() => expect(host.textContent).toBe('xs,sm,md'))
  await page.viewport(500, 600)
  await vi.waitFor(() => expect(host.textContent).toBe('xs'))
  root.unmount()
})
