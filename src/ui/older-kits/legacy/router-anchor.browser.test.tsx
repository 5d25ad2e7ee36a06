/*
 * Follows links through the application's real history and checks their class, their address and
 * whether they react.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { getHistory } from '@/core/navigation/browser-history'
import { find, mount } from '../../kit/mount'
import { LegacyLink } from './legacy-button'
import { RouterAnchor } from './router-anchor'

/**
 * The test moves the address of the page it runs in, so the first one is put back at the end.
 */
const start = window.location.href
afterAll(() => window.history.replaceState(null, '', start))

test('a link leads to its screen, and does nothing once the user is there', async () => {
  // The query makes the two comparisons differ: the path equals /plans, the whole address doesn't.
  getHistory().push('/plans?page=2')
  const onClick = vi.fn()
  mount(
    <>
      <RouterAnchor id="path" to="/plans" activeClassName="here" />
      <RouterAnchor id="whole" to="/plans" strict activeClassName="here" />
      <LegacyLink.Anchor id="away" to="/notes" />
      <LegacyLink.Anchor id="off" to="/notes" disabled onClick={onClick} />
    </>,
  )
  expect([find('#path').className, find('#whole').className]).toEqual(['here', ''])
  find('#off').click()
  expect(getHistory().location.pathname).toBe('/plans')
  expect(onClick).not.toHaveBeenCalled()
  find('#away').click()
  expect(getHistory().location.pathname).toBe('/notes')
  // The history changes at once, but the link loses its address only with the next render.
  await vi.waitFor(() => expect(find('#away').hasAttribute('href')).toBe(false))
  expect(find('#path').className).toBe('')
})
