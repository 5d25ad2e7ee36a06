/*
 * Measures how long a browser takes to show two pages of the built application when nothing is
 * cached. The setup runs once, at the top level, and in a fixed order: the build fills a temporary
 * folder, the server is started with that folder, and a user shares an uploaded document by link.
 * Both figures then share this server and one browser, and differ only in the address and in the
 * selector they wait for.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { afterAll } from 'vitest'
import { findChromium } from '../scripts/chromium.mjs'
import { share, upload } from '../server/testing/documents'
import { startTestServer } from '../server/testing/test-server'
import { figure } from './figure'

const pageFolder = mkdtempSync(join(tmpdir(), 'quillory-page-'))
// Blocks until the build is done and throws if it fails. The relative path needs the project's
// root as the working directory.
execFileSync('node', ['node_modules/vite/bin/vite.js', 'build', '--outDir', pageFolder, '--logLevel', 'error'])
const server = await startTestServer({ PAGE_FOLDER: pageFolder })
const ann = await server.register('ann')
const link = await share(ann, (await upload(ann)).id, 'Reader', true)
const executablePath = findChromium()
const browser = await chromium.launch(executablePath ? { executablePath } : {})
afterAll(async () => {
  await browser.close()
  rmSync(pageFolder, { recursive: true })
})

/** Nothing is in the cache of a new context. */
async function open(address: string, awaited: string): Promise<number> {
  const context = await browser.newContext()
  const page = await context.newPage()
  const start = performance.now()
  // Returning at the commit lets the wait below begin while the page is still loading.
  await page.goto(`${server.url}${address}`, { waitUntil: 'commit' })
  // Looks at every frame, where a locator looks twice a second.
  await page.waitForFunction((selector) => document.querySelector(selector), awaited)
  const time = performance.now() - start
  await context.close()
  return time
}
// The first page of a browser costs its own start.
await open('/', 'body')

const screens = {
  'first screen': ['/', '#root h2'],
  'shared document': [`/documents/links/${link}/consume`, '[data-page]'],
} as const
// Times are scaled by the yardstick before they meet the limit: 1200 ms beside a yardstick of 39
// ms count as 1200 * 26 / 39 = 800.
for (const [name, [address, awaited]] of Object.entries(screens))
  figure(`${name}, from an empty cache`, { unit: 'ms', limit: 1000, measure: () => open(address, awaited) })
