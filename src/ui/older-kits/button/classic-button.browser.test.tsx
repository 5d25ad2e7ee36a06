/*
 * Checks the classic button in a real browser: which size its props add up to, that work in
 * progress blocks a second press, that a long press replaces a press, and how the confirming
 * variant treats failure and success. Mocks return promises whose resolver is kept in `finish`, so
 * a test decides when the work ends and can look at the busy state before and after.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ComponentsRoot } from '../../kit/event-bus'
import { find, mount } from '../../kit/mount'
import { realInput } from '../../kit/real-input'
import { ClassicButton } from './classic-button'
import { parseClassicVariants } from './classic-looks'

test.each([
  ['a named size wins over flags', { size: 'lg', sm: true }, 'lg'],
  ['the first of several flags wins', { md: true, xs: true }, 'xs'],
  ['null means none', { size: null, sm: false }, null],
] as const)('%s', (_, props, size) => {
  expect(parseClassicVariants(props)[1].size).toBe(size)
})

test('a button presses once, by mouse or keyboard, and waits for what it started', async () => {
  let finish = () => {}
  // Each call stores its own resolver, so `finish` ends the latest press only.
  const onPress = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)))
  mount(<ClassicButton id="button" text="Save" onPress={onPress} />)
  await userEvent.click(find('#button'))
  // Sent to the element directly while the first promise is still pending, so it must not count.
  find('#button').click()
  expect(onPress).toHaveBeenCalledOnce()
  expect(find('#button').getAttribute('aria-busy')).toBe('true')
  finish()
  await vi.waitFor(() => expect(find('#button').getAttribute('aria-busy')).toBeNull())
  // One press for each key; with the click above that makes the three calls checked at the end.
  for (const key of [' ', '{Enter}']) {
    find('#button').focus()
    await userEvent.keyboard(key)
    finish()
    await vi.waitFor(() => expect(find('#button').getAttribute('aria-busy')).toBeNull())
  }
  expect(onPress).toHaveBeenCalledTimes(3)
})

test('a long press is no press', async () => {
  const [onPress, onLongPress] = [vi.fn(), vi.fn()]
  mount(<ClassicButton id="button" text="Hold" onPress={onPress} onLongPress={onLongPress} />)
  const { x, y } = find('#button').getBoundingClientRect()
  await realInput.mouse('move', [x + 5, y + 5])
  await realInput.mouse('down', [x + 5, y + 5])
  await vi.waitFor(() => expect(onLongPress).toHaveBeenCalledOnce())
  // The release must not turn the held press into an ordinary one as well.
  await realInput.mouse('up', [x + 5, y + 5])
  expect(onPress).not.toHaveBeenCalled()
  await userEvent.click(find('#button'))
  expect(onPress).toHaveBeenCalledOnce()
})

test('a question stays open until what was confirmed is done, and says why that failed', async () => {
  let finish = () => {}
  const failures: unknown[] = []
  const note = (event: PromiseRejectionEvent) => {
    event.preventDefault()
    failures.push(event.reason)
  }
  window.addEventListener('unhandledrejection', note)
  // The first confirmation fails at once, and later ones stay pending until `finish` is called.
  const onConfirm = vi
    .fn(() => new Promise<void>((resolve) => (finish = resolve)))
    .mockRejectedValueOnce(new Error('The document is locked.'))
  mount(
    <ComponentsRoot>
      <ClassicButton.Confirm id="delete" text="Delete" confirmText="Yes" onConfirm={onConfirm} />
    </ComponentsRoot>,
  )
  const question = () => document.querySelector('[role=alertdialog]')
  await userEvent.click(find('#delete'))
  await vi.waitFor(() => expect(question()?.textContent).toContain('Are you sure?'))
  const [cancel, confirm] = question()?.querySelectorAll<HTMLElement>('[role=button]') ?? []
  expect(cancel?.textContent).toBe('Cancel')
  confirm?.click()
  await vi.waitFor(() => expect(question()?.textContent).toContain('The document is locked.'))
  await vi.waitFor(() => expect(confirm?.getAttribute('aria-busy')).toBeNull())
  confirm?.click()
  // Leaves time for a dialog that closes too early to do so; without the wait the next check could
  // pass before that happens.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(question()).not.toBeNull()
  finish()
  await vi.waitFor(() => expect(question()).toBeNull())
})
