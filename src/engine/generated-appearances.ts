import { EngineDocument } from './document'
import type { Pdfium } from './loader'
import { Copier } from './objects/copying'
import { name, type PdfDictionary } from './objects/values'
import { type EnginePage, normalAppearance } from './page'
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
      const drawing = api.EPDFAnnot_GenerateAppearance(own) ? api.EPDFAnnot_ExportAppearanceAsDocument(own) : 0
      return drawing ? takeDrawing(pdfium, drawing) : undefined
    } finally {
      api.FPDFPage_CloseAnnot(own)
    }
  })
}

function takeDrawing(pdfium: Pdfium, drawing: number): Uint8Array<ArrayBuffer> {
  try {
    return saveByPdfium(pdfium, drawing)
  } finally {
    pdfium.api.FPDF_CloseDocument(drawing)
  }
}

const NORMAL = 0

interface DrawnFields {
  readonly fields: readonly PdfDictionary[]
  /** One page that shows them all, in their order */
  readonly file: Uint8Array<ArrayBuffer>
}

/** The looks that the page shows of its form fields. One file has them all, for each brings the fonts of the form. */
function drawFields(page: EnginePage, fields: readonly PdfDictionary[]): DrawnFields[] {
  return page.document.readPage(page, ({ handle, settleAnnotations }, pdfium) => {
    settleAnnotations()
    const { api } = pdfium
    const found = fields.map((field) => ({
      field,
      own: api.EPDFPage_GetAnnotByObjectNumber(handle, field.objectNumber ?? 0),
    }))
    const drawn = found.filter(
      ({ own }) =>
        own &&
        (api.FPDFAnnot_HasKey(own, 'AP') || api.EPDFAnnot_GenerateFormFieldAP(own)) &&
        api.EPDFAnnot_HasAppearanceStream(own, NORMAL),
    )
    const take = (some: typeof drawn): DrawnFields[] => {
      const drawing = pdfium.withMemory(some.length * 4, (list) => {
        pdfium.integers(list, some.length).set(some.map(({ own }) => own))
        return api.EPDFAnnot_ExportMultipleAppearancesAsDocument(list, some.length)
      })
      if (drawing) return [{ fields: some.map(({ field }) => field), file: takeDrawing(pdfium, drawing) }]
      // One that can't be drawn, such as a field without any size, would keep all others from it.
      return some.length > 1 ? some.flatMap((each) => take([each])) : []
    }
    try {
      return drawn.length ? take(drawn) : []
    } finally {
      for (const { own } of found) if (own) api.FPDFPage_CloseAnnot(own)
    }
  })
}

const latin1 = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes)

/** Fonts of the form are in the document already. Some files also give each field the pictures of all pages. */
function leaveOutKnown(copier: Copier, look: PdfDictionary, own: PdfDictionary | undefined) {
  const resources = look.dictionary('Resources')
  const fonts = resources?.dictionary('Font')
  if (!latin1(look.data()).includes(' Do')) resources?.remove('XObject')
  for (const key of fonts?.keys() ?? []) {
    const [font, twin] = [fonts, own].map((list) => list?.dictionary(key))
    if (font && twin && font.name('BaseFont') === twin.name('BaseFont')) copier.link(font, twin)
  }
}

/** PDFium ends the look of a list that unfolds with the button for that, which is of no use on paper. */
function leaveOutButton(look: PdfDictionary) {
  const data = look.data()
  const start = latin1(data).search(/q\n0\.862745 0\.862745 0\.862745 rg\n\S+ \S+ 13 \S+ re\nf\nQ\n/)
  if (start >= 0) look.setData(data.slice(0, start))
}

async function giveLooks({ document: { objects } }: EnginePage, { fields, file }: DrawnFields): Promise<void> {
  const drawing = await EngineDocument.open(file)
  const sheet = drawing.page(0)
  const forms = sheet.resources?.dictionary('XObject')
  const shown = [...latin1(sheet.content).matchAll(/\/(\w+) Do\b/g)]
  const copier = new Copier(drawing.objects, objects)
  const fonts = objects.catalog.dictionary('AcroForm')?.dictionary('DR')?.dictionary('Font')
  for (const [index, field] of fields.entries()) {
    const form = forms?.dictionary(shown[index]?.[1] ?? '')
    if (!form || shown.length !== fields.length) continue
    leaveOutKnown(copier, form, fonts)
    leaveOutButton(form)
    const look = copier.copy(form)
    // Boxes to tick have a look for each state.
    const state = field.name('AS')
    field.set('AP', { N: state ? { [state]: look } : look })
  }
  drawing.close()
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

/** The field itself, or the one above it that has such an entry for it. Damaged files have fields that belong to themselves. */
export function ownerOf(field: PdfDictionary | undefined, key: string, depth = 0): PdfDictionary | undefined {
  if (!field || field.has(key)) return field
  return depth < 50 ? ownerOf(field.dictionary('Parent'), key, depth + 1) : undefined
}

export const fieldType = (field: PdfDictionary): string | undefined => ownerOf(field, 'FT')?.name('FT')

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
  const isField = (annotation: PdfDictionary) => annotation.name('Subtype') === 'Widget'
  // All before the first is changed: PDFium would have to read the page anew after each.
  const drawAll = () => {
    const bare = page.annotations.filter(isBare)
    const others = bare.filter((annotation) => !isField(annotation))
    return {
      fields: drawFields(page, bare.filter(isField)),
      others: others.map((annotation) => [annotation, draw(page, annotation)] as const),
    }
  }
  let drawings = drawAll()
  const missingFonts = page.document.readPage(page, (open) => open.missingFonts)
  if (missingFonts.areAny && (await missingFonts.fetch())) drawings = drawAll()
  for (const drawn of drawings.fields) await giveLooks(page, drawn)
  for (const [annotation, drawn] of drawings.others) {
    if (!drawn) continue
    if (typeof drawn === 'string') {
      annotation.set('AP', { N: toForm(page, annotation, drawn) })
      continue
    }
    const drawing = await EngineDocument.open(drawn)
    annotation.set('AP', { N: new Copier(drawing.objects, page.document.objects).copy(drawing.page(0).toForm()) })
    drawing.close()
  }
}
