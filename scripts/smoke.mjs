// Starts the application as a user does, opens a PDF in Chromium and draws on it.
import { spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'

const onePage = Buffer.from(`%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 600 800]>>endobj
3 0 obj<</Type/Page/Parent 2 0 R>>endobj
trailer<</Root 1 0 R>>
%%EOF`)

const server = spawn('node', ['scripts/start.mjs'], {
  stdio: ['ignore', 'pipe', 'inherit'],
  env: { ...process.env, PORT: '0', DATA_FOLDER: mkdtempSync(join(tmpdir(), 'quillory-')) },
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

  // A stroke on a page of its own, and once more after the page was loaded again.
  await page.locator('input[type=file]').setInputFiles({ name: 'a.pdf', mimeType: 'application/pdf', buffer: onePage })
  await page.getByRole('button', { name: 'Free-form', exact: true }).click()
  await page.getByRole('button', { name: 'Enable Pen Tool' }).click()
  await page.locator('[data-playground]').waitFor()
  await page.mouse.move(500, 300)
  await page.mouse.down()
  await page.mouse.move(600, 350, { steps: 10 })
  await page.mouse.up()
  const stroke = page.locator('[data-page] path[fill="#E11D2E"]')
  await stroke.waitFor()
  await page.reload()
  await stroke.waitFor()

  // Whoever makes an account comes back to the document. It was made without one: signing out leaves it where it was.
  const account = page.getByRole('button', { name: 'User profile' })
  await account.click()
  await page.getByRole('button', { name: 'Create account' }).click()
  const person = { firstName: 'Ada', lastName: 'Smoke', email: 'ada@smoke.example', password: 'correct horse battery' }
  for (const [name, value] of Object.entries(person)) await page.locator(`[name=${name}]`).fill(value)
  await page.locator('main button').click()
  await stroke.waitFor()
  await account.click()
  // The page begins anew.
  await Promise.all([page.waitForEvent('load'), page.getByRole('button', { name: 'Log out' }).click()])
  await account.click()
  await page.getByRole('button', { name: 'Log in' }).waitFor()

  if (errors.length) throw new Error(`the page reported errors:\n${errors.join('\n')}`)
  console.log(`the built application opens, keeps what is drawn, and lets people in and out: "${await page.title()}"`)
} finally {
  await browser?.close()
  server.kill()
}
