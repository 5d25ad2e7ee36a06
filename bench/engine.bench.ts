/*
 * Races this engine against pdf.js on the way from a file's bytes to a first page that is really
 * drawn. Files of text, plans and highlights are generated here, and `race` runs both engines in
 * turn on each and answers with their medians. The figures are ratios of those times, so below 1
 * this engine is faster. Both work in a worker that lives through the whole run, and two of the
 * figures share one set of results.
 */
import * as pdfjs from 'pdfjs-dist'
import pdfjsWorkerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { createWorkerClient } from '@/core/messaging/worker-rpc'
import { FONT_FILES } from '@/core/text/font-files'
import { EngineDocument } from '@/engine/document'
import { loadPdfEngine } from '@/engine/loader'
import { PDF } from '@/engine/objects/library'
import { type SamplePage, samplePdf } from '@/engine/sample-pdf'
import { PDF_SERVICE_NAME, type PdfSdkService } from '@/pdf-worker/contract'
import { figure } from './figure'

// Has to be set before the first `PDFWorker` is made further down.
pdfjs.GlobalWorkerOptions.workerSrc = pdfjsWorkerUrl
const worker = new Worker(new URL('../src/pdf-worker/worker.ts', import.meta.url), { type: 'module' })
const client = createWorkerClient<PdfSdkService>(worker, PDF_SERVICE_NAME)
// Whoever asks too late misses that the worker is ready.
void client.load()

/** What the first page is drawn at: a window of an ordinary screen. */
const WIDTH = 1200

const words = 'the plan shows every wall and door of the second floor as measured in spring'.split(' ')

const loadFont = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer())
/**
 * Fetched once when the module loads; all text files share the promise.
 */
const fonts = Promise.all([FONT_FILES.regular, FONT_FILES.bold, FONT_FILES.italic].map(loadFont))

/** A full page of text in three embedded fonts, as word processors write it, as often as wanted. */
async function textFile(pages: number): Promise<Uint8Array<ArrayBuffer>> {
  const pdf = PDF.create()
  const faces = (await fonts).map((bytes) => pdf.embedFont(bytes))
  const page = pdf.addPage({ width: 595, height: 842 })
  for (let row = 0; row < 65; row++) {
    // The number of pages shifts the words, so files of different lengths also differ in their
    // text.
    const text = Array.from({ length: 12 }, (_, i) => words[(pages + row * 5 + i * 3) % words.length]).join(' ')
    // Most rows use the regular face. Every ninth takes the next one in turn: row 9 is bold, 18
    // italic, 27 regular again.
    const font = faces[row % 9 ? 0 : (row / 9) % 3] ?? faces[0]
    // Row 64, the last, lies at 800 - 736 = 64, still on the page. Without a font the option is
    // left out instead of being passed as undefined.
    page.drawText(text, { x: 40, y: 800 - row * 11.5, size: 9, ...(font && { font }) })
  }
  // This side needs an engine of its own to build the files, apart from the one in the worker.
  await loadPdfEngine()
  const document = await EngineDocument.open(await pdf.save({ subsetFonts: true }))
  // The one page is repeated behind itself, `pages - 1` times, so a file of one page gets nothing
  // added. Long files are made without drawing their text again.
  document.insertPages(
    1,
    Array.from({ length: pages - 1 }, () => document.page(0)),
  )
  const file = document.save()
  document.close()
  return file
}

const planPage = (lines: number): SamplePage => ({
  content: Array.from({ length: lines }, (_, i) => {
    const [x, y] = [(i * 37) % 560, (i * 91) % 800]
    const door = i % 10 ? '' : `${x + 9} ${y + 15} ${x + 20} ${y} ${x + 30} ${y + 9} c`
    return `${x} ${y} m ${x + 20} ${y + (i % 9)} l ${door} S`
  }).join('\n'),
})

const inherited = '/MediaBox[0 0 595 842]'
/** Letters and contracts, lecture notes, plans from sketchy to dense. */
const makeFiles = async () => [
  ...(await Promise.all([1, 2, 3, 5, 8, 12, 20, 40, 80, 150].map(textFile))),
  ...[300, 1000, 3000, 6000, 10_000, 15_000, 20_000, 30_000, 40_000, 60_000].map((lines) =>
    samplePdf([planPage(lines), {}], { inherited }),
  ),
]

/**
 * Meant for reading back, which is all that this canvas does.
 */
const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })

/** Canvases may put their drawing off until somebody looks. */
function readPixel(canvas: HTMLCanvasElement) {
  pixel?.drawImage(canvas, 0, 0)
  pixel?.getImageData(0, 0, 1, 1)
}

async function withEngine(file: Uint8Array<ArrayBuffer>): Promise<number> {
  // A file is raced several times, so each run gives away a copy and keeps the original intact.
  // Copying is done before the clock starts.
  const bytes = file.slice().buffer
  const start = performance.now()
  const answer = await client.getDocumentFromData.withOptions([bytes], [bytes])
  // The answer may come without a document, and there is no time to report then.
  if (!('document' in answer)) throw new Error('Out of memory')
  const bitmap = await client.drawPage(answer.document, 0, null, { maxWidth: WIDTH / 2.7777778 })
  // As the viewer shows it: the canvas takes the bitmap over.
  const canvas = window.document.createElement('canvas')
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap)
  // Read before the clock stops, so that drawing which was put off is counted. The document is
  // disposed of outside the clock.
  readPixel(canvas)
  const time = performance.now() - start
  await client.disposeDocument(answer.document)
  return time
}

/**
 * One worker for all documents, as on the other side, so that starting it is not charged to each
 * file.
 */
const pdfjsWorker = new pdfjs.PDFWorker()

async function withPdfjs(file: Uint8Array<ArrayBuffer>): Promise<number> {
  // pdf.js hands the buffer to its worker and leaves it empty here, so it gets a copy as well.
  const data = file.slice()
  const start = performance.now()
  const document = await pdfjs.getDocument({ data, worker: pdfjsWorker }).promise
  const page = await document.getPage(1)
  // Brings the page to the wanted width: 595 points need a scale of about 2.02. Pages count from 1
  // here, but from 0 in the other engine.
  const viewport = page.getViewport({ scale: WIDTH / page.getViewport({ scale: 1 }).width })
  const canvas = window.document.createElement('canvas')
  canvas.width = viewport.width
  canvas.height = viewport.height
  await page.render({ canvas, viewport }).promise
  readPixel(canvas)
  const time = performance.now() - start
  await document.destroy()
  return time
}

const sorted = (values: readonly number[]) => values.toSorted((a, b) => a - b)
/**
 * Takes the value at a share of the sorted list, rounded down: of 20 values, 0.95 gives index 18,
 * the second largest, and of three, 0.5 gives the middle one. An empty list gives 0.
 */
const at = (values: readonly number[], part: number) => sorted(values)[Math.floor((values.length - 1) * part)] ?? 0

/** Both in turn, so that whatever else the machine does disturbs both. */
async function race(file: Uint8Array<ArrayBuffer>, runs: number): Promise<[number, number]> {
  const ours: number[] = []
  const theirs: number[] = []
  for (let run = 0; run < runs; run++) {
    ours.push(await withEngine(file))
    theirs.push(await withPdfjs(file))
  }
  return [at(ours, 0.5), at(theirs, 0.5)]
}

let results: Promise<[number, number][]> | undefined

async function raceAll() {
  const all: [number, number][] = []
  // A first race whose result is dropped, so that both sides have opened and drawn something
  // before it counts.
  await race(await textFile(1), 3)
  for (const file of await makeFiles()) all.push(await race(file, 3))
  return all
}

async function compareAt(part: number): Promise<number> {
  // Keeps the promise, not the result, so the race runs once even if the second figure asks before
  // it has ended.
  results ??= raceAll()
  const all = await results
  // Side 0 is this engine, side 1 pdf.js. The share is taken of each side by itself, so the two
  // times may come from different files.
  const [ours, theirs] = [0, 1].map((side) =>
    at(
      all.map((pair) => pair[side] ?? 0),
      part,
    ),
  )
  console.log(`first page: ${ours?.toFixed(1)} ms, pdf.js ${theirs?.toFixed(1)} ms`)
  // A quotient of times: 30 ms against 60 ms gives 0.5.
  return (ours ?? 0) / (theirs ?? 1)
}

figure('engine: first page against pdf.js, median', { unit: 'times', limit: 1, measure: () => compareAt(0.5) })
figure('engine: first page against pdf.js, slowest twentieth', {
  unit: 'times',
  limit: 0.5,
  measure: () => compareAt(0.95),
})
figure('engine: first page of 2,000 against pdf.js', {
  unit: 'times',
  limit: 1 / 3,
  measure: async () => {
    // The file is finished before the race begins. With 20 runs a single slow one hardly moves the
    // median.
    const [ours, theirs] = await race(await textFile(2000), 20)
    console.log(`first page of 2,000: ${ours.toFixed(1)} ms, pdf.js ${theirs.toFixed(1)} ms`)
    return ours / theirs
  },
})

/** Text that a reader has marked: each mark is mixed with what lies beneath. */
const highlightedPage = () =>
  samplePdf(
    [
      {
        content: Array.from({ length: 150 }, (_, i) => `/G gs /Mark Do 1 0 0 1 0 ${i % 2 ? 5 : 4} cm`).join('\n'),
        entries: '/Resources<</ExtGState<</G<</BM/Multiply/ca 0.5>>>>/XObject<</Mark 1000 0 R>>>>',
      },
    ],
    {
      inherited,
      objects: { 1000: ['/Subtype/Form/BBox[0 0 595 99]/Group<</S/Transparency>>', '1 1 0 rg 40 40 500 12 re f'] },
    },
  )

// The shifts of the marks add up, as nothing resets them. Each mark is 12 points high but only 4
// or 5 above the last, so it is also mixed with the marks below it; the last one starts at 40 +
// 670 = 710, still on the page.
figure('engine: page with 150 highlights against pdf.js', {
  unit: 'times',
  limit: 1,
  measure: async () => {
    const [ours, theirs] = await race(highlightedPage(), 3)
    console.log(`page with 150 highlights: ${ours.toFixed(1)} ms, pdf.js ${theirs.toFixed(1)} ms`)
    return ours / theirs
  },
})
