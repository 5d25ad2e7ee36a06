import { extensionForMimeType, mimeTypeForExtension } from '@/core/files/file-types'
import { appConfig } from '@/core/platform/environment'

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

/** The program that the server lacks for what the tool does now, with these files or with those that it asks for */
export function findMissingProgram(tool: string, inputType: string | undefined, isToPdf: boolean): string | undefined {
  const known = inputType === undefined ? tool.replace('convert-', '') : `${extensionForMimeType(inputType)}-to-pdf`
  return appConfig.missingConversions[isToPdf ? known : `pdf-to-${targetOfTool(tool).format}`]
}
