import { readFileSync, writeFileSync } from 'node:fs'
import { type EdgeRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import type { EnginePage } from '@/engine/page'
import { answerJobs } from '../files/pdf-jobs'
import { encodePng } from '../files/png'
import { readFlowingPage } from './flowing-pages'
import { toOfficeDocument } from './office-document'
import type { PdfQuestion, PdfSummary } from './pdf-reader'
import { isHandwriting } from './pen-strokes'
import { findPhoto } from './photos'
import { toWebPage } from './web-page'
import { type DrawnFigure, toPlainText, type WrittenPage } from './written-pages'

/** Pixels a point: 200 to the inch */
const ZOOM = 200 / 72
const FORMULA_ZOOM = 300 / 72
const MAX_SIDE = 3000
/** About as many as a photo takes that is drawn anew */
const BYTES_A_PIXEL = 2

async function drawFigure(page: EnginePage, box: EdgeRect<'view'>, finest: number): Promise<DrawnFigure> {
  const { left } = box
  const [width, height] = [rectWidth(box), rectHeight(box)]
  const zoom = Math.min(finest, MAX_SIDE / Math.max(width, height))
  const [across, down] = [Math.ceil(width * zoom), Math.ceil(height * zoom)]
  const photo = await findPhoto(page, box, across * down * BYTES_A_PIXEL)
  if (photo) return { bytes: photo, type: 'image/jpeg', left, width, height }
  const corner = { left: Math.floor(box.left * zoom), top: Math.floor(box.top * zoom) }
  const region = { zoom, rotation: 0, ...corner, width: across, height: down } as const
  const bytes = drawPageRegion(page, region, { patience: 30_000 }, (pixels) => encodePng(pixels, across, down))
  return { bytes, type: 'image/png', left, width, height }
}

/** Another page with nothing but what was written on this one by pen */
function partStrokes(page: EnginePage): EnginePage {
  const [sheet = page] = page.document.insertPages(page.document.pageCount, [page])
  sheet.content = new Uint8Array()
  sheet.annotations = sheet.annotations.filter(isHandwriting)
  return sheet
}

async function writePage(page: EnginePage, withFigures: boolean): Promise<WrittenPage> {
  const flowing = readFlowingPage(page, { withFigures })
  const blocks: WrittenPage['blocks'][number][] = []
  let strokes: EnginePage | undefined
  for (const block of flowing.blocks) {
    if (block.kind === 'text') blocks.push(block)
    else if (block.kind === 'handwriting') {
      strokes ??= partStrokes(page)
      const picture = await drawFigure(strokes, block.box, ZOOM)
      blocks.push({ ...block, picture })
    } else {
      const figures: DrawnFigure[] = []
      for (const box of block.boxes) figures.push(await drawFigure(page, box, block.isFormula ? FORMULA_ZOOM : ZOOM))
      blocks.push({ kind: 'figures', figures, spaceAbove: block.spaceAbove })
    }
  }
  return { ...flowing, blocks }
}

/** A few are drawn to see whether there is anything on them. */
const LOOKED_AT = 10
const GLANCE = 200

function isBlank(page: EnginePage): boolean {
  const { width, height } = page.view()
  const zoom = GLANCE / Math.max(width, height)
  const [across, down] = [width, height].map((length) => Math.max(1, Math.round(length * zoom))) as [number, number]
  const region = { zoom, rotation: 0, left: 0, top: 0, width: across, height: down } as const
  return drawPageRegion(page, region, {}, (pixels) => pixels.every((value) => value > 250))
}

const summarize = ({ pages }: EngineDocument): PdfSummary =>
  pages.map((page, index) => {
    const { width, height } = page.view()
    const { pointsPerUnit } = page
    return { width: width * pointsPerUnit, height: height * pointsPerUnit, isBlank: index < LOOKED_AT && isBlank(page) }
  })

/** Ghostscript leaves them out where a file says nothing of itself. */
function keepBookmarks(document: EngineDocument, path: string): void {
  const { objects } = document
  if (objects.info || !objects.catalog.has('Outlines')) return
  objects.info = objects.add({})
  writeFileSync(path, document.save('append'))
}

async function answer({ path, wanted, scale = 1 }: PdfQuestion): Promise<unknown> {
  // Nobody else waits for this thread, and reading in one go takes half as long.
  const document = await EngineDocument.open(readFileSync(path))
  try {
    if (wanted === 'opening') return document.pages.length
    if (wanted === 'archive') keepBookmarks(document, path)
    if (wanted === 'summary' || wanted === 'archive') return summarize(document)
    const pages: WrittenPage[] = []
    for (const page of document.pages) pages.push(await writePage(page, wanted !== 'txt'))
    if (wanted === 'txt') return toPlainText(pages)
    return wanted === 'html' ? toWebPage(pages) : toOfficeDocument(pages, scale)
  } finally {
    document.close()
  }
}

answerJobs(answer)
