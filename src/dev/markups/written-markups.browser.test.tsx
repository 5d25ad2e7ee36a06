import * as pdfjs from 'pdfjs-dist'
import pdfjsWorkerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { AnnotationRenderer } from '@/canvas/renderers/annotation-renderer'
import { flipHorizontalMatrix, pageRotationMatrix, rotationMatrix, toCssMatrix } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import { createWorkerClient, type RpcClient, serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { newId } from '@/core/values/ids'
import { samplePdf } from '@/engine/sample-pdf'
import {
  type ConvertedAnnotation,
  type EngineAnnotationInput,
  type EngineDocumentRef,
  PDF_SERVICE_NAME,
  type PdfSdkHost,
  type PdfSdkService,
  type Served,
} from '@/pdf-worker/contract'
import { SAMPLE_GROUPS, type Sample } from './samples'

pdfjs.GlobalWorkerOptions.workerSrc = pdfjsWorkerUrl

/** What the page keeps for markups: pictures, and small documents that are open in the worker. */
const pictures = new Map<string, Blob>()
const snapshots = new Map<string, EngineDocumentRef>()

function kept<T>(store: ReadonlyMap<string, T>, key: string): T {
  const value = store.get(key)
  if (!value) throw new Error(`Nothing kept as ${key}`)
  return value
}

const HOST: Served<PdfSdkHost> = {
  onDownloadProgress: () => undefined,
  onPagePart: () => undefined,
  onFileProgress: () => undefined,
  onSignatureEnd: () => undefined,
  getDocument: (key) => kept(snapshots, key),
  releaseDocument: () => undefined,
  async getImageFromResourceReference({ key }) {
    const picture = kept(pictures, key)
    return { arrayBuffer: await picture.arrayBuffer(), mimeType: picture.type }
  },
}

let worker: Worker
let client: RpcClient<PdfSdkService>
beforeAll(() => {
  worker = new Worker(new URL('../../pdf-worker/worker.ts', import.meta.url), { type: 'module' })
  serveWorkerRpc({ ...HOST }, PDF_SERVICE_NAME, { interface: worker })
  client = createWorkerClient<PdfSdkService>(worker, PDF_SERVICE_NAME)
})
afterAll(() => worker.terminate())

const PAGE = { width: 200, height: 120 }

// ---- files ----

const toInput = ({ uri, scaleId, ...record }: AnnotationRecord): EngineAnnotationInput => ({
  ...record,
  metadata: {
    userName: 'Ada',
    turns: record.turns,
    ...(record.type === 'hyperlink' && { uriData: { type: 'website', location: 'https://example.org' } }),
  },
})

/** A file with a page for each markup, turned as it was when the markup was made. */
async function write(records: readonly AnnotationRecord[]): Promise<EngineDocumentRef> {
  const document = await client.createDocument()
  for (const [index, record] of records.entries()) {
    await client.addNewPage(document, index - 1, { pageSize: PAGE })
    await client.rotatePage(document, index, record.turns)
    await client.applyAnnotationsToPage(document, index, [toInput(record)])
  }
  return document
}

/** Saves the file and reads what lies on its pages. */
async function readAgain(document: EngineDocumentRef): Promise<ConvertedAnnotation[]> {
  const file = await client.getDocumentFromFile(new Blob([await client.getDocumentBuffer(document)]))
  const read: ConvertedAnnotation[] = []
  for (let index = 0; index < (await client.getPageCount(file)); index++) {
    const value = await client.getPageAnnotations(file, index)
    for (const { annotation } of Object.values(value)) if (annotation) read.push(annotation)
  }
  return read
}

/** The markup as the application keeps it, what it brought along stored elsewhere. */
async function toRecord(read: ConvertedAnnotation): Promise<AnnotationRecord> {
  const { author, pageNumber, objId, groupObjId, uriData, resources = [], scale, subject, ...fields } = read
  const resourceReferences = resources.map(() => ({ key: newId() }))
  for (const [index, { key }] of resourceReferences.entries()) {
    const resource = resources[index]
    if (resource?.type === 'application/pdf') snapshots.set(key, await client.getDocumentFromFile(resource))
    else if (resource) pictures.set(key, resource)
  }
  return normalizeAnnotation({ ...fields, ...(scale && { scale }), resourceReferences })
}

// ---- pictures ----

async function drawElsewhere(document: EngineDocumentRef): Promise<ImageData[]> {
  const file = await pdfjs.getDocument({ data: await client.getDocumentBuffer(document), verbosity: 0 }).promise
  const drawn: ImageData[] = []
  for (let number = 1; number <= file.numPages; number++) {
    const shown = await file.getPage(number)
    const viewport = shown.getViewport({ scale: 1 })
    const canvas = window.document.createElement('canvas')
    canvas.width = viewport.width
    canvas.height = viewport.height
    await shown.render({ canvas, viewport }).promise
    const picture = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height)
    if (picture) drawn.push(picture)
  }
  await file.destroy()
  return drawn
}

const COLUMNS = 6
const ROWS = 3

/** As many markups at a time as the window holds. */
async function drawOnScreen(samples: readonly Sample[]): Promise<ImageData[]> {
  await page.viewport(COLUMNS * PAGE.width, ROWS * PAGE.width)
  const host = window.document.createElement('div')
  host.style.cssText = `position:fixed;inset:0;display:grid;grid-template-columns:repeat(${COLUMNS},${PAGE.width}px);grid-auto-rows:${PAGE.width}px`
  window.document.body.replaceChildren(host)
  const root = createRoot(host)
  const drawn: ImageData[] = []
  for (let start = 0; start < samples.length; start += COLUMNS * ROWS) {
    const shown = samples.slice(start, start + COLUMNS * ROWS)
    const render = () =>
      root.render(
        shown.map(({ name, annotation }) => {
          const [width, height] = annotation.turns % 2 ? [PAGE.height, PAGE.width] : [PAGE.width, PAGE.height]
          return (
            <svg key={annotation.id} width={width} height={height} role="img" aria-label={name}>
              <rect width={width} height={height} fill="white" />
              <g transform={toCssMatrix(pageRotationMatrix(annotation.turns, width, height))}>
                <AnnotationRenderer annotation={annotation} />
              </g>
            </svg>
          )
        }),
      )
    flushSync(render)
    // Drawn again with the fonts that the first drawing has asked for.
    await window.document.fonts.ready
    flushSync(render)
    const shot = await page.screenshot({ element: host, save: false })
    const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${shot}`)).blob())
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
    context?.drawImage(bitmap, 0, 0)
    for (const svg of host.children) {
      const { x, y, width, height } = svg.getBoundingClientRect()
      const picture = context?.getImageData(x, y, width, height)
      if (picture) drawn.push(picture)
    }
  }
  root.unmount()
  return drawn
}

const BLOCK = 4

/** The share of blocks whose mean colour differs clearly: no two programs smooth edges alike. */
function difference(a: ImageData | undefined, b: ImageData | undefined): number {
  if (!a || !b || a.width !== b.width || a.height !== b.height) return 1
  const sums = new Map<number, number>()
  for (let at = 0; at < a.data.length; at++) {
    const pixel = at >> 2
    const block = Math.floor(pixel / a.width / BLOCK) * 1000 + Math.floor((pixel % a.width) / BLOCK)
    const part = block * 4 + (at & 3)
    sums.set(part, (sums.get(part) ?? 0) + (a.data[at] ?? 0) - (b.data[at] ?? 0))
  }
  const different = [...sums.values()].filter((sum) => Math.abs(sum) > 40 * BLOCK * BLOCK)
  return different.length / sums.size
}

const clearlyDifferent = (names: readonly string[], a: readonly ImageData[], b: readonly ImageData[]) =>
  names.flatMap((name, index) => {
    const share = difference(a[index], b[index])
    return share > 0.002 ? [`${name}: ${(share * 100).toFixed(1)} %`] : []
  })

// ---- the tests ----

/**
 * All that people can draw: no pictures, and neither half-drawn shapes nor the ends that only measurements have. The
 * other program keeps notes upright by a style sheet that is missing here.
 */
const samples = SAMPLE_GROUPS.flatMap((group) => group.samples).filter(
  ({ name, annotation }) =>
    !/measurement|unfinished|note, page turned/.test(name) && !['image', 'snapshot'].includes(annotation.type),
)
const names = samples.map(({ name }) => name)

/** Without what is new in every reading. */
const lasting = (read: readonly ConvertedAnnotation[]) =>
  read.map((annotation) =>
    JSON.parse(
      JSON.stringify(annotation, (key, value) => {
        if (['id', 'objId', 'created', 'zOrder'].includes(key)) return undefined
        return typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : value
      }),
    ),
  )

describe('a file with every kind of markup', () => {
  it('shows in another program what the screen shows, also when it is read and written again', async () => {
    const document = await write(samples.map(({ annotation }) => annotation))
    const elsewhere = await drawElsewhere(document)
    expect(clearlyDifferent(names, elsewhere, await drawOnScreen(samples))).toEqual([])

    const read = await readAgain(document)
    expect(read.map(({ type }) => type)).toEqual(samples.map(({ annotation }) => annotation.type))
    const rewritten = await write(await Promise.all(read.map(toRecord)))
    expect(clearlyDifferent(names, elsewhere, await drawElsewhere(rewritten))).toEqual([])
    expect(lasting(await readAgain(rewritten))).toEqual(lasting(read))
  })

  it('holds pictures as they are shown: turned, mirrored and cut out of other pages', async () => {
    // Red and green above, blue and nothing below.
    const canvas = new OffscreenCanvas(20, 20)
    const context = canvas.getContext('2d')
    for (const [index, color] of ['#ff0000', '#00ff00', '#0000ff'].entries()) {
      if (context) context.fillStyle = color
      context?.fillRect((index % 2) * 10, index > 1 ? 10 : 0, 10, 10)
    }
    pictures.set('photo', await canvas.convertToBlob())
    const source = await client.getDocumentFromFile(
      new Blob([
        samplePdf([
          {
            content: '1 0 0 rg 0 60 40 60 re f 0 1 0 rg 40 60 40 60 re f',
            // The viewer draws this one.
            entries: `/Rotate 90/MediaBox[0 0 80 120]
              /Annots[<</Subtype/Square/Rect[0 0 40 60]/C[0 0 1]/IC[0 0 1]>>]`,
          },
        ]),
      ]),
    )
    // On the turned page blue is the first from the left above, then red; green lies below red.
    const clip = [
      { x: 0, y: 0 },
      { x: 120, y: 80 },
    ] as const
    snapshots.set('cut', await client.snapshotPage(source, 0, null, { viewClipBox: clip }))

    const geometry = rectToPath({ left: 60, top: 20, right: 140, bottom: 100 })
    const middle = { x: 100, y: 60 }
    const quarterTurn = rotationMatrix(Math.PI / 2, middle)
    const drafts: [AnnotationDraft, string][] = [
      [{ type: 'image' }, 'red green blue white'],
      [{ type: 'image', matrix: quarterTurn }, 'green white red blue'],
      [{ type: 'image', matrix: flipHorizontalMatrix(middle) }, 'green red white blue'],
      [{ type: 'snapshot' }, 'blue red white green'],
      [{ type: 'snapshot', matrix: quarterTurn }, 'red green blue white'],
      [{ type: 'snapshot', matrix: flipHorizontalMatrix(middle) }, 'red blue green white'],
      [{ type: 'snapshot', opacity: 0.2 }, 'sky rose white mint'],
      [{ type: 'snapshot', color: '#ff0000' }, 'red red white red'],
    ]
    const records = drafts.map(([draft]) => {
      const key = draft.type === 'image' ? 'photo' : 'cut'
      return normalizeAnnotation({ ...draft, geometry, resourceReferences: [{ key }] })
    })
    const document = await write(records)
    const colors = drafts.map(([, names]) => names)
    expect((await drawElsewhere(document)).map(quadrants)).toEqual(colors)
    const read = await readAgain(document)
    expect(read.map(({ type }) => type)).toEqual(drafts.map(([{ type }]) => type))
    const rewritten = await write(await Promise.all(read.map(toRecord)))
    expect((await drawElsewhere(rewritten)).map(quadrants)).toEqual(colors)
  })
})

const COLOURS: Readonly<Record<string, string>> = {
  '255,0,0': 'red',
  '0,255,0': 'green',
  '0,0,255': 'blue',
  '255,255,255': 'white',
  '255,204,204': 'rose',
  '204,255,204': 'mint',
  '204,204,255': 'sky',
}

/** The colours around the middle of a page, line by line. */
function quadrants({ data, width }: ImageData): string {
  const at = (x: number, y: number) => {
    const start = (y * width + x) * 4
    const parts = Array.from(data.slice(start, start + 3), (part) => 51 * Math.round(part / 51))
    return COLOURS[parts.join()] ?? 'other'
  }
  return [at(80, 40), at(120, 40), at(80, 80), at(120, 80)].join(' ')
}
