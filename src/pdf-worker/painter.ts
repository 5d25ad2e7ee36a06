// The entry of a further worker, which draws strips of pages for the PDF worker.

import { serveWorkerRpc } from '@/core/worker-rpc'
import { type DrawRegion, type DrawStyle, drawCopiedPage } from '@/engine/drawing'
import { setFallbackFonts } from '@/engine/fallback-fonts'
import { loadPdfEngine } from '@/engine/loader'
import { PdfiumCopy } from '@/engine/pdfium-copy'
import { type FallbackFont, PAINTER_SERVICE_NAME } from './contract'
import { fontOnDemand } from './font-on-demand'

export interface Strip {
  /** Stands for the parts, which come only with the first strip from a file. */
  readonly file: number
  readonly parts?: readonly Uint8Array[]
  readonly objectNumber: number
  readonly region: DrawRegion
  readonly style: DrawStyle
}

/** One file at a time: the one that is looked at. */
let opened: { readonly file: number; readonly copy: PdfiumCopy } | undefined

async function openFile({ file, parts }: Strip): Promise<PdfiumCopy> {
  if (opened?.file === file && opened.copy.isAlive) return opened.copy
  opened?.copy.close()
  opened = undefined
  await loadPdfEngine()
  if (!parts) throw new Error('No file to draw from')
  opened = { file, copy: PdfiumCopy.open(...parts) }
  return opened.copy
}

const PAINTER = {
  async start(program: WebAssembly.Module, fonts: readonly FallbackFont[]): Promise<void> {
    setFallbackFonts(fonts.map(fontOnDemand))
    await loadPdfEngine(program)
  },
  draw: {
    async withOptions(strip: Strip): Promise<[Uint8ClampedArray<ArrayBuffer>, StructuredSerializeOptions]> {
      const pixels = drawCopiedPage(await openFile(strip), strip.objectNumber, strip.region, strip.style)
      return [pixels, { transfer: [pixels.buffer] }]
    },
  },
}

export type PainterService = typeof PAINTER

serveWorkerRpc(PAINTER, PAINTER_SERVICE_NAME)
