import '@/ui/style/global.css'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { ThemeStyleProvider } from '@/ui/style/themes'

export const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))

/** Draws something for the time of a measurement. */
export async function withScreen<T>(content: ReactNode, measure: () => Promise<T>): Promise<T> {
  const container = document.body.appendChild(document.createElement('div'))
  const root = createRoot(container)
  flushSync(() => root.render(<ThemeStyleProvider.Root>{content}</ThemeStyleProvider.Root>))
  await nextFrame()
  const value = await measure()
  root.unmount()
  container.remove()
  return value
}

/** The browser goes on painting for a while after something large has appeared. */
export async function untilPainted(): Promise<void> {
  let quick = 0
  for (let last = await nextFrame(); quick < 20; ) {
    const now = await nextFrame()
    quick = now - last < 20 ? quick + 1 : 0
    last = now
  }
}
