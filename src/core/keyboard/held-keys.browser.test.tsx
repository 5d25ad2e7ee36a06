import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test } from 'vitest'
import { isShortcutHeld, useKeyHeld } from './held-keys'
import { defineShortcut } from './keys'
import { keyboardShortcuts } from './shortcuts'
import { fromKeyEvent, fromShortcut, fromShortcutAll } from './streams'

type Init = KeyboardEventInit & { keyCode?: number }

function press(type: string, key: string, init: Init = {}, target: EventTarget = document.body) {
  const codes: Record<string, number> = { Shift: 16, Meta: 91, Escape: 27 }
  const keyCode = codes[key] ?? key.toUpperCase().charCodeAt(0)
  return target.dispatchEvent(new KeyboardEvent(type, { key, keyCode, bubbles: true, cancelable: true, ...init }))
}

afterEach(() => {
  window.dispatchEvent(new Event('blur'))
  document.body.replaceChildren()
})

const { transformWithProperties, squareModifiers } = keyboardShortcuts

test('knows what is held, until the window loses the focus', () => {
  press('keydown', 'k')
  press('keydown', 'Shift', { shiftKey: true })
  expect([isShortcutHeld(transformWithProperties), isShortcutHeld(squareModifiers)]).toEqual([true, true])
  press('keyup', 'K', { shiftKey: true })
  expect([isShortcutHeld(transformWithProperties), isShortcutHeld(squareModifiers)]).toEqual([false, true])
  window.dispatchEvent(new Event('blur'))
  expect(isShortcutHeld(squareModifiers)).toBe(false)
})

test('releasing Command releases the keys whose release was never reported', () => {
  press('keydown', 'Meta', { metaKey: true })
  press('keydown', 'k', { metaKey: true })
  press('keyup', 'Meta')
  expect(isShortcutHeld(transformWithProperties)).toBe(false)
})

test('Alt opens the menu of the window when it comes up, but not after a drag', () => {
  const opensMenu = (buttons: number) => {
    press('keydown', 'Alt', { altKey: true })
    document.body.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, altKey: true, buttons }))
    return press('keyup', 'Alt')
  }
  expect([0, 1, 0].map(opensMenu)).toEqual([true, false, true])
})

function Probe() {
  const [isHeld] = useKeyHeld('Shift')
  return <output>{String(isHeld)}</output>
}

test('a component that appears while a key is down sees it held', () => {
  press('keydown', 'Shift', { shiftKey: true })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  flushSync(() => root.render(<Probe />))
  const shown = () => document.querySelector('output')?.textContent
  expect(shown()).toBe('true')
  flushSync(() => press('keyup', 'Shift'))
  expect(shown()).toBe('false')
  root.unmount()
})

test('streams leave what is typed into texts alone', () => {
  const undo = defineShortcut('z', 'ctrl')
  const heard: string[] = []
  const streams = {
    everywhere: fromShortcutAll(document, undo),
    outsideTexts: fromShortcut(document, undo),
    released: fromKeyEvent(document, 27),
  }
  const subscriptions = Object.entries(streams).map(([name, stream]) => stream.subscribe(() => heard.push(name)))
  const text = document.body.appendChild(document.createElement('textarea'))
  const file = document.body.appendChild(document.createElement('input'))
  file.type = 'file'
  press('keydown', 'z', { ctrlKey: true }, text)
  expect(heard.splice(0)).toEqual(['everywhere'])
  press('keydown', 'z', { ctrlKey: true }, file)
  expect(heard.splice(0)).toEqual(['everywhere', 'outsideTexts'])
  press('keydown', 'Escape')
  expect(heard).toEqual([])
  press('keyup', 'Escape')
  expect(heard).toEqual(['released'])
  for (const subscription of subscriptions) subscription.unsubscribe()
})
