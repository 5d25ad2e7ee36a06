import { inflateRect, type PageBox, pageBoxToRect, rectsOverlap } from '@/core/geometry/rectangles'
import { EngineDocument } from './document'
import { refinePictures } from './edge-pictures'
import { drawBareAnnotations } from './generated-appearances'
import type { Pdfium } from './loader'
import type { EnginePage } from './page'
import { readPageCharacters } from './page-characters'
import { PdfiumCopy } from './pdfium-copy'
import { shareClips } from './shared-clips'
import { dropUnseenPaths } from './unseen-paths'

/** Beyond every page */
const FAR = 1e6
/** Half the side of what is taken out of a letter's middle, so that its neighbours stay */
const SPOT = 0.05
/** Letters reach a little beyond their boxes, and pixels on the edge are kept whole. */
const OVERHANG = 1

const overlaps = (a: PageBox, b: PageBox): boolean => rectsOverlap(pageBoxToRect(a), pageBoxToRect(b))
const contains = (outer: PageBox, { left, top, right, bottom }: PageBox): boolean =>
  left >= outer.left && right <= outer.right && bottom >= outer.bottom && top <= outer.top

const around = ({ left, top, right, bottom }: PageBox): PageBox[] => [
  { left: -FAR, top: FAR, right: left, bottom: -FAR },
  { left: right, top: FAR, right: FAR, bottom: -FAR },
  { left: -FAR, top: FAR, right: FAR, bottom: top },
  { left: -FAR, top: bottom, right: FAR, bottom: -FAR },
]

const union = (a: PageBox, b: PageBox): PageBox => ({
  left: Math.min(a.left, b.left),
  top: Math.max(a.top, b.top),
  right: Math.max(a.right, b.right),
  bottom: Math.min(a.bottom, b.bottom),
})

/**
 * Letters on the edge are kept whole, for half of them is seen, and so are thick lines, which `reach` surrounds; letters
 * beside either go one by one.
 */
function findWhatGoes(page: EnginePage, box: PageBox, reach: PageBox): { areas: PageBox[]; letters: PageBox[] } {
  const letters = readPageCharacters(page).flatMap((letter) => (letter.isGenerated ? [] : [letter.box]))
  const onEdge = letters.filter((letter) => overlaps(letter, box) && !contains(box, letter))
  const kept = onEdge.reduce(union, reach)
  const wide = {
    left: kept.left - OVERHANG,
    top: kept.top + OVERHANG,
    right: kept.right + OVERHANG,
    bottom: kept.bottom - OVERHANG,
  }
  return { areas: around(wide), letters: letters.filter((letter) => !overlaps(letter, box) && overlaps(letter, wide)) }
}

const spotOf = ({ left, top, right, bottom }: PageBox): PageBox => {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  return { left: x - SPOT, top: y + SPOT, right: x + SPOT, bottom: y - SPOT }
}

/** All at once, for PDFium writes every form anew each time. */
function takeOut(pdfium: Pdfium, page: number, { areas, letters }: ReturnType<typeof findWhatGoes>): void {
  const goes = [...areas, ...letters.map(spotOf)]
  const corners = goes.flatMap(({ left, top, right, bottom }) => [left, top, right, top, left, bottom, right, bottom])
  pdfium.withMemory(corners.length * 4, (memory) => {
    pdfium.floats(memory, corners.length).set(corners)
    pdfium.api.EPDFText_RedactInQuads(page, memory, goes.length, true, false)
  })
  pdfium.api.FPDFPage_GenerateContent(page)
}

/** Markups on the edge become part of the drawing, of which the rest can go. */
async function cutAnnotations(page: EnginePage, box: PageBox): Promise<void> {
  const placed = page.annotations.flatMap((annotation) => {
    const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = annotation.numbers('Rect') ?? []
    const rect = { left: Math.min(x1, x2), top: Math.max(y1, y2), right: Math.max(x1, x2), bottom: Math.min(y1, y2) }
    return overlaps(rect, box) ? [{ annotation, isWhole: contains(box, rect) }] : []
  })
  page.annotations = placed.map(({ annotation }) => annotation)
  await drawBareAnnotations(page)
  page.flatten(page.annotations.filter((_, index) => !placed[index]?.isWhole))
}

/** A document of its own that has a region of a page, and nothing of what lies around it. */
export async function cutOut(page: EnginePage, box: PageBox): Promise<EngineDocument> {
  const extract = await page.document.extractPage(page)
  const whole = extract.page(0)
  for (const key of ['Thumb', 'PieceInfo', 'Metadata', 'StructParents']) whole.dictionary.remove(key)
  await cutAnnotations(whole, box)
  // PDFium takes out one thing at a time, each from a list of all.
  const { left, top, right, bottom } = dropUnseenPaths(whole, inflateRect(pageBoxToRect(box), OVERHANG))
  await refinePictures(whole, pageBoxToRect(box))
  const goes = findWhatGoes(whole, box, { left, top: bottom, right, bottom: top })
  const copy = PdfiumCopy.open(extract.save())
  try {
    copy.change(0, (handle, pdfium) => takeOut(pdfium, handle, goes))
    const cut = await EngineDocument.open(copy.save())
    // What nothing leads to any more stays behind.
    const result = await cut.extractPage(cut.page(0))
    result.id = page.document.id
    const cutPage = result.page(0)
    cutPage.mediaBox = box
    cutPage.cropBox = box
    shareClips(cutPage)
    cut.close()
    return result
  } finally {
    copy.close()
    extract.close()
  }
}
