// Makes a PDF of a drawing: a page for each sheet, with the drawing's layers as its own.

import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import { inflateRect, makeRect, rectArea, rectContainsRect } from '@/core/geometry/rectangles'
import { roundTo, roundToDigits } from '@/core/values/numbers'
import { EngineDocument } from '@/engine/document'
import { name, type PdfInput } from '@/engine/objects/values'
import { rulerDictionary } from '@/pdf-worker/annotations/measure-dictionaries'
import { embedPixels } from '@/pdf-worker/pixel-pictures'
import { Letters } from './lettering/letters'
import { Painter } from './painting/painter'
import { PageNames, Pen, POINTS_PER_MM } from './painting/pen'
import { Reaches } from './reach'
import type { Drawing } from './records'
import type { ScaledArea, Sheet } from './sheets/sheet-records'
import { findSheets } from './sheets/sheets'

/** So many times smaller than it is, nothing can be seen, let alone measured. */
const MOST_TIMES = 1e6

const factorOf = ({ ruler, scale }: ScaledArea) => (ruler.unit * POINTS_PER_MM) / scale

/** By which lengths are measured on the page, as other CAD programs write it */
function toViewport(area: ScaledArea): PdfInput {
  const { box, ruler } = area
  const factor = factorOf(area)
  const title = `1:${roundToDigits(factor, 4)}`
  const { left, top, right, bottom } = box
  return {
    Type: name('Viewport'),
    BBox: [left, top, right, bottom].map((side) => roundTo(side, 100)),
    Measure: rulerDictionary({ id: '', title, factor, ...ruler.format }),
  }
}

function drawSheet({ width, height, parts }: Sheet, pen: Pen, painter: Painter): string {
  const page = makeRect(0, 0, width, height)
  for (const { things, windows, toPage, region, inks } of parts) {
    // Frames may lie on its very edge.
    const seen = inflateRect(region, 1)
    const draw = () => {
      for (const window of windows) painter.drawWindow(window, toPage, seen, inks)
      painter.draw(things, toPage, seen, inks)
    }
    if (rectContainsRect(region, page)) draw()
    else pen.clipped(rectToPath(seen), IDENTITY_MATRIX, draw)
  }
  return pen.finish()
}

export async function plotDrawing(drawing: Drawing, fonts: readonly string[]): Promise<Uint8Array> {
  const letters = new Letters(fonts)
  const reaches = new Reaches(letters)
  const names = new PageNames()
  const document = await EngineDocument.create()
  try {
    const pages = findSheets(drawing, reaches).map((sheet) => {
      const pen = new Pen(names)
      const page = document.addPage(document.pageCount, sheet)
      page.content = new TextEncoder().encode(drawSheet(sheet, pen, new Painter(pen, drawing, reaches, letters)))
      // Where some overlap, the last one holds.
      const areas = sheet.parts
        .flatMap((part) => part.areas)
        .filter((area) => !area.ruler.isGuess && factorOf(area) < MOST_TIMES)
        .toSorted((a, b) => rectArea(b.box) - rectArea(a.box))
      if (areas.length > 0) page.dictionary.set('VP', areas.map(toViewport))
      return page
    })
    const resources: PdfInput = document.objects.add({
      Font: await letters.embed(document.objects),
      ExtGState: Object.fromEntries([...names.opacities].map(([value, key]) => [key, { ca: value, CA: value }])),
      XObject: Object.fromEntries(
        [...names.pictures].map(([picture, key]) => [key, embedPixels(document.objects, picture)]),
      ),
      Properties: Object.fromEntries(
        [...names.layers].map(([title, key]) => [key, document.layers.add(title).dictionary]),
      ),
    })
    document.layers.tree = document.layers.groups.map((group) => ({ group, children: [] }))
    for (const { dictionary } of pages) dictionary.assign({ Resources: resources, Type: name('Page') })
    return document.save('full')
  } finally {
    document.close()
  }
}
