import { FILE_EXTENSIONS, IMAGE_EXTENSIONS, mimeTypeForExtension } from '@/core/files/file-types'
import { appConfig } from '@/core/platform/environment'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { KindIcon } from './result-panel/kind-icon'

export interface PdfTool {
  readonly title: string
  /** Extensions, in the order in which they are named to the user */
  readonly accept: readonly string[]
  readonly multiple: boolean
  /** The pictogram of the tool, or the kind of file that it is about */
  readonly icon: IconDefinition | string
}

const PDF = ['pdf']
const { compress, flatten, view, number, verticalAlignTop, stamp, merge, split, rotate, trash, extractPages, convert } =
  {
    ...ICON_DEFINITIONS,
    extractPages: ICON_DEFINITIONS.pagesAlt,
    split: ICON_DEFINITIONS.splitAlt,
  }

/** Where no server can do it, nobody is asked for such a file. */
const CONVERTIBLE = FILE_EXTENSIONS.filter((kind) => !appConfig.missingConversions[`${kind}-to-pdf`])

const onPdfs = (title: string, icon: PdfTool['icon']): PdfTool => ({ title, icon, accept: PDF, multiple: true })
const toPdf = (kind: string, accept: readonly string[]): PdfTool => ({
  ...{ title: `${kind.toUpperCase()} to PDF`, icon: kind },
  ...{ accept, multiple: true },
})
const fromPdf = (kind: string, name = kind.toUpperCase()): PdfTool => onPdfs(`PDF to ${name}`, kind)

const compressTool = onPdfs('Compress PDFs', compress)
const flattenTool = onPdfs('Flatten PDFs', flatten)
const mergeTool = onPdfs('Merge PDFs', merge)
const rotateTool = onPdfs('Rotate PDF pages', rotate)
const deleteTool = onPdfs('Delete PDF pages', trash)
const splitTool = onPdfs('Split PDFs', split)
const extractTool = onPdfs('Extract PDF pages', extractPages)

/** Every tool by the name that it has in addresses. Some have two. */
export const PDF_TOOLS: Readonly<Record<string, PdfTool>> = {
  'compress-pdf': compressTool,
  'compress-pdfs': compressTool,
  'flatten-pdf': flattenTool,
  'flatten-pdfs': flattenTool,
  'pdf-viewer-online': { title: 'View / Markup', icon: view, accept: PDF, multiple: false },
  'convert-to-pdf': { title: 'Conversion', icon: convert, accept: CONVERTIBLE, multiple: true },
  ...Object.fromEntries(
    ['jpg', 'jpeg', 'tif', 'tiff', 'bmp', 'gif', 'png'].map((kind) => [
      `convert-${kind}-to-pdf`,
      toPdf(kind, IMAGE_EXTENSIONS),
    ]),
  ),
  'convert-doc-to-pdf': toPdf('doc', ['doc', 'docx']),
  'convert-docx-to-pdf': toPdf('docx', ['docx', 'doc']),
  'convert-word-to-pdf': toPdf('word', ['doc', 'docx']),
  'convert-rtf-to-pdf': toPdf('rtf', ['rtf']),
  'convert-txt-to-pdf': toPdf('txt', ['txt']),
  'convert-html-to-pdf': toPdf('html', ['html']),
  ...Object.fromEntries(
    ['jpg', 'jpeg', 'tif', 'tiff', 'bmp', 'gif', 'png', 'docx', 'word', 'rtf', 'txt', 'html'].map((kind) => [
      `convert-pdf-to-${kind}`,
      fromPdf(kind),
    ]),
  ),
  'convert-pdf-to-pdfa': fromPdf('pdfa', 'PDF/A'),
  'convert-dwg-to-pdf': toPdf('dwg', ['dwg']),
  'add-page-numbers': onPdfs('Add Page Numbers', number),
  'add-header-footer': onPdfs('Add Header & Footer', verticalAlignTop),
  'watermark-pdf': onPdfs('Add Watermark', stamp),
  merge: mergeTool,
  'merge-pdfs': mergeTool,
  rotate: rotateTool,
  'rotate-pages': rotateTool,
  delete: deleteTool,
  'delete-pages': deleteTool,
  split: splitTool,
  'split-pdf': splitTool,
  extract: extractTool,
  'extract-pdfs': extractTool,
}

export const findPdfTool = (name: string): PdfTool | undefined =>
  Object.hasOwn(PDF_TOOLS, name) ? PDF_TOOLS[name] : undefined

/** For inputs and drop zones. Systems know some files by their extension only. */
export const toAcceptAttribute = (accept: readonly string[]): string =>
  [
    ...new Set([...accept.map((name) => mimeTypeForExtension(name) ?? name), ...accept.map((name) => `.${name}`)]),
  ].join()

interface ToolIconProps {
  readonly icon: PdfTool['icon']
  readonly size?: number
}

export const ToolIcon = ({ icon, size = 24 }: ToolIconProps) =>
  typeof icon === 'string' ? <KindIcon kind={icon} size={size} /> : <QlIcon icon={icon} width={size * 0.75} />

interface ToolSection {
  readonly title: string
  readonly tools: readonly string[]
}

const conversions = (title: string, kinds: readonly string[], toName: (kind: string) => string): ToolSection => ({
  title,
  tools: kinds.map(toName),
})

/** The tool picker's groups by column */
export const PDF_TOOL_SECTIONS = {
  build: { title: 'Build', tools: ['merge-pdfs', 'split-pdf', 'extract-pdfs', 'rotate-pages', 'delete-pages'] },
  edit: {
    title: 'View and Edit',
    tools: ['flatten-pdfs', 'pdf-viewer-online', 'add-page-numbers', 'add-header-footer', 'watermark-pdf'],
  },
  compress: { title: 'Compress', tools: ['compress-pdfs'] },
  fromDocument: conversions(
    'Convert document to PDF',
    ['word', 'docx', 'rtf', 'txt', 'html'],
    (kind) => `convert-${kind}-to-pdf`,
  ),
  toDocument: conversions(
    'Convert PDF to document',
    ['word', 'docx', 'rtf', 'txt', 'html', 'pdfa'],
    (kind) => `convert-pdf-to-${kind}`,
  ),
  toImage: conversions(
    'Convert PDF to image',
    ['jpg', 'png', 'bmp', 'gif', 'tiff'],
    (kind) => `convert-pdf-to-${kind}`,
  ),
  fromImage: conversions(
    'Convert image to PDF',
    ['jpg', 'png', 'bmp', 'gif', 'tiff'],
    (kind) => `convert-${kind}-to-pdf`,
  ),
} as const satisfies Record<string, ToolSection>
