/*
 * Checks a service's menu item in a real browser, from the click to the request and back to rest.
 * The request is held open by hand, so that the state in between can be observed.
 */
import { expect, test, vi } from 'vitest'
import { DropdownMenu } from '@/ui/kit/menu'
import { find, mount } from '@/ui/kit/mount'
import { ServiceItems } from './integration-actions'
import { fetchIntegrationPlatform, type IntegrationEntry } from './manifests'

// Just the request is replaced. The rest of the module stays real, including the filling in of the
// path.
vi.mock('./manifests', async (original) => ({ ...(await original<object>()), fetchIntegrationPlatform: vi.fn() }))

test('a service’s command is told what it works on, and runs once at a time', async () => {
  // Replaced by the promise's resolve as soon as a request starts. Until it is called, the action
  // keeps running.
  let answer = (_response: Response): void => undefined
  const ask = vi.mocked(fetchIntegrationPlatform).mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve
      }),
  )
  const entry: IntegrationEntry = {
    component: { type: 'static', label: 'Send' },
    integrationType: 'archive',
    action: { type: 'send', scope: 'book', behaviour: { type: 'command', path: '/send', body: { copies: 2 } } },
    payload: { bookId: 'plan' },
  }
  mount(
    <DropdownMenu.Root open>
      <DropdownMenu.Trigger />
      <DropdownMenu.Content>
        <ServiceItems entries={[entry]} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>,
  )
  const item = () => find('[role=menuitem]')
  item().click()
  await expect.poll(() => item().ariaDisabled).toBe('true')
  // This click falls into the running action and must not send a second request.
  item().click()
  expect(ask).toHaveBeenCalledOnce()
  expect(JSON.parse(String(ask.mock.calls[0]?.[1]?.body))).toEqual({ standardPayload: { bookId: 'plan' }, copies: 2 })
  // A Response is a 200 by default, so the action succeeds and the item becomes usable again.
  answer(new Response('{}'))
  await expect.poll(() => item().ariaDisabled).toBe('false')
})
