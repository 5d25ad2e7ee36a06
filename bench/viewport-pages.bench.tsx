/*
 * Measures opening, moving, jumping, sharpening and memory with generated PDF files of up to
 * 25,000 pages. All figures but the race against pdf.js go through withFile, which opens the file,
 * lets the first page become sharp and the work calm down, measures, and closes the viewer again.
 * The race calls openFile itself, because there the opening is what is timed. Progress is read
 * from the page elements: an img or canvas counts as a first picture, a canvas as the sharp one.
 */
import '@/ui/style/global.css'
import 'pdfjs-dist/web/pdf_viewer.css'
import * as pdfjs from 'pdfjs-dist'
import pdfjsWorkerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { describe } from 'vitest'
import { cdp, page } from 'vitest/browser'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import type { DocumentViewerInstance } from '@/canvas/viewport/viewer-interface'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { replaceLocation } from '@/core/navigation/browser-history'
import { sampleBook, samplePlan } from '@/dev/viewer/sample-documents'
import { addActiveTab } from '@/documents/store/tabs'
import { createLocalDocument } from '@/sync/local-documents'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { figure } from './figure'
import { lateFrames, turnWheel } from './frames'

// Everything here happens with real files, in the viewer that the application uses.

const SIZE = { width: 1200, height: 800 }

const toFile = (bytes: Uint8Array<ArrayBuffer>) => new File([bytes], 'sample.pdf', { type: 'application/pdf' })
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/**
 * Resolves with the first truthy result, asking at once and then every frame. A found 0 or empty
 * string would count as not found, and there is no time limit.
 */
async function until<T>(find: () => T | null | undefined | false): Promise<T> {
  for (;;) {
    const found = find()
    if (found) return found
    await frame()
  }
}

function makeContainer(): HTMLElement {
  const container = document.body.appendChild(document.createElement('div'))
  Object.assign(container.style, { position: 'absolute', inset: '0' })
  return container
}

interface OpenViewer {
  readonly viewer: DocumentViewerInstance
  readonly viewport: ViewportInstance
  readonly close: () => void
}

/** As if the user had picked the file. */
async function openFile(file: File): Promise<OpenViewer> {
  await page.viewport(SIZE.width, SIZE.height)
  replaceLocation((location) => ({ ...location, hash: '' }))
  const { id } = await createLocalDocument({ file }, { withoutNavigation: true, withoutAutoUpload: true })
  addActiveTab({ id, documentId: id })
  const container = makeContainer()
  const root = createRoot(container)
  const ref: { current: DocumentViewerInstance | null } = { current: null }
  // Commits the first render before going on, instead of leaving it to React's scheduler.
  flushSync(() =>
    root.render(
      <ThemeStyleProvider.Root>
        <DocumentViewer documentKey={{ documentId: id }} viewerRef={ref} noViewportPadding />
      </ThemeStyleProvider.Root>,
    ),
  )
  // The viewport counts as ready once it has a transformation. The last operand is the viewport
  // itself, so that is what the wait returns.
  const viewport = await until(() => ref.current?.viewport?.currentTransformation && ref.current.viewport)
  const close = () => {
    root.unmount()
    container.remove()
  }
  return { viewer: viewport.viewer, viewport, close }
}

/**
 * Indexes start at 0 but the attribute at 1: index 0 looks for "1".
 */
const pageElement = (index: number) => document.querySelector(`[data-page-number="${index + 1}"]`)

/** What a page shows: the smallest picture that lets the reader see what is on it, or what is exactly sharp */
const hasPicture = (index: number, selector = 'img, canvas') => pageElement(index)?.querySelector(selector) ?? null

async function withFile<T>(file: File, measure: (open: OpenViewer) => Promise<T>): Promise<T> {
  const open = await openFile(file)
  await until(() => hasPicture(0, 'canvas'))
  // Leaves a second for what still follows the first sharp page, so that it doesn't fall into the
  // measurement.
  await pause(1000)
  const value = await measure(open)
  open.close()
  return value
}

// ---- opening ----

pdfjs.GlobalWorkerOptions.workerSrc = pdfjsWorkerUrl

async function openWithPdfjs(file: File): Promise<number> {
  // It looks for the library in the window.
  Object.assign(globalThis, { pdfjsLib: pdfjs })
  // A static import would be evaluated before the assignment above. Loading here also keeps the
  // module out of the time, which starts later.
  const { EventBus, PDFLinkService, PDFViewer } = await import('pdfjs-dist/web/pdf_viewer.mjs')
  const container = makeContainer()
  container.style.overflow = 'auto'
  // PDFViewer puts its pages into the container's first child, and the container must be
  // positioned absolutely, which makeContainer takes care of.
  container.innerHTML = '<div class="pdfViewer"></div>'
  const start = performance.now()
  const eventBus = new EventBus()
  const linkService = new PDFLinkService({ eventBus })
  const viewer = new PDFViewer({ container: container as HTMLDivElement, eventBus, linkService })
  linkService.setViewer(viewer)
  // Listens before a document is set, so the first rendered page can't be missed. Later events
  // change nothing, because a promise resolves once.
  const isRendered = new Promise((resolve) => eventBus.on('pagerendered', resolve))
  // The scale can be set only when the viewer has its pages.
  eventBus.on('pagesinit', () => {
    viewer.currentScaleValue = 'page-fit'
  })
  const task = pdfjs.getDocument({ data: await file.arrayBuffer() })
  const document = await task.promise
  viewer.setDocument(document)
  linkService.setDocument(document)
  await isRendered
  await frame()
  const time = performance.now() - start
  // It complains about every page that it can't prepare any more.
  await viewer.pagesPromise
  // The viewer lets go of the document before the task that owns it is destroyed. The cast is
  // there because null is passed against the declared type.
  viewer.setDocument(null as never)
  await task.destroy()
  container.remove()
  return time
}

/**
 * Two moments of one opening: any picture, then a canvas. If the canvas is the first picture to
 * come, both times are nearly equal. The clock includes creating the local document.
 */
async function openWithViewer(file: File): Promise<{ first: number; sharp: number }> {
  const start = performance.now()
  const { close } = await openFile(file)
  await until(() => hasPicture(0))
  const first = performance.now() - start
  await until(() => hasPicture(0, 'canvas'))
  const sharp = performance.now() - start
  close()
  return { first, sharp }
}

/**
 * For five values this is index 2, the middle one; for an even count it is the upper of the two
 * middle ones, and for none 0.
 */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

async function raceToFirstPage(): Promise<number> {
  const small = toFile(sampleBook(2))
  // One uncounted opening each, so that neither side pays for first-time loading in the race.
  await openWithPdfjs(small)
  await openWithViewer(small)
  const file = toFile(sampleBook(2000))
  const [theirs, first, sharp]: [number[], number[], number[]] = [[], [], []]
  // The two take turns, so a machine that slows down or speeds up meanwhile affects both alike.
  for (let i = 0; i < 5; i++) {
    theirs.push(await openWithPdfjs(file))
    const ours = await openWithViewer(file)
    first.push(ours.first)
    sharp.push(ours.sharp)
  }
  const tell = (times: number[]) => `${median(times).toFixed(0)} ms`
  console.log(`first page: small after ${tell(first)}, sharp after ${tell(sharp)}; pdf.js after ${tell(theirs)}`)
  // Below 1, the sharp page is there before that of pdf.js: 300 ms against 400 ms gives 0.75.
  return median(sharp) / median(theirs)
}

// ---- moving ----

const lateFramesOf = (file: File, turn: (open: OpenViewer) => Promise<unknown>) =>
  withFile(file, (open) => lateFrames(() => turn(open)))

/** From the smallest zoom, a quarter of the window's width, to 800 percent and back */
async function zoomInAndOut({ viewport }: OpenViewer): Promise<void> {
  viewport.zoomBy(0.01)
  // The scale is read after zooming out, so the steps fit the zoom really reached. From 0.25 to 8
  // the logarithm of 32 is 3.47; over 60 frames that is 0.058 a frame, or about 20 units of wheel
  // after the factor 350.
  const steps = Math.log(8 / viewport.getScale()) / FRAMES_A_ZOOM
  await turnWheel(2000, (part) => (part < 0.5 ? -350 : 350) * steps, 'ctrl')
}
/**
 * Declared below its use, which works because zoomInAndOut runs only after the module has been
 * evaluated.
 */
const FRAMES_A_ZOOM = 60

// ---- long documents ----

async function jumpTimes(): Promise<number> {
  return withFile(toFile(sampleBook(25_000)), async ({ viewer }) => {
    const times: number[] = []
    // The targets lie thousands of pages apart and include the last page, so no jump lands near
    // the one before.
    for (const index of [24_999, 12_000, 3, 20_000, 7_777]) {
      const start = performance.now()
      viewer.go(index, { duration: 0 })
      await until(() => hasPicture(index))
      times.push(performance.now() - start)
      await pause(500)
    }
    console.log(`jumps: ${times.map((time) => time.toFixed(0)).join(', ')} ms`)
    // The slowest jump counts, not the middle one.
    return Math.max(...times)
  })
}

// ---- large plans ----

/** From the last turn of the wheel until the part in view is exactly sharp */
async function sharpenPlan(): Promise<number> {
  return withFile(toFile(samplePlan(200_000)), async ({ viewport }) => {
    const times: number[] = []
    // At scale 8 a window of 1,200 pixels shows 150 units, so these places have no part in common
    // and each needs a new sharp picture.
    for (const x of [400, 1600, 2800]) {
      // The sharp picture may be there as soon as the view stands still.
      const before = hasPicture(0, 'canvas')?.getBoundingClientRect().x
      viewport.goToPointAtScale({ x, y: 1200 }, 8, { duration: 300 })
      await until(() => !viewport.isAnimating)
      const start = performance.now()
      await until(() => {
        // Sometimes a wider one follows before anybody sees the first.
        const picture = hasPicture(0, 'canvas') as HTMLCanvasElement | null
        const box = picture?.getBoundingClientRect()
        // The canvas must have moved from where it was before the jump and must span the window's
        // width, with a pixel of tolerance on both sides.
        const isThere = box && box.x !== before && box.left < 1 && box.right > SIZE.width - 1
        // Compares the canvas's own pixels with those of the screen: 1,200 CSS pixels at a ratio
        // of 2 need more than 2,376.
        return isThere && picture && picture.width > 0.99 * box.width * devicePixelRatio
      })
      times.push(performance.now() - start)
      // Back to the whole page, so that each place is approached from the same view.
      viewport.goTo({ itemIndex: 0, fitMode: 'full' }, { duration: 0 })
      await pause(1000)
    }
    console.log(`sharp after ${times.map((time) => time.toFixed(0)).join(', ')} ms`)
    return median(times)
  })
}

// ---- memory ----

interface RasterCounts {
  readonly refObjectUrlCounter: ReadonlyMap<string, number>
}
/**
 * Only a type: the function must exist as a global when the benchmark runs.
 */
declare const debugRefObjectUrlCounter: () => RasterCounts

async function heapSize(): Promise<number> {
  const session = cdp() as unknown as { send: (method: string) => Promise<{ usedSize: number }> }
  // Repeated, because what one collection releases can make more collectable for the next.
  for (let i = 0; i < 3; i++) await session.send('HeapProfiler.collectGarbage')
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1024 / 1024
}

/** Megabytes that are left after a way through the whole document and back; pictures that are left count, too. */
async function leftAfterScrolling(): Promise<number> {
  return withFile(toFile(sampleBook(1000)), async ({ viewer }) => {
    const round = async () => {
      // 50 stops of 60 ms, 20 pages apart; then the view goes back to the first page and rests for
      // three seconds before anything is counted.
      for (let index = 0; index < 1000; index += 20) {
        viewer.go(index, { duration: 0 })
        await pause(60)
      }
      viewer.go(0, { duration: 0 })
      await pause(3000)
      return { heap: await heapSize(), pictures: debugRefObjectUrlCounter().refObjectUrlCounter.size }
    }
    // What stays for good, such as compiled code and the text of the pages' records, comes with the first round.
    const before = await round()
    const after = await round()
    console.log(
      `heap ${before.heap.toFixed(1)} → ${after.heap.toFixed(1)} MB, pictures ${before.pictures} → ${after.pictures}`,
    )
    // Each picture left counts like a megabyte: 0.5 MB more heap and one more picture give 1.5.
    // Both parts stop at 0, so a smaller heap can't hide pictures that were left.
    return Math.max(0, after.heap - before.heap) + Math.max(0, after.pictures - before.pictures)
  })
}

describe('pages in the viewer', () => {
  figure('first page of 2,000, against pdf.js', { unit: 'times', limit: 1, measure: raceToFirstPage })
  figure('late frames while 500 real pages wheel by', {
    unit: 'percent',
    limit: 1,
    measure: () => lateFramesOf(toFile(sampleBook(500)), () => turnWheel(1000, () => 300)),
  })
  figure('late frames while real pages are zoomed from 25 to 800 percent', {
    unit: 'percent',
    limit: 1,
    measure: () => lateFramesOf(toFile(sampleBook(500)), zoomInAndOut),
  })
  figure('late frames while 25,000 real pages wheel by', {
    unit: 'percent',
    limit: 1,
    measure: () => lateFramesOf(toFile(sampleBook(25_000)), () => turnWheel(1000, () => 2000)),
  })
  figure('small picture after a jump in 25,000 pages', { unit: 'ms', limit: 300, measure: jumpTimes })
  figure('late frames while a plan of 200,000 lines is moved', {
    unit: 'percent',
    limit: 1,
    measure: () =>
      withFile(toFile(samplePlan(200_000)), async ({ viewport }) => {
        viewport.goToPointAtScale({ x: 1600, y: 1200 }, 4, { duration: 0 })
        // The wheel turns one way for the first half and back for the second, starting from scale
        // 4 in the middle of the plan.
        return lateFrames(() => turnWheel(2000, (part) => (part < 0.5 ? 30 : -30)))
      }),
  })
  figure('plan of 200,000 lines sharp at 800 percent', { unit: 'ms', limit: 500, measure: sharpenPlan })
  figure('left in memory after 1,000 pages and back', { unit: 'MB', limit: 2, measure: leftAfterScrolling })
})
