import { EngineDocument } from './document'
import { Copier } from './objects/copying'
import { name, type PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'
import { entriesOf } from './page-resources'
import { saveByPdfium } from './pdfium-copy'
import { readPlainLook } from './plain-looks'

/**
 * What an annotation is drawn as: operators of our own, PDFium's drawing as a file with one page, or nothing where
 * nobody knows any.
 */
function draw(page: EnginePage, annotation: PdfDictionary): string | Uint8Array<ArrayBuffer> | undefined {
  return page.document.readPage(page, ({ handle, settleAnnotations }, pdfium) => {
    settleAnnotations()
    const { api } = pdfium
    const own = api.EPDFPage_GetAnnotByObjectNumber(handle, annotation.objectNumber ?? 0)
    if (!own) return undefined
    try {
      const plain = readPlainLook(pdfium, own)
      if (plain) return plain
      const isField = annotation.name('Subtype') === 'Widget'
      // Settled fields have the look that the page shows.
      const isDrawn = isField
        ? api.FPDFAnnot_HasKey(own, 'AP') || api.EPDFAnnot_GenerateFormFieldAP(own)
        : api.EPDFAnnot_GenerateAppearance(own)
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

/** The operators as a form that stands by itself, in the annotation's own place. */
function toForm({ document }: EnginePage, annotation: PdfDictionary, operators: string): PdfDictionary {
  const opacity = annotation.number('CA') ?? 1
  const font = {
    Type: name('Font'),
    Subtype: name('Type1'),
    BaseFont: name('Helvetica'),
    Encoding: name('WinAnsiEncoding'),
  }
  return document.objects.addStream(
    {
      Type: name('XObject'),
      Subtype: name('Form'),
      BBox: annotation.numbers('Rect'),
      Resources: { Font: { Helv: font }, ExtGState: { GS: { CA: opacity, ca: opacity } } },
    },
    new TextEncoder().encode(operators),
  )
}

/** The field's own entry, or that of the fields above it. */
function fieldType(field: PdfDictionary | undefined, depth = 0): string | undefined {
  return field && depth < 50 ? (field.name('FT') ?? fieldType(field.dictionary('Parent'), depth + 1)) : undefined
}

/**
 * Some programs leave it to the viewer to draw their annotations. Before these become part of the page they need a look
 * of their own, or they would vanish.
 */
export async function drawBareAnnotations(page: EnginePage): Promise<void> {
  const isFormUndrawn = page.document.objects.catalog.dictionary('AcroForm')?.boolean('NeedAppearances') === true
  const isBare = (annotation: PdfDictionary) => {
    const kind = annotation.name('Subtype')
    // What was filled in is newer than the look of its field, if that has any.
    if (isFormUndrawn && kind === 'Widget') return fieldType(annotation) !== 'Sig'
    // A popup is a window that opens beside its note.
    return !normalAppearance(annotation) && kind !== 'Popup'
  }
  if (!page.annotations.some(isBare)) return
  // PDFium finds them by number.
  page.annotations = page.annotations.map((annotation) => page.document.objects.makeIndirect(annotation))
  // All before the first is changed: PDFium would have to read the page anew after each.
  const drawAll = () =>
    page.annotations.filter(isBare).map((annotation) => [annotation, draw(page, annotation)] as const)
  let drawings = drawAll()
  const missingFonts = page.document.readPage(page, (open) => open.missingFonts)
  if (missingFonts.areAny && (await missingFonts.fetch())) drawings = drawAll()
  for (const [annotation, drawn] of drawings) {
    if (!drawn) continue
    if (typeof drawn === 'string') {
      annotation.set('AP', { N: toForm(page, annotation, drawn) })
      continue
    }
    const drawing = await EngineDocument.open(drawn)
    const sheet = drawing.page(0)
    // A turned field has a turned form, which the sheet cuts off.
    const [form] = annotation.name('Subtype') === 'Widget' ? entriesOf(sheet.resources, 'XObject') : []
    annotation.set('AP', { N: new Copier(drawing.objects, page.document.objects).copy(form ?? sheet.toForm()) })
    drawing.close()
  }
}
