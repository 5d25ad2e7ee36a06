// Starts the application as a user does, and goes through the same day's work in Chromium, Firefox and WebKit.
import { deepEqual, fail } from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PDF } from '@libpdf/core'
import { startChromium } from './browsers/chromium.mjs'
import { drivenPage } from './browsers/driven-page.mjs'
import { startFirefox } from './browsers/firefox.mjs'
import { startProgram } from './browsers/program.mjs'
import { until } from './browsers/until.mjs'
import { startWebKit } from './browsers/webkit.mjs'
import { ensureBrowser } from './prepare.mjs'

/** On a busy machine */
const LONGEST_STEP_MS = 180_000

const BROWSERS = { Chromium: startChromium, Firefox: startFirefox, WebKit: startWebKit }

const LINES = ['First page', 'Second page', 'Third page', 'Fourth page']
const pdf = `%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count 4/Kids[10 0 R 11 0 R 12 0 R 13 0 R]/MediaBox[0 0 600 800]/Resources<</Font<</F 3 0 R>>>>>>endobj
3 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
${LINES.map((line, index) => {
  const drawing = `BT /F 60 Tf 100 600 Td (${line}) Tj ET`
  return `1${index} 0 obj<</Type/Page/Parent 2 0 R/Contents 2${index} 0 R>>endobj
2${index} 0 obj<</Length ${drawing.length}>>stream
${drawing}
endstream endobj`
}).join('\n')}
trailer<</Root 1 0 R>>
%%EOF`

const STROKE = '[data-page] path[fill="#E11D2E"]'

/** Points of the first page, as parts of its width and height, on the screen */
const onFirstPage = (page, points) =>
  page.run((parts) => {
    const { x, y, width, height } = document.querySelector('[data-page="0"]').getBoundingClientRect()
    return parts.map(([across, down]) => [x + across * width, y + down * height])
  }, points)

/** Its words are dark, and hardly any white is left around them. */
async function isHighlighted(page) {
  const corners = await onFirstPage(page, [
    [0.15, 0.18],
    [0.6, 0.26],
  ])
  const look = async (picture, [[left, top], [right, bottom]]) => {
    const image = await createImageBitmap(new Blob([Uint8Array.fromBase64(picture)]))
    const context = new OffscreenCanvas(image.width, image.height).getContext('2d')
    context.drawImage(image, 0, 0)
    const { data } = context.getImageData(left, top, right - left, bottom - top)
    let [dark, white] = [0, 0]
    for (let index = 0; index < data.length; index += 4) {
      const color = data.subarray(index, index + 3)
      if (Math.max(...color) < 100) dark++
      if (Math.min(...color) > 250) white++
    }
    return dark > white
  }
  return page.run(look, await page.takePicture(), corners)
}

const hasPages = (page, count) =>
  until(`"of ${count}"`, () => page.run((text) => document.body.textContent.includes(text), `of ${count}`))

/** What a line of the log calls each step */
const STEPS = {
  async 'a PDF is opened'(page, address) {
    await page.open(address)
    await page.give('a.pdf', pdf)
    await hasPages(page, 4)
  },

  async 'a page is drawn on'(page) {
    await page.press('Free-form')
    await page.press('Enable Pen Tool')
    await page.shows('[data-playground]')
    await page.drag(
      await onFirstPage(page, [
        [0.3, 0.5],
        [0.4, 0.55],
        [0.5, 0.5],
      ]),
    )
    await page.shows(STROKE)
  },

  async 'a highlighted line can be read'(page) {
    await page.press('Review')
    await page.press('Enable Text Highlight Tool')
    await page.shows('[data-page="0"] [data-document-text]')
    await page.drag(
      await onFirstPage(page, [
        [0.17, 0.23],
        [0.62, 0.23],
      ]),
    )
    await until('a highlighted line', () => isHighlighted(page))
  },

  async 'a page is deleted'(page) {
    await page.press('Open Pages Overview')
    await page.press('Page 2 thumbnail', 2)
    await page.press('Delete page 2')
    await page.press('Confirm')
    await hasPages(page, 3)
    await page.press('Page 1 thumbnail')
  },

  async 'a copy has just the pages and markups'(page) {
    const copy = await PDF.load(await page.download('Download Document'))
    const lines = copy.getPages().map((each) => each.extractText().text.trim())
    deepEqual(lines, LINES.toSpliced(1, 1))
    const markups = copy.getPage(0).getAnnotations()
    deepEqual(
      markups.map(({ type }) => type),
      ['Ink', 'Highlight'],
    )
  },

  async 'all is there after loading again'(page) {
    await page.reload()
    await hasPages(page, 3)
    await page.shows(STROKE)
    await until('a highlighted line', () => isHighlighted(page))
  },

  // The document was made without an account: signing out leaves it where it was.
  async 'people are let in and out'(page) {
    await page.press('User profile')
    await page.press('Create account')
    const email = `${randomUUID()}@smoke.example`
    const person = {
      'First name': 'Ada',
      'Last name': 'Smoke',
      'E-mail address': email,
      Password: 'correct horse battery',
    }
    for (const [field, text] of Object.entries(person)) await page.write(field, text)
    await page.press('Create account')
    await page.shows(STROKE)
    await page.press('User profile')
    await page.run(() => {
      globalThis.isLeft = true
    })
    await page.press('Log out')
    await until('a new page', () => page.run(() => !globalThis.isLeft))
    await page.press('User profile')
    await page.find('Log in')
  },
}

/** A browser that has ended may never answer. */
const inTime = (work) => Promise.race([work, wait(LONGEST_STEP_MS).then(() => fail('it took too long'))])

async function tryBrowser(name, address) {
  let now = 'it starts'
  let page
  try {
    page = drivenPage(await inTime(BROWSERS[name]({ width: 1280, height: 900 })))
    for (const [step, take] of Object.entries(STEPS)) {
      now = step
      await inTime(take(page, address))
    }
    now = 'the page reports no errors'
    deepEqual(page.errors, [])
    console.log(`${name}: ${Object.keys(STEPS).join(', ')}`)
    return true
  } catch (error) {
    console.error(`${name} failed where ${now}:`, error)
    const picture = await page?.takePicture().catch(() => {})
    if (picture) {
      const path = join(mkdtempSync(join(tmpdir(), 'smoke-')), `${name}.png`)
      writeFileSync(path, picture, 'base64')
      console.error(`What it showed: ${path}`)
    }
    return false
  }
}

const env = { PORT: '0', DATA_FOLDER: mkdtempSync(join(tmpdir(), 'quillory-')) }
const chosen = process.argv.slice(2)
const names = chosen.length ? chosen : Object.keys(BROWSERS)
names.forEach(ensureBrowser)
const address = await startProgram('node', ['scripts/start.mjs'], { env, says: /ready at (\S+)/, stderr: 'inherit' })
const results = await Promise.all(names.map((name) => tryBrowser(name, address)))
process.exit(results.every(Boolean) ? 0 : 1)
