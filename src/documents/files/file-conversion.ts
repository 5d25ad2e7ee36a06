import { BadInputError } from '@/core/errors'
import { FILE_MIME_TYPES, PDF_MIME_TYPE, replaceFileExtension } from '@/core/file-types'
import { sdkConvertImageToPdf } from '../worker/pdf-worker-client'

/** A PDF comes back as it is. */
export async function convertFileToPdf(file: File): Promise<File> {
  const type = file.type.toLowerCase()
  if (type === PDF_MIME_TYPE) return file
  if (type.startsWith('image/')) {
    return sdkConvertImageToPdf(file, { title: replaceFileExtension(file.name, { extension: 'pdf' }) })
  }
  const supportedTypes = Object.values(FILE_MIME_TYPES)
  throw new BadInputError('BAD_INPUT_FILE_TYPE', 'Unsupported file type').withData({ type, supportedTypes })
}
