import { EngineDocument } from './document'
import { Copier } from './objects/copying'
import type { PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'
import { saveByPdfium } from './pdfium-copy'

/** They have no look at all: a place to click, and a window that opens beside its note. */
const INVISIBLE = ['Link', 'Popup']

/** PDFium's drawing of an annotation as a file with one page, or nothing where it knows none. */
function drawByPdfium(page: EnginePage, annotation: PdfDictionary): Uint8Array<ArrayBuffer> | undefined {
  return page.document.readPage(page, ({ handle }, pdfium) => {
    const { api } = pdfium
    const own = api.EPDFPage_GetAnnotByObjectNumber(handle, annotation.objectNumber ?? 0)
    if (!own) return undefined
    try {
      const isField = annotation.name('Subtype') === 'Widget'
      const isDrawn = isField ? api.EPDFAnnot_GenerateFormFieldAP(own) : api.EPDFAnnot_GenerateAppearance(own)
      const drawing = isDrawn ? api.EPDFAnnot_ExportAppearanceAsDocument(own) : 0
      if (!drawing) return undefined
      try {
        return saveByPdfium(pdfium, drawing)
      } finally {
        api.FPDF_CloseDocument(drawing)
      }
    } finally {
      api.FPDFPage_CloseAnnot(own)
    }
  })
}

/**
 * Some programs leave it to the viewer to draw their annotations. Before these become part of the page they need a look
 * of their own, or they would vanish.
 */
export async function drawBareAnnotations(page: EnginePage): Promise<void> {
  const isBare = (annotation: PdfDictionary) =>
    !normalAppearance(annotation) && !INVISIBLE.includes(annotation.name('Subtype') ?? '')
  if (!page.annotations.some(isBare)) return
  // PDFium finds them by number.
  page.annotations = page.annotations.map((annotation) => page.document.objects.makeIndirect(annotation))
  for (const annotation of page.annotations.filter(isBare)) {
    const file = drawByPdfium(page, annotation)
    if (!file) continue
    const drawing = await EngineDocument.open(file)
    annotation.set('AP', { N: new Copier(drawing.objects, page.document.objects).copy(drawing.page(0).toForm()) })
    drawing.close()
  }
}
