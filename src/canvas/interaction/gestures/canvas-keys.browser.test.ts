import { expect, test } from 'vitest'
import './canvas-keys'

test.each([
  ['<b>', false],
  ['<textarea>', true],
  ['<a href="#x">', true],
])('a middle click on %s pastes or opens something: %s', (html, does) => {
  document.body.innerHTML = html
  for (const type of ['mouseup', 'auxclick']) {
    const click = new MouseEvent(type, { button: 1, bubbles: true, cancelable: true })
    expect(document.body.firstElementChild?.dispatchEvent(click)).toBe(does)
  }
})
