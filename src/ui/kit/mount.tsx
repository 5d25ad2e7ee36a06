import '../style/global.css'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach } from 'vitest'
import { ThemeStyleProvider } from '../style/themes'

const roots = new Set<Root>()

afterEach(() => {
  for (const root of roots) root.unmount()
  roots.clear()
  document.body.replaceChildren()
})

/** For tests: draws into the application's root element, once now and again with every call of the result. */
export function mount(content: ReactNode): (next: ReactNode) => void {
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  roots.add(root)
  const draw = (next: ReactNode) =>
    flushSync(() => root.render(<ThemeStyleProvider.Root>{next}</ThemeStyleProvider.Root>))
  draw(content)
  return draw
}

export function find<E extends HTMLElement>(selector: string): E {
  const element = document.querySelector<E>(selector)
  if (!element) throw new Error(`Nothing matches ${selector}`)
  return element
}

type Point = readonly [x: number, y: number]

/** Presses the pointer at the first point, moves it over the others and lets it go at the last. */
export function drag(element: Element, [start, ...path]: readonly [Point, ...Point[]], pointerType = 'mouse'): void {
  const fire = (target: EventTarget, type: string, [clientX, clientY]: Point) =>
    flushSync(() =>
      target.dispatchEvent(
        new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, pointerType, clientX, clientY }),
      ),
    )
  fire(element, 'pointerdown', start)
  for (const point of path) fire(element, 'pointermove', point)
  fire(element, 'pointerup', path.at(-1) ?? start)
}

export const nextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => resolve()))
