import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ClassicBackdrop } from '../../kit/backdrop'
import { find, mount } from '../../kit/mount'
import { FocusTrap } from './focus-trap'

test('Tab goes round the controls of a dialog and past those that are disabled', async () => {
  mount(
    <>
      <FocusTrap noAutoFocus>
        <button type="button">1</button>
        <button type="button" disabled>
          2
        </button>
        <input aria-label="3" />
      </FocusTrap>
      <button type="button">Outside</button>
    </>,
  )
  const focused = () => document.activeElement?.textContent || document.activeElement?.ariaLabel
  find('button').focus()
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('3')
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('1')
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(focused()).toBe('3')
})

test('a dialog that has the focus already keeps it', () => {
  vi.useFakeTimers()
  mount(
    <FocusTrap>
      <button type="button">First</button>
      <input />
    </FocusTrap>,
  )
  find('input').focus()
  vi.advanceTimersByTime(500)
  expect(document.activeElement?.tagName).toBe('INPUT')
  vi.useRealTimers()
})

const Layer = () => <div data-layer />

test('one layer darkens the screen while any dialog asks for it', () => {
  const layers = () => document.querySelectorAll('[data-layer]').length
  const screen = (dialogs: string[]) => (
    <ClassicBackdrop backdropComponent={Layer}>
      {dialogs.map((name) => (
        <ClassicBackdrop.Fragment key={name} />
      ))}
    </ClassicBackdrop>
  )
  const draw = mount(screen(['a', 'b']))
  expect(layers()).toBe(1)
  draw(screen(['b']))
  expect(layers()).toBe(1)
  draw(screen([]))
  expect(layers()).toBe(0)
})
