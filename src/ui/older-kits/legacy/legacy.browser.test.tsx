/*
 * Checks two wrappers around the legacy button: the one that locks it while a click is handled,
 * and the one that answers a press with an explanation in place of the action.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ComponentsRoot } from '../../kit/event-bus'
import { find, mount } from '../../kit/mount'
import { LegacyButton } from './legacy-button'
import { WithPermission } from './with-permission'

test('a button that waits for its click takes no other one', async () => {
  // Gets the real resolver once onClick runs, which leaves the test to decide when the click is
  // done.
  let finish = () => {}
  const onClick = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  mount(
    <LegacyButton.Loading.OnClick grey danger onClick={onClick}>
      Send
    </LegacyButton.Loading.OnClick>,
  )
  const button = find<HTMLButtonElement>('button')
  // Both colours are asked for, and grey is the one that must show.
  expect(getComputedStyle(button).backgroundColor).toBe('rgb(135, 142, 151)')
  await userEvent.click(button)
  expect(button.disabled).toBe(true)
  finish()
  await vi.waitFor(() => expect(button.disabled).toBe(false))
  expect(onClick).toHaveBeenCalledOnce()
})

test('who may not press a button learns why', async () => {
  const onClick = vi.fn()
  mount(
    <ComponentsRoot>
      <WithPermission notPermitted="share this document" onClick={onClick}>
        Share
      </WithPermission>
    </ComponentsRoot>,
  )
  // The button has to stay pressable, since the press is what opens the explanation.
  await userEvent.click(find('button'))
  await vi.waitFor(() =>
    expect(find('[data-dialog]').textContent).toContain('You do not have permission to share this document.'),
  )
  expect(onClick).not.toHaveBeenCalled()
})
