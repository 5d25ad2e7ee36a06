// Further workers that draw for the PDF worker: they have the time for heavy pages, which it needs for other requests.

import { deserializeError, isSerializedError } from '@/core/errors'
import { createWorkerClient, type RpcClient } from '@/core/messaging/worker-rpc'
import { newUuid } from '@/core/values/ids'
import type { DrawRegion, DrawStyle, PaintedPage } from '@/engine/drawing'
import { compiledPdfEngine } from '@/engine/loader'
import { type FallbackFont, PAINTER_SERVICE_NAME } from './contract'
import type { PaintedPart, PainterService } from './painter'

const MAX_PAINTERS = 3
/** They take memory, and end when nobody has looked at a heavy page for a while. */
const IDLE_MS = 60_000

export interface Painter {
  readonly worker: Worker
  readonly client: RpcClient<PainterService>
  /** How many drawings wait for it, the one that it works on included. */
  tasks: number
  /** The file that it has been given last. */
  file?: number
}

let fallbackFonts: readonly FallbackFont[] = []

/** Painters must show the same letters for texts whose font is missing. */
export function setPainterFonts(fonts: readonly FallbackFont[]) {
  fallbackFonts = fonts
}

let ready: Painter[] = []
let starting: Promise<unknown> | undefined
let idleTimer: ReturnType<typeof setTimeout> | undefined

async function startPainter(): Promise<void> {
  const program = await compiledPdfEngine()
  if (!program) return
  const worker = new Worker(new URL('./painter.ts', import.meta.url), { type: 'module' })
  const client = createWorkerClient<PainterService>(worker, PAINTER_SERVICE_NAME, {
    onError: (failure) => (isSerializedError(failure) ? deserializeError(failure) : failure),
  })
  await client.start(program, fallbackFonts)
  ready.push({ worker, client, tasks: 0 })
  endWhenIdle()
}

function endWhenIdle() {
  clearTimeout(idleTimer)
  if (ready.every(({ tasks }) => tasks === 0)) idleTimer = setTimeout(endPainters, IDLE_MS)
}

/** Settles when the first of them is ready. */
function startPainters(): Promise<unknown> {
  const count = Math.max(1, Math.min(MAX_PAINTERS, navigator.hardwareConcurrency >> 1))
  starting ??= Promise.any(Array.from({ length: count }, startPainter)).catch((failure) => {
    // The network may be back at the next page.
    starting = undefined
    throw failure
  })
  return starting
}

function endPainters() {
  for (const { worker } of ready) worker.terminate()
  ready = []
  starting = undefined
}

/** Those who have nothing to do. They start with the first heavy page, which doesn't wait for them. */
export function idlePainters(): readonly Painter[] {
  startPainters().catch((failure) => console.warn('Heavy pages are drawn without help', failure))
  return ready.filter(({ tasks }) => tasks === 0)
}

/** The one who will have time soonest. */
export async function nextPainter(): Promise<Painter> {
  await startPainters()
  return ready.reduce((best, painter) => (painter.tasks < best.tasks ? painter : best))
}

/** The pixels of a region, which the painter gives up after a while; until then it shows what it has. */
export async function paint(
  painter: Painter,
  source: PaintedPage,
  region: DrawRegion,
  style: DrawStyle,
  onPart: (part: PaintedPart['part']) => void,
) {
  const { file, parts, objectNumber, hasRareLetters } = source
  const isOpen = painter.file === file
  painter.file = file
  painter.tasks++
  clearTimeout(idleTimer)
  const drawing = newUuid()
  const onMessage = ({ data }: MessageEvent<Partial<PaintedPart>>) => {
    if (data.drawing === drawing && data.part) onPart(data.part)
  }
  painter.worker.addEventListener('message', onMessage)
  try {
    return await painter.client.draw({
      drawing,
      file,
      ...(!isOpen && { parts }),
      objectNumber,
      hasRareLetters,
      region,
      style,
    })
  } catch (failure) {
    delete painter.file
    throw failure
  } finally {
    painter.worker.removeEventListener('message', onMessage)
    painter.tasks--
    endWhenIdle()
  }
}
