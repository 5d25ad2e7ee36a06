/*
 * Measures how much memory stays behind for each document that has been opened and then replaced
 * by another. A production build goes into a temporary folder, Vite's preview server serves it,
 * and Chromium opens one generated PDF after another by drag and drop. Memory is read twice, after
 * a warm-up and after the measured documents, and the difference is divided by their number. All
 * of this happens in one tab, since a fresh page would drop what the figure is looking for.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from 'playwright'
import { build, preview } from 'vite'
import { findChromium } from '../scripts/chromium.mjs'
import { samplePdf } from '../src/engine/sample-pdf'
import { figure } from './figure'

/**
 * More than the ten documents that stay open, so the first reading already includes a full set of
 * them and they cancel out in the difference.
 */
const WARM_UP = 12
const MEASURED = 30

/** Drops a file on the window, which opens it from every screen. */
async function open(page: Page, index: number): Promise<void> {
  // The index makes the contents differ from file to file.
  const content = `BT /F1 12 Tf 20 50 Td (Document ${index}) Tj ET`
  // As latin1 each byte becomes one character with a code from 0 to 255. The string survives the
  // trip into the page, where `charCodeAt` turns it back into the same bytes.
  const pdf = Buffer.from(samplePdf([{ content }, { content }, { content }])).toString('latin1')
  const before = page.url().split('#')[0]
  await page.evaluate((text) => {
    const files = new DataTransfer()
    const bytes = Uint8Array.from(text, (letter) => letter.charCodeAt(0))
    files.items.add(new File([bytes], 'a.pdf', { type: 'application/pdf' }))
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer: files, bubbles: true, cancelable: true }))
  }, pdf)
  // Both conditions are needed: the picture of the previous document would satisfy the second one
  // at once. The part after # is cut off, so a change there does not count as a new document.
  await page.waitForFunction(
    (last) => location.href.split('#')[0] !== last && document.querySelector('.pdf-page img') !== null,
    before,
  )
}

interface MemoryDump {
  readonly args?: { readonly dumps?: { readonly process_totals?: Readonly<Record<string, string>> } }
}

/** What all processes of the browser have for themselves once they let go of what they can do without */
async function memoryInUse(page: Page, browser: CDPSession, tab: CDPSession): Promise<number> {
  // Pictures that were drawn last are still being written.
  await page.waitForTimeout(2000)
  await tab.send('Memory.simulatePressureNotification', { level: 'critical' })
  // Garbage is collected in turns, so that what one side lets go of can still be collected on the
  // other in the next round. `gc` exists in the workers because of the flag given at launch.
  for (let i = 0; i < 3; i++) {
    await tab.send('HeapProfiler.collectGarbage')
    // That reaches the page alone.
    for (const worker of page.workers()) await worker.evaluate('gc()')
  }
  const dumps: MemoryDump[] = []
  const collect = ({ value }: { value: object[] }) => dumps.push(...value)
  browser.on('Tracing.dataCollected', collect)
  const includedCategories = ['disabled-by-default-memory-infra']
  await browser.send('Tracing.start', { traceConfig: { includedCategories, excludedCategories: ['*'] } })
  await browser.send('Tracing.requestMemoryDump', { levelOfDetail: 'light' })
  // Listens before the end is requested, or the event could pass unnoticed. The data arrives in
  // events before this one.
  const end = new Promise((resolve) => browser.once('Tracing.tracingComplete', resolve))
  await browser.send('Tracing.end')
  await end
  browser.off('Tracing.dataCollected', collect)
  // The sizes are hexadecimal strings: '1000000' is 16,777,216 bytes, or 16 MB after the division
  // below. A dump without totals counts as 0.
  const sizes = dumps.map(({ args }) =>
    Number.parseInt(args?.dumps?.process_totals?.private_footprint_bytes ?? '0', 16),
  )
  return sizes.reduce((sum, size) => sum + size, 0) / 2 ** 20
}

async function keptForEach(address: string): Promise<number> {
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--js-flags=--expose-gc'] })
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    const session = await browser.newBrowserCDPSession()
    const tab = await page.context().newCDPSession(page)
    await page.goto(address, { waitUntil: 'networkidle' })
    // The worker keeps the last ten documents open.
    for (let i = 0; i < WARM_UP; i++) await open(page, i)
    const before = await memoryInUse(page, session, tab)
    // The numbering continues at 12, so no document of the warm-up comes back.
    for (let i = 0; i < MEASURED; i++) await open(page, WARM_UP + i)
    return ((await memoryInUse(page, session, tab)) - before) / MEASURED
  } finally {
    await browser.close()
  }
}

figure('memory kept of each document that was closed', {
  unit: 'MB',
  limit: 1,
  async measure() {
    const outDir = await mkdtemp(join(tmpdir(), 'quillory-'))
    // Has to be set before the build, because Vite keeps a NODE_ENV that it finds.
    process.env.NODE_ENV = 'production'
    await build({ mode: 'production', logLevel: 'error', build: { outDir, emptyOutDir: true } })
    // Port 0 lets the system pick a free one; the address is then read from the server.
    const server = await preview({ build: { outDir }, preview: { port: 0 } })
    try {
      return await keptForEach(server.resolvedUrls?.local[0] ?? '')
    } finally {
      await server.close()
      await rm(outDir, { recursive: true })
    }
  },
})
