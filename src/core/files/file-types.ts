export const PDF_MIME_TYPE = 'application/pdf'
const WORD_MIME_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** By extension. Where a type has several, the first one names new files. */
const IMAGE_MIME_TYPES = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  tif: 'image/tiff',
  tiff: 'image/tiff',
  bmp: 'image/bmp',
  gif: 'image/gif',
} as const

export const FILE_MIME_TYPES = {
  pdf: PDF_MIME_TYPE,
  pdfa: PDF_MIME_TYPE,
  ...IMAGE_MIME_TYPES,
  txt: 'text/plain',
  rtf: 'text/rtf',
  html: 'text/html',
  doc: 'application/msword',
  docx: WORD_MIME_TYPE,
  word: WORD_MIME_TYPE,
  dwg: 'application/acad',
  csv: 'text/csv',
} as const

export type FileExtension = keyof typeof FILE_MIME_TYPES

export const IMAGE_MIME_LIST: readonly string[] = Object.values(IMAGE_MIME_TYPES)
export const IMAGE_EXTENSIONS: readonly string[] = Object.keys(IMAGE_MIME_TYPES)
export const FILE_EXTENSIONS: readonly string[] = Object.keys(FILE_MIME_TYPES)
export const PDF_AND_IMAGE_MIME_LIST: readonly string[] = [PDF_MIME_TYPE, ...IMAGE_MIME_LIST]
export const PDF_AND_IMAGE_ACCEPT = PDF_AND_IMAGE_MIME_LIST.join(',')
export const PDF_AND_IMAGE_EXTENSIONS: readonly string[] = ['pdf', ...IMAGE_EXTENSIONS].map((name) => `.${name}`)

export const isImageMimeType = (mimeType: string) => IMAGE_MIME_LIST.includes(mimeType)

export const extensionForMimeType = (mimeType: string): string | undefined =>
  Object.entries(FILE_MIME_TYPES).find(([, type]) => type === mimeType)?.[0]

export const mimeTypeForExtension = (extension: string): string | undefined =>
  Object.hasOwn(FILE_MIME_TYPES, extension) ? FILE_MIME_TYPES[extension as FileExtension] : undefined

/** In lower case; empty for a name without one. */
export function getFileExtension(name: string) {
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}

/**
 * The type of a file by its name first: systems call the same kind by different types, or by none. One knows "plan.dwg" as
 * a picture.
 */
export const knownMimeType = ({ name, type }: Pick<File, 'name' | 'type'>): string =>
  mimeTypeForExtension(getFileExtension(name)) ?? type.toLowerCase()

/** The same file, called by the type that this application knows it by. */
export function withKnownType(file: File): File {
  const type = knownMimeType(file)
  return type === file.type ? file : new File([file], file.name, { type, lastModified: file.lastModified })
}

export const stripKnownExtension = (name: string) =>
  FILE_EXTENSIONS.includes(getFileExtension(name)) ? name.slice(0, name.lastIndexOf('.')) : name

export function replaceFileExtension(
  name: string,
  options: { readonly extension: string | undefined } | { readonly mimeType: string },
) {
  const extension = 'extension' in options ? options.extension : extensionForMimeType(options.mimeType)
  if (!extension) return name
  return `${name.replace(/\.[a-z0-9]+$/i, '')}.${extension === 'pdfa' ? 'pdf' : extension}`
}

/** How the content of pictures begins */
const PICTURE_STARTS: Readonly<Record<string, string>> = {
  '\x89PNG': IMAGE_MIME_TYPES.png,
  '\xff\xd8\xff': IMAGE_MIME_TYPES.jpg,
  'II*\0': IMAGE_MIME_TYPES.tif,
  'MM\0*': IMAGE_MIME_TYPES.tif,
  GIF8: IMAGE_MIME_TYPES.gif,
  BM: IMAGE_MIME_TYPES.bmp,
}

/** What a file is by its content, else by its name: systems that don't know a kind of file leave its type empty. */
export async function findFileType(file: File): Promise<string> {
  // The header of a PDF may stand behind rubbish.
  const bytes = new Uint8Array(await file.slice(0, 1024).arrayBuffer())
  // A byte is a letter; the decoder that browsers call "latin1" knows it better.
  const start = String.fromCharCode(...bytes)
  if (start.includes('%PDF-')) return PDF_MIME_TYPE
  const picture = Object.keys(PICTURE_STARTS).find((mark) => start.startsWith(mark))
  return (picture && PICTURE_STARTS[picture]) || file.type || mimeTypeForExtension(getFileExtension(file.name)) || ''
}

/** "Report.pdf" becomes "Report-compressed.pdf". */
export function appendFileNameSuffix(name: string, suffix: string) {
  const dot = name.lastIndexOf('.')
  return `${stripKnownExtension(name)}-${suffix}${dot < 0 ? '' : name.slice(dot)}`
}
