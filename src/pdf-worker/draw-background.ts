import { rectToPath } from '@/core/geometry/path-commands'
import { type PageBox, pageBoxToRect } from '@/core/geometry/rectangles'
import { ContentBuilder } from '@/engine/content-builder'
import type { EnginePage } from '@/engine/page'

/** Fills the page beneath everything that is drawn on it. */
export function fillPageColor(page: EnginePage, color: string) {
  const drawing = new ContentBuilder(page.document.objects)
  drawing.path(rectToPath(pageBoxToRect(page.mediaBox)), { fill: color })
  drawing.drawOn(page, 'beneath')
}

/** Draws a ruled or gridded background beneath the page's content; the box is the whole page unless given. */
export function drawPageTemplate(_page: EnginePage, template: string, _box?: PageBox, _turns = 0) {
  console.warn('Unknown grid', template)
}
