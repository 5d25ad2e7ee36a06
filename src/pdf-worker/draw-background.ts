import { type BackgroundStroke, drawPageBackground } from '@/annotations/page-backgrounds'
import type { QuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, flipVerticalMatrix, quarterTurnMatrix } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import {
  type PageBox,
  pageBoxToRect,
  rectCenter,
  rectFromCentre,
  rectHeight,
  rectWidth,
} from '@/core/geometry/rectangles'
import { ContentBuilder } from '@/engine/content-builder'
import type { EnginePage } from '@/engine/page'

/** Fills the page beneath everything that is drawn on it. */
export function fillPageColor(page: EnginePage, color: string) {
  const drawing = new ContentBuilder(page.document.objects)
  drawing.path(rectToPath(pageBoxToRect(page.mediaBox)), { fill: color })
  drawing.drawOn(page, 'beneath')
}

/** Draws a ruled or gridded background beneath the page's content; the box is the whole page unless given. */
export function drawPageTemplate(page: EnginePage, template: string, box?: PageBox, turns: QuarterTurns = 0) {
  const rect = pageBoxToRect(box ?? page.mediaBox)
  const centre = rectCenter(rect)
  // A turned pattern is laid out on the turned sheet, so that it fills the page once it lies on it.
  const sheet = turns % 2 === 0 ? rect : rectFromCentre(centre, rectHeight(rect), rectWidth(rect))
  const strokes: BackgroundStroke[] = []
  drawPageBackground({ stroke: (stroke) => strokes.push(stroke) }, template, {
    xMin: sheet.left,
    yMin: sheet.top,
    xMax: sheet.right,
    yMax: sheet.bottom,
  })
  // Turned clockwise, as on the screen, while y still grows downwards; only then onto the page, where it grows upwards.
  const matrix = composeMatrices(quarterTurnMatrix(turns, centre), flipVerticalMatrix(centre))
  const drawing = new ContentBuilder(page.document.objects)
  for (const { path, color, width = 1, lineCap } of strokes.reverse()) {
    drawing.path(path, { stroke: color, strokeWidth: width, lineCap }, matrix)
  }
  drawing.drawOn(page, 'beneath')
}
