import { createWorkerClient, type RpcClient } from '@/core/worker-rpc'
import { type DrawRegion, type DrawStyle, drawPageRegion, readPageSource } from '@/engine/drawing'
import { compiledPdfEngine } from '@/engine/loader'
import type { EnginePage } from '@/engine/page'
import type { PageSource } from '@/engine/pdfium-copy'
import { type FallbackFont, PAINTER_SERVICE_NAME } from './contract'
import type { PainterService } from './painter'

/** Below this, a page is drawn alone before others have even read it. */
const MANY_OBJECTS = 8000
/** Each painter gets a copy of the file. */
const MAX_FILE_BYTES = 48 * 1024 * 1024
const MAX_PAINTERS = 3
/** Painters take memory: they end when nobody has looked at a heavy page for a while. */
const IDLE_MS = 60_000

interface Painter {
  readonly worker: Worker
  readonly client: RpcClient<PainterService>
  isReady: boolean
  /** The file that it has been given last. */
  file?: number
}

let painters: Painter[] | undefined
let fallbackFonts: readonly FallbackFont[] = []

/** Painters must show the same letters for texts whose font is missing. */
export function setPainterFonts(fonts: readonly FallbackFont[]) {
  fallbackFonts = fonts
}

function startPainter(program: WebAssembly.Module): Painter {
  const worker = new Worker(new URL('./painter.ts', import.meta.url), { type: 'module' })
  const painter: Painter = {
    worker,
    client: createWorkerClient<PainterService>(worker, PAINTER_SERVICE_NAME),
    isReady: false,
  }
  painter.client.start(program, fallbackFonts).then(
    () => {
      painter.isReady = true
    },
    (failure) => console.warn('Heavy pages are drawn without help', failure),
  )
  return painter
}

let drawings = 0
let idleTimer: ReturnType<typeof setTimeout> | undefined

async function withPainters<T>(use: (ready: readonly Painter[]) => Promise<T>): Promise<T> {
  clearTimeout(idleTimer)
  drawings++
  try {
    return await use(await readyPainters())
  } finally {
    drawings--
    clearTimeout(idleTimer)
    if (!drawings) idleTimer = setTimeout(dismissPainters, IDLE_MS)
  }
}

function dismissPainters() {
  for (const { worker } of painters ?? []) worker.terminate()
  painters = undefined
}

/** They start with the first heavy page, which doesn't wait for them. */
async function readyPainters(): Promise<readonly Painter[]> {
  if (!painters) {
    painters = []
    const program = await compiledPdfEngine()
    const count = Math.min(MAX_PAINTERS, (navigator.hardwareConcurrency ?? 1) >> 1)
    if (program) painters = Array.from({ length: count }, () => startPainter(program))
  }
  return painters.filter(({ isReady }) => isReady)
}

function paint(painter: Painter, { file, parts, objectNumber }: PageSource, region: DrawRegion, style: DrawStyle) {
  const isOpen = painter.file === file
  painter.file = file
  return painter.client.draw({ file, ...(!isOpen && { parts }), objectNumber, region, style })
}

/**
 * Plans are made of a hundred thousand lines: several workers draw a strip each. Undefined for pages that are as fast
 * without.
 */
export async function drawInStrips(
  page: EnginePage,
  region: DrawRegion,
  style: DrawStyle,
): Promise<ImageData | undefined> {
  const source = readPageSource(page)
  const size = source.parts.reduce((sum, part) => sum + part.length, 0)
  if (source.objectCount < MANY_OBJECTS || size > MAX_FILE_BYTES) return undefined
  return withPainters((ready) =>
    ready.length ? drawTogether(page, source, region, style, ready) : Promise.resolve(undefined),
  )
}

async function drawTogether(
  page: EnginePage,
  source: PageSource,
  region: DrawRegion,
  style: DrawStyle,
  ready: readonly Painter[],
): Promise<ImageData> {
  const { width, height, top } = region
  const picture = new ImageData(width, height)
  const rows = Math.ceil(height / (ready.length + 1))
  const stripAt = (first: number) => ({ ...region, top: top + first, height: Math.min(rows, height - first) })
  const drawHere = (first: number) =>
    drawPageRegion(page, stripAt(first), style, (pixels) => picture.data.set(pixels, first * width * 4))
  const others = ready.map(async (painter, index) => {
    const first = (index + 1) * rows
    if (first >= height) return
    try {
      picture.data.set(await paint(painter, source, stripAt(first), style), first * width * 4)
    } catch (failure) {
      console.warn('A strip of a page is drawn without help', failure)
      delete painter.file
      drawHere(first)
    }
  })
  // Requests leave only while this worker isn't busy itself.
  await Promise.all(ready.map(({ client }) => client.load()))
  drawHere(0)
  await Promise.all(others)
  return picture
}
