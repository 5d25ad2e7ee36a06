// The entry of a further worker, which draws heavy pages, or strips of them, for the PDF worker.

import { serializeError } from '@/core/errors'
import { serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { type DrawRegion, type DrawStyle, drawCopiedPage } from '@/engine/drawing'
import { setFallbackFonts } from '@/engine/fallback-fonts'
import { loadPdfEngine } from '@/engine/loader'
import { PdfiumCopy } from '@/engine/pdfium-copy'
import { type FallbackFont, PAINTER_SERVICE_NAME } from './contract'
import { fontOnDemand } from './font-on-demand'

/** What stands of a drawing that takes long. */
export interface PaintedPart {
  readonly drawing: string
  readonly part: Uint8ClampedArray<ArrayBuffer>
}

export interface Strip {
  readonly drawing: string
  /** Stands for the parts, which come only with the first strip from a file. */
  readonly file: number
  readonly parts?: readonly Uint8Array[]
  readonly objectNumber: number
  readonly hasRareLetters: boolean
  readonly region: DrawRegion
  readonly style: DrawStyle
}

/** One file at a time: the one that is looked at. */
let opened: { readonly file: number; readonly parts: readonly Uint8Array[]; readonly copy: PdfiumCopy } | undefined

async function openFile({ file, parts }: Pick<Strip, 'file' | 'parts'>) {
  if (opened?.file === file && opened.copy.isAlive && !opened.copy.missingFonts.haveArrived) return opened
  const bytes = parts ?? (opened?.file === file ? opened.parts : undefined)
  opened?.copy.close()
  opened = undefined
  await loadPdfEngine()
  if (!bytes) throw new Error('No file to draw from')
  opened = { file, parts: bytes, copy: PdfiumCopy.open(...bytes) }
  return opened
}

/** On a good computer. Whoever waits sees the page grow; what takes longer may well take hours. */
const PATIENCE_MS = 30_000

/**
 * How many times as long as a good computer this one takes. The best of many short tries counts: it may be busy with
 * other things, too.
 */
function measureSlowness(): number {
  const tries = Array.from({ length: 30 }, () => {
    const start = performance.now()
    let sum = 0
    for (let index = 0; index < 1e6; index++) sum = Math.imul(sum ^ index, 0x9e3779b1)
    // The sum is used, or there would be nothing to do.
    return sum === 0 ? 0 : performance.now() - start
  })
  return Math.min(4, Math.max(1, Math.min(...tries)))
}

let slowness = 1

const PAINTER = {
  async start(program: WebAssembly.Module, fonts: readonly FallbackFont[]): Promise<void> {
    setFallbackFonts(fonts.map(fontOnDemand))
    await loadPdfEngine(program)
    slowness = measureSlowness()
  },
  draw: {
    async withOptions(strip: Strip): Promise<[Uint8ClampedArray<ArrayBuffer>, StructuredSerializeOptions]> {
      const { region, style, drawing } = strip
      const patient = { ...style, patience: PATIENCE_MS * slowness }
      const show = (part: PaintedPart['part']) =>
        postMessage({ drawing, part } satisfies PaintedPart, { transfer: [part.buffer] })
      const draw = ({ copy }: { copy: PdfiumCopy }) => drawCopiedPage(copy, strip, region, patient, show)
      const file = await openFile(strip)
      let pixels = draw(file)
      if (await file.copy.missingFonts.fetch()) pixels = draw(await openFile(file))
      return [pixels, { transfer: [pixels.buffer] }]
    },
  },
}

export type PainterService = typeof PAINTER

serveWorkerRpc(PAINTER, PAINTER_SERVICE_NAME, { onError: serializeError })
