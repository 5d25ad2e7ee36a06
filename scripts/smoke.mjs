// Starts the application as a user does, and loads its page in Chromium.
import { spawn } from 'node:child_process'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'

const server = spawn('node', ['scripts/start.mjs'], {
  stdio: ['ignore', 'pipe', 'inherit'],
  env: { ...process.env, PORT: '0' },
})
let browser
try {
  const address = await new Promise((resolve, reject) => {
    let output = ''
    server.stdout.on('data', (data) => {
      output += data
      const ready = /ready at (\S+)/.exec(output)
      if (ready) resolve(ready[1])
    })
    server.on('close', () => reject(new Error(`the server ended:\n${output}`)))
  })
  browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage()
  const errors = []
  page.on('pageerror', (error) => errors.push(error.message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await page.goto(address)
  await page.locator('#root > *').first().waitFor({ timeout: 20_000 })
  // The first screen fetches the rest of the program after it is shown.
  await page.waitForLoadState('networkidle')
  if (errors.length) throw new Error(`the page reported errors:\n${errors.join('\n')}`)
  console.log(`the built application opens: "${await page.title()}"`)
} finally {
  await browser?.close()
  server.kill()
}
