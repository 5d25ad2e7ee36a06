import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { hearRestingFingers } from './resting-fingers'

Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })
beforeAll(() => {
  vi.useFakeTimers()
  hearRestingFingers()
})
afterEach(() => document.body.replaceChildren())

const finger = { bubbles: true, isPrimary: true, pointerType: 'touch', clientX: 20, clientY: 20 }

function listenIn(html: string) {
  document.body.innerHTML = html
  const asked = vi.fn((event: Event) => event.preventDefault())
  document.body.addEventListener('contextmenu', asked, { once: true })
  const target = document.querySelector('[data-target]') as Element
  return {
    asked,
    send: (type: string, more = {}) => target.dispatchEvent(new PointerEvent(type, { ...finger, ...more })),
  }
}

const isAllowed = (type: string) =>
  document.body.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: type === 'touchend' }))

test('a finger that rests asks for the menu, and presses nothing when it is lifted', () => {
  const { asked, send } = listenIn('<button data-target></button>')
  send('pointerdown')
  send('pointermove', { clientX: 23 })
  vi.advanceTimersByTime(600)
  expect(asked).toHaveBeenCalledWith(expect.objectContaining({ pointerType: 'touch', clientX: 20, clientY: 20 }))
  expect([isAllowed('touchend'), isAllowed('touchend')]).toEqual([false, true])
})

test('a finger with which the browser begins to drag doesn’t keep the next one from pressing', () => {
  const { send } = listenIn('<button data-target></button>')
  send('pointerdown')
  vi.advanceTimersByTime(600)
  isAllowed('touchcancel')
  expect(isAllowed('touchend')).toBe(true)
})

test.each([
  ['that moves', 'pointermove', { clientX: 40 }, '<i data-target></i>'],
  ['that is lifted', 'pointerup', {}, '<i data-target></i>'],
  ['that scrolls', 'pointercancel', {}, '<i data-target></i>'],
  ['on a page, which hears it itself', 'pointermove', {}, '<div class="viewport-layer"><i data-target></i></div>'],
  ['in a text field', 'pointermove', {}, '<input data-target>'],
])('a finger %s asks for none', (_, type, more, html) => {
  const { asked, send } = listenIn(html)
  send('pointerdown')
  send(type, more)
  vi.advanceTimersByTime(600)
  expect(asked).not.toHaveBeenCalled()
})
