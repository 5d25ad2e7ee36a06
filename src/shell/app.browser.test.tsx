import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { annotationBounds } from '@/canvas/renderers/annotation-bounds'
import { createDeferred } from '@/core/async/calls'
import { rectToArray } from '@/core/geometry/rectangles'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { documentStore } from '@/documents/storage/browser-storage'
import { addDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { getActiveTab, setActiveTab } from '@/documents/store/tabs'
import { showElsewhere } from '@/engine/other-viewer'
import { samplePdf } from '@/engine/sample-pdf'
import { SCREENS } from '@/screens'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { App } from './app'
import { start } from './start'

type Point = readonly [x: number, y: number]

const PAGE_WIDTH = 400

const shownId = () => getActiveTab(getState())?.documentId ?? ''
const button = (name: string) => page.getByRole('button', { name, exact: true })

/** Picks a file in the application's own dialog. */
async function pick(file: File) {
  if (!document.querySelector('input[type="file"]')) await button('Open or create a document').click()
  const input = await vi.waitFor(() => find<HTMLInputElement>('input[type="file"]'))
  const files = new DataTransfer()
  files.items.add(file)
  input.files = files.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
}

/** In the window, of a point of the page, counted from its upper left corner */
function at([x, y]: Point): Point {
  const { left, top, width } = find('[data-page] svg').getBoundingClientRect()
  const scale = width / PAGE_WIDTH
  return [left + x * scale, top + y * scale]
}

const between = ([x, y]: Point, [toX, toY]: Point, part: number): Point => [x + (toX - x) * part, y + (toY - y) * part]
const STEPS = [0.1, 0.3, 0.5, 0.7, 0.9, 1]

async function stroke(pointer: 'pen' | 'mouse' | 'touch', start: Point, end: Point) {
  // Slow enough to be meant
  const time = performance.now() - 400
  if (pointer === 'touch') {
    await realInput.touch('start', start)
    for (const part of STEPS) await realInput.touch('move', between(start, end, part))
    await realInput.touch('end')
    return
  }
  await realInput[pointer]('move', start, { time })
  await realInput[pointer]('down', start, { time })
  for (const part of STEPS) await realInput[pointer]('move', between(start, end, part), { time: time + 300 * part })
  await realInput[pointer]('up', end)
}

function markups() {
  const documentId = shownId()
  const [first] = getDocumentPages(documentId)(getState())
  const onPage = first && getPageAnnotationMap(getState(), pageKeyOf({ documentId }, first))
  return Object.values(onPage ?? {})
}

/** The box of each markup, from left to right */
const boxes = () =>
  markups()
    .map((markup) => rectToArray(annotationBounds(markup) ?? { left: 0, top: 0, right: 0, bottom: 0 }).map(Math.round))
    .sort(([a = 0], [b = 0]) => a - b)
const count = (expected: number) => vi.waitFor(() => expect(markups()).toHaveLength(expected))

const centerOf = (label: string): Point => {
  const { x, y, width, height } = find(`[aria-label="${label}"]`).getBoundingClientRect()
  return [x + width / 2, y + height / 2]
}

/** Pulls something by as many pixels, and waits until that is stored. */
async function pull(from: Point, [dx, dy]: Point) {
  const before = boxes()
  await stroke('mouse', from, [from[0] + dx, from[1] + dy])
  await vi.waitFor(() => expect(boxes()).not.toEqual(before))
}

/** Catches the files that the application saves. */
function catchDownloads(): readonly Blob[] {
  const saved: Blob[] = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  const createUrl = URL.createObjectURL.bind(URL)
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => {
    if (blob instanceof Blob && blob.type === 'application/pdf') saved.push(blob)
    return createUrl(blob)
  })
  return saved
}

/** As high as the window, like the page's own root */
const mountApp = () =>
  mount(
    <div className="fixed inset-0">
      <App screens={SCREENS} />
    </div>,
  )

test('a PDF is opened, drawn on, changed and saved as a copy, which shows the same here and elsewhere', async () => {
  await page.viewport(1200, 920)
  const saved = catchDownloads()
  const root = document.body.appendChild(document.createElement('div'))
  root.id = 'root'
  const app = await start(root, SCREENS)
  // The next test has an application of its own, and the failures of its documents would reach this one first.
  onTestFinished(() => app.unmount())
  await vi.waitFor(() => find('input[type="file"]'))
  const plan = samplePdf([{}, {}], { inherited: `/MediaBox[0 0 ${PAGE_WIDTH} 500]` })
  await pick(new File([plan], 'plan.pdf', { type: 'application/pdf' }))

  await button('Free-form').click()
  await button('Enable Pen Tool').click()
  await vi.waitFor(() => find('[data-playground] rect'))
  await stroke('pen', at([50, 50]), at([150, 60]))
  await count(1)
  await stroke('touch', at([180, 50]), at([200, 150]))
  await count(2)
  await button('Shape').click()
  await button('Enable Rectangle Tool').click()
  await stroke('mouse', at([250, 200]), at([350, 300]))
  await count(3)
  const drawn = boxes()

  await button('Enable Select Tool').click()
  await stroke('mouse', at([30, 100]), at([220, 30]))
  await pull(at([120, 120]), [30, 60])
  await pull(centerOf('Top Right Scale Gripper'), [60, -40])
  await pull(centerOf('Rotate Gripper'), [80, -40])
  const changed = boxes()
  // Quicker than a step is taken back: each press counts.
  for (let step = 0; step < 3; step++) find('[aria-label="Undo"]').click()
  await vi.waitFor(() => expect(boxes()).toEqual(drawn))
  for (let step = 0; step < 3; step++) await button('Redo').click()
  await vi.waitFor(() => expect(boxes()).toEqual(changed))

  await button('Download Document').click()
  const copy = await vi.waitFor(() => saved[0] ?? Promise.reject(new Error('Nothing was saved')))
  const [shown, second] = (await showElsewhere(copy)).pages
  expect([shown?.annotationCount, second?.annotationCount]).toEqual([3, 0])
  for (const [left = 0, top = 0, right = 0, bottom = 0] of changed) {
    const middle = (top + bottom) / 2
    const colors = Array.from({ length: right - left }, (_, x) => shown?.colorAt(left + x, 500 - middle))
    expect(colors).toContain('#e11d2e')
  }

  const original = shownId()
  await pick(new File([copy], 'copy.pdf', { type: 'application/pdf' }))
  await vi.waitFor(() => expect(shownId()).not.toBe(original))
  await count(3)
  expect(boxes()).toEqual(changed)
})

test('a document that fails to open late doesn’t take the next one off the screen', async () => {
  mountApp()
  const next = documentRoute({ documentId: shownId() })
  const reading = createDeferred<undefined>()
  vi.spyOn(documentStore, 'get').mockReturnValueOnce(reading.promise)
  vi.spyOn(console, 'error').mockReturnValue()
  const gone = newId()
  addDocument({ id: gone, title: 'Gone.pdf' })
  pushLocation(documentRoute({ documentId: gone }))
  await vi.waitFor(() => expect(documentStore.get).toHaveBeenCalledWith(gone))
  pushLocation(next)
  await expect.element(page.getByRole('heading', { name: 'copy.pdf' })).toBeVisible()
  // As for a new document whose pages are still being read
  setActiveTab(undefined)
  reading.resolve(undefined)
  await vi.waitFor(() => expect(console.error).toHaveBeenCalledWith('Opening a document failed', expect.anything()))
  expect(getHistory().location.pathname).toBe(next)
})

test('a file that can’t be read says why, is kept nowhere, and leads back to the document from before', async () => {
  mountApp()
  vi.spyOn(console, 'error').mockReturnValue()
  await expect.element(page.getByRole('heading', { name: 'copy.pdf' })).toBeVisible()
  await pick(new File(['%PDF-1.7'], 'Broken.pdf', { type: 'application/pdf' }))
  await expect.element(page.getByRole('heading', { name: 'Could not open this document' })).toBeVisible()
  await expect.element(page.getByText('Broken.pdf')).toBeVisible()
  expect(Object.values(getDocumentEntries(getState())).map(({ title }) => title)).not.toContain('Broken.pdf')
  await button('Close document').click()
  await expect.element(page.getByRole('heading', { name: 'copy.pdf' })).toBeVisible()
})
