import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from 'playwright'
import { findChromium } from '../chromium.mjs'
import { DRAG_MS } from './drag.mjs'

export async function startChromium(viewport) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage({ viewport })
  const errors = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  return {
    errors,
    open: (url) => page.goto(url),
    reload: () => page.reload(),
    run: (expression) => page.evaluate(expression),
    async drag([first, ...others], button = 0) {
      const options = { button: ['left', 'middle', 'right'][button] }
      await page.mouse.move(...first)
      await page.mouse.down(options)
      for (const point of others) {
        await wait(DRAG_MS)
        await page.mouse.move(...point)
      }
      await page.mouse.up(options)
    },
    takePicture: async () => (await page.screenshot()).toString('base64'),
  }
}
