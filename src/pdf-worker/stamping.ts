import { UnexpectedError } from '@/core/errors'
import { composeMatrices, type Matrix2D, rotationMatrix, translationFromPoint } from '@/core/geometry/matrices'
import { pathCommands } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { placeArtifact, tilePositions, watermarkAngle } from '@/core/geometry/stamp-placement'
import { type NumberStyle, pageNumberLabel } from '@/core/text/page-labels'
import { parsePageRanges } from '@/core/text/page-ranges'
import { renderPageTemplate } from '@/core/text/templates'
import { ContentBuilder } from '@/engine/content-builder'
import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type {
  HeaderFooterParams,
  PageNumberParams,
  StampFont,
  StampMargins,
  TitledFile,
  WatermarkParams,
} from './contract'
import { embedPicture } from './embedded-pictures'
import { reworkFile } from './generators'
import { StampTexts } from './stamp-text'

// ---- pages ----

/** A page as it is seen: stamps stand upright on it, whichever way the page itself is turned. */
interface Sheet {
  readonly width: number
  readonly height: number
  /** From the sheet, whose origin is its lower left corner, onto the page. */
  readonly matrix: Matrix2D
}

function sheetOf(page: EnginePage): Sheet {
  const { left, top, right, bottom } = page.cropBox
  const [width, height] = [right - left, top - bottom]
  if (page.rotation === 90) return { width: height, height: width, matrix: [0, 1, -1, 0, width + left, bottom] }
  if (page.rotation === 180) return { width, height, matrix: [-1, 0, 0, -1, width + left, height + bottom] }
  if (page.rotation === 270) return { width: height, height: width, matrix: [0, -1, 1, 0, left, height + bottom] }
  return { width, height, matrix: [1, 0, 0, 1, left, bottom] }
}

/** Marked as what it is, so that readers leave it out when they read the page aloud or take its text. */
function stampArtifact(
  page: EnginePage,
  form: PdfDictionary,
  kind: 'Header' | 'Footer' | 'Watermark',
  isBeneath = false,
) {
  const key = page.addResource('XObject', form)
  const mark = `/Artifact <</Type /Pagination /Subtype /${kind}>> BDC`
  page.addContent(`${mark}\n/${key} Do\nEMC`, isBeneath ? 'beneath' : 'above')
}

/** Page numbers from 1. */
const selectPages = ({ pageCount }: EngineDocument, range: string): number[] =>
  range === 'all' ? Array.from({ length: pageCount }, (_, index) => index + 1) : parsePageRanges(range, pageCount)

/** One page that can't be stamped doesn't keep the others from being tried; the report then names them all. */
function stampPages(
  document: EngineDocument,
  pageNumbers: readonly number[],
  what: string,
  stamp: (page: EnginePage, pageNumber: number, place: number) => void,
) {
  const failures: { pageNum: number; error: unknown }[] = []
  for (const [place, pageNum] of pageNumbers.entries()) {
    try {
      stamp(document.page(pageNum - 1), pageNum, place)
    } catch (error) {
      failures.push({ pageNum, error })
    }
  }
  if (!failures.length) return
  throw new UnexpectedError(`Failed to apply ${what} to some pages`)
    .withData({ pages: failures.map(({ pageNum, error }) => ({ pageNum, message: String(error) })) })
    .withCause(failures[0]?.error)
    .captureInSentry()
}

const BLACK = '#000000'

const marginsOf = ({ marginTop, marginBottom, marginLeft, marginRight }: StampMargins) => ({
  marginTopPt: marginTop,
  marginBottomPt: marginBottom,
  marginLeftPt: marginLeft,
  marginRightPt: marginRight,
})

const onSheet = ({ width, height }: Sheet) => ({ pageLeft: 0, pageBottom: 0, pageWidth: width, pageHeight: height })

/** Pages that look alike share one form: a watermark on a thousand pages is stored once. */
function formCache(document: EngineDocument) {
  const forms = new Map<string, PdfDictionary>()
  return ({ width, height, matrix }: Sheet, content: string, draw: (drawing: ContentBuilder) => void) => {
    const key = JSON.stringify([width, height, matrix, content])
    const known = forms.get(key)
    if (known) return known
    const drawing = new ContentBuilder(document.objects)
    draw(drawing)
    const form = drawing.toForm({ left: 0, top: 0, right: width, bottom: height }, matrix)
    forms.set(key, form)
    return form
  }
}

// ---- lines of text ----

interface StampedLine {
  readonly text: string
  readonly position: string
  /** The text whose width decides where the line begins. */
  readonly measuredBy: string
}

type LineParams = StampFont & StampMargins & { readonly pageRangeStr: string }

/** `linesOf` gets each page's number and its place among the selected ones. */
async function stampLines(
  document: EngineDocument,
  params: LineParams,
  what: string,
  linesOf: (pageNumber: number, place: number) => readonly StampedLine[],
) {
  const { fontSize: size, color: fill = BLACK } = params
  const pageNumbers = selectPages(document, params.pageRangeStr)
  const lines = pageNumbers.map(linesOf)
  const texts = await StampTexts.prepare(
    document,
    params,
    lines.flat().map(({ text }) => text),
  )
  const formFor = formCache(document)
  stampPages(document, pageNumbers, what, (page, _, place) => {
    const sheet = sheetOf(page)
    for (const { text, position, measuredBy } of lines[place] ?? []) {
      const box = { textWidth: texts.width(measuredBy, size), textHeight: texts.height(size) }
      const at = placeArtifact({ position, ...marginsOf(params), ...onSheet(sheet), ...box })
      const form = formFor(sheet, `${position} ${text}`, (drawing) =>
        texts.draw(drawing, text, { size, fill }, translationFromPoint(at)),
      )
      stampArtifact(page, form, position.startsWith('top-') ? 'Header' : 'Footer')
    }
  })
}

export const createDocumentWithPageNumbers = ({
  params,
  ...input
}: TitledFile & { params: PageNumberParams }): Promise<File> =>
  reworkFile(input, (document) => {
    const { position, startAt, batesStartNumber = '000001', batesPrefix = '', batesSuffix = '' } = params
    const numbering = {
      ...params,
      numberStyle: params.numberStyle as NumberStyle | 'bates',
      batesStartNumber: `${startAt}`.padStart(batesStartNumber.length, '0'),
      batesPrefix,
      batesSuffix,
    }
    const labelAt = (place: number) => pageNumberLabel(numbering, place, document.pageCount)
    // All begin where the first one does, so that they don't jump from page to page.
    const measuredBy = labelAt(0)
    return stampLines(document, params, 'page numbering', (_, place) => [
      { text: labelAt(place), position, measuredBy },
    ])
  })

export const createDocumentWithHeaderFooter = ({
  params,
  ...input
}: TitledFile & { params: HeaderFooterParams }): Promise<File> =>
  reworkFile(input, (document) =>
    stampLines(document, params, 'header/footer', (pageNumber) =>
      params.cells
        .map(({ text, position }) => ({ position, text: renderPageTemplate(text, pageNumber, document.pageCount) }))
        .filter(({ text }) => text)
        .map((line) => ({ ...line, measuredBy: line.text })),
    ),
  )

// ---- watermarks ----

interface Mark {
  readonly width: number
  readonly height: number
  /** Between the copies of a mosaic. */
  readonly gap: number
  /** The matrix leads from the mark's lower left corner onto the sheet. */
  readonly draw: (drawing: ContentBuilder, matrix: Matrix2D) => void
}

async function textMark(document: EngineDocument, params: WatermarkParams): Promise<(sheet: Sheet) => Mark> {
  const { text = '', fontSize = 48, color: fill = BLACK, opacity, underline, scalePercent } = params
  const texts = await StampTexts.prepare(document, params, [text])
  return (sheet) => {
    const width = texts.width(text, fontSize)
    const size = scalePercent && width > 0 ? (fontSize * sheet.width * scalePercent) / 100 / width : fontSize
    const end = texts.width(text, size)
    const line = [pathCommands.M(0, -0.25 * size), pathCommands.L(end, -0.25 * size)]
    const lineStyle = { stroke: fill, strokeWidth: Math.max(1, 0.04 * size), strokeOpacity: opacity }
    return {
      width: end,
      height: size,
      gap: 2 * size,
      draw(drawing, matrix) {
        texts.draw(drawing, text, { size, fill, fillOpacity: opacity }, matrix)
        if (underline) drawing.path(line, lineStyle, matrix)
      },
    }
  }
}

async function pictureMark(
  document: EngineDocument,
  file: File,
  { scalePercent, opacity }: WatermarkParams,
): Promise<(sheet: Sheet) => Mark> {
  const picture = await embedPicture(document.objects, file)
  const [pixelWidth = 1, pixelHeight = 1] = [picture.number('Width'), picture.number('Height')]
  return (sheet) => {
    const width = scalePercent ? (sheet.width * scalePercent) / 100 : Math.min(pixelWidth, sheet.width / 2)
    const height = (width * pixelHeight) / pixelWidth
    return {
      width,
      height,
      gap: 24,
      draw: (drawing, matrix) =>
        drawing.picture(picture, composeMatrices([width, 0, 0, height, 0, 0], matrix), opacity),
    }
  }
}

const WATERMARK_MARGIN = 24

function placesOf({ width, height, gap }: Mark, sheet: Sheet, { mosaic, position }: WatermarkParams): readonly Point[] {
  if (mosaic) return tilePositions(0, 0, sheet.width, sheet.height, width, height, gap)
  const margin = WATERMARK_MARGIN
  const margins = marginsOf({ marginTop: margin, marginBottom: margin, marginLeft: margin, marginRight: margin })
  return [placeArtifact({ position, ...margins, ...onSheet(sheet), textWidth: width, textHeight: height })]
}

export const createDocumentWithWatermark = ({
  params,
  ...input
}: TitledFile & { params: WatermarkParams }): Promise<File> =>
  reworkFile(input, async (document) => {
    const { imageFile, rotation, customRotation = 0, placement } = params
    const markFor = imageFile ? await pictureMark(document, imageFile, params) : await textMark(document, params)
    const formFor = formCache(document)
    stampPages(document, selectPages(document, params.pageRangeStr), 'watermark', (page) => {
      const sheet = sheetOf(page)
      const form = formFor(sheet, '', (drawing) => {
        const mark = markFor(sheet)
        const angle = watermarkAngle(rotation, customRotation, sheet.width, sheet.height)
        const turn = rotationMatrix(angle, { x: mark.width / 2, y: mark.height / 2 })
        for (const at of placesOf(mark, sheet, params)) {
          mark.draw(drawing, composeMatrices(turn, translationFromPoint(at)))
        }
      })
      stampArtifact(page, form, 'Watermark', placement !== 'above')
    })
  })
