import { mimeTypeForExtension } from '@/core/files/file-types'

export type ConversionCategory = 'image' | 'document'

/** What a PDF can become, with the first of its tools that an address may name */
export const FORMATS: Readonly<Record<ConversionCategory, readonly string[]>> = {
  image: ['jpg', 'jpeg', 'png', 'gif', 'tif', 'tiff', 'bmp'],
  document: ['docx', 'rtf', 'txt', 'html', 'pdfa'],
}

export const CATEGORY_LABELS: Readonly<Record<ConversionCategory, string>> = { image: 'Image', document: 'Document' }

export interface Target {
  readonly category: ConversionCategory
  readonly format: string
}

export const toolForFormat = (format: string): string => `convert-pdf-to-${format}`

/** What the tool of that name makes of a PDF */
export function targetOfTool(name: string): Target {
  const format = name.replace('convert-pdf-to-', '')
  if (FORMATS.image.includes(format)) return { category: 'image', format }
  return { category: 'document', format: FORMATS.document.includes(format) ? format : 'docx' }
}

export const isToPdfTool = (name: string): boolean => name !== 'convert-to-pdf' && name.endsWith('-to-pdf')

export const mimeTypeOfFormat = (format: string): string | undefined => mimeTypeForExtension(format)
