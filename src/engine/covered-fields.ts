import { type EdgeRect, rectsOverlap } from '@/core/geometry/rectangles'
import type { Pdfium } from './loader'
import { ANNOTATION_FLAGS } from './page'

/** An annotation in the order of drawing */
export interface Placed<Item> {
  readonly item: Item
  readonly isField: boolean
  readonly bounds: EdgeRect
}

/** The form fields that something else lies over: it comes later and overlaps them. */
export function findCoveredFields<Item>(placed: readonly Placed<Item>[]): Item[] {
  const covers = placed.flatMap(({ isField, bounds }, order) => (isField ? [] : { order, bounds }))
  const isCovered = ({ isField, bounds }: Placed<Item>, order: number) =>
    isField && covers.some((cover) => cover.order > order && rectsOverlap(cover.bounds, bounds))
  return placed.filter(isCovered).map(({ item }) => item)
}

/** Kinds of annotations, by PDFium's numbers */
const LINK = 2
const POPUP = 16
const FIELD = 20

/** Where PDFium's copy of a page has what, from its first field on, but for links, windows of notes and what is hidden. */
function placedAnnotations(pdfium: Pdfium, page: number): Placed<number>[] {
  const { call } = pdfium
  const count = call.FPDFPage_GetAnnotCount?.(page) ?? 0
  let hasFields = false
  return pdfium.withMemory(16, (memory) =>
    Array.from({ length: count }, (_, index) => index).flatMap((item) => {
      const annotation = call.FPDFPage_GetAnnot?.(page, item)
      if (!annotation) return []
      const kind = call.FPDFAnnot_GetSubtype?.(annotation) ?? 0
      hasFields ||= kind === FIELD
      const isAside = !hasFields || kind === LINK || kind === POPUP
      const isHidden = () => (call.FPDFAnnot_GetFlags?.(annotation) ?? 0) & ANNOTATION_FLAGS.hidden
      const hasPlace = !isAside && !isHidden() && call.FPDFAnnot_GetRect?.(annotation, memory)
      call.FPDFPage_CloseAnnot?.(annotation)
      if (!hasPlace) return []
      const [left = 0, top = 0, right = 0, bottom = 0] = pdfium.floats(memory, 4)
      return { item, isField: kind === FIELD, bounds: { left, top: bottom, right, bottom: top } }
    }),
  )
}

/**
 * PDFium draws form fields above all else, and a filled one hides what was written over it. In its copy of the document,
 * such a field is a stamp: that is drawn when it is its turn.
 */
export function lowerCoveredFields(pdfium: Pdfium, page: number): boolean {
  const covered = findCoveredFields(placedAnnotations(pdfium, page))
  const { api } = pdfium
  for (const index of covered) {
    const annotation = api.FPDFPage_GetAnnot(page, index)
    pdfium.withMemory(12, (text) => {
      pdfium.bytes.set(new Uint8Array(Uint16Array.from('Stamp\0', (letter) => letter.charCodeAt(0)).buffer), text)
      api.FPDFAnnot_SetStringValue(annotation, 'Subtype', text)
    })
    api.FPDFPage_CloseAnnot(annotation)
  }
  return covered.length > 0
}
