import { BadInputError, HttpError, LimitReachedError, UnexpectedError } from '@/core/errors'
import {
  extensionForMimeType,
  FILE_MIME_TYPES,
  knownMimeType,
  mimeTypeForExtension,
  PDF_MIME_TYPE,
  replaceFileExtension,
  withKnownType,
} from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { documentConversionPath, documentPublicConversionPath } from '@/services/endpoints'
import { assertServer, authorizationHeader, CORRELATION_HEADER, correlationHeader } from '@/services/http-client'
import { serverErrorsOf } from '@/services/refusals'
import { buildUploadForm, toUploadError, xhrUpload } from '@/services/upload-requests'
import type { OwnWorker } from '../worker/own-worker'
import { sdkConvertImageToPdf, sdkCreateDocumentFromFlattening } from '../worker/pdf-worker-client'

interface Progress {
  /** Called with the part that is done, from 0 to 1. */
  readonly onProgress?: ((part: number) => void) | undefined
  /** Takes back what was sent to the server. */
  readonly signal?: AbortSignal | undefined
}

export interface ConversionOptions extends Progress {
  /** The name of the new file. */
  readonly title?: string | undefined
  /** For files whose type the browser doesn't know. */
  readonly fromExtension?: string | undefined
  readonly toExtension?: string | undefined
  /** The server has several converters. */
  readonly tool?: string | undefined
  /** The worker that does what is done here; by default, that of the open documents. */
  readonly sdk?: OwnWorker['sdk'] | undefined
}

// ---- by the server ----

const DEFAULT_TOOL = 'sautinsoft'

/** Resolves with every answer, the refusals too. */
const postForm = (url: string, body: FormData, headers: Record<string, string>, { onProgress, signal }: Progress) =>
  new Promise<XMLHttpRequest>((resolve, reject) => {
    const settle = (outcome: unknown) => {
      const request = (outcome as Partial<ProgressEvent>).target
      if (request instanceof XMLHttpRequest && request.status > 0) resolve(request)
      else reject(toUploadError(outcome))
    }
    const abort = xhrUpload(url, body, {
      ...{ headers, responseType: 'blob', onSuccess: settle, onFail: settle },
      ...(onProgress && { onProgress }),
    })
    signal?.addEventListener('abort', abort, { once: true })
  })

const unsupportedType = (message: string, type: string) =>
  new BadInputError('BAD_INPUT_FILE_TYPE', message).withData({ type, supportedTypes: Object.values(FILE_MIME_TYPES) })

/** What kept the server from converting a file. */
async function toConversionError(request: XMLHttpRequest, { type, size }: File): Promise<Error> {
  const { status, statusText } = request
  if (status === 429) return new LimitReachedError('LIMIT_REACHED_RATE_LIMIT', 'Rate limit exceeded')
  const correlation = { [CORRELATION_HEADER]: request.getResponseHeader(CORRELATION_HEADER) }
  const cause: unknown = await HttpError.fromBlob(status, statusText, request.response, correlation).catch((e) => e)
  const [error] = serverErrorsOf(cause)
  if (status === 422) {
    const message = 'Unsupported file type or invalid file size'
    const data = { type, size, reason: error?.errorMessage }
    return new BadInputError('BAD_INPUT_REASON_UNKNOWN', message).withData(data)
  }
  switch (error?.errorCode) {
    case 'Unsupported':
      return unsupportedType('Unsupported file type', type)
    case 'Invalid':
      return new LimitReachedError('LIMIT_REACHED_FILE_SIZE', 'File size exceeds the limit').withData({ size })
    default:
      return new UnexpectedError('Unknown error response').withCause(cause)
  }
}

async function convertFileOnServer(file: File, options: ConversionOptions = {}): Promise<File> {
  const { toExtension = 'pdf', tool = DEFAULT_TOOL, onProgress, signal, sdk } = options
  const from = options.fromExtension ?? extensionForMimeType(knownMimeType(file))
  if (!from) throw unsupportedType('Unsupported file type.', file.type)
  const isKnownUser = isSignedIn(getState())
  const url = isKnownUser ? documentConversionPath() : documentPublicConversionPath()
  assertServer(url)

  // This converter leaves out what lies above the page, but for texts, which it places behind their questions.
  const flatten = sdk?.createDocumentFromFlattening ?? sdkCreateDocumentFromFlattening
  const sent =
    tool === DEFAULT_TOOL && from === 'pdf'
      ? await flatten({ file, title: file.name, keepsTexts: toExtension !== 'pdfa' })
      : file
  const body = buildUploadForm(sent, { data: { data: JSON.stringify({ from, to: toExtension, tool }) } })
  const headers = { ...correlationHeader(), ...(isKnownUser && (await authorizationHeader())) }
  const answer = await postForm(url, body, headers, { onProgress, signal })
  if (answer.status >= 300) throw await toConversionError(answer, file)
  const name = options.title ?? replaceFileExtension(file.name, { extension: toExtension })
  return new File([answer.response], name, { type: mimeTypeForExtension(toExtension) ?? answer.response.type })
}

// ---- to PDF ----

/** Pictures are converted here, all else by the server. A PDF that is to be one comes back as it is. */
export async function convertFileToPdf(
  file: File,
  { toMimeType = PDF_MIME_TYPE, ...options }: ConversionOptions & { readonly toMimeType?: string | undefined } = {},
): Promise<File> {
  const type = knownMimeType(file)
  const { fromExtension, toExtension = 'pdf', onProgress } = options
  if (!type && !fromExtension) {
    const message = `mimeType is missing from file: ${file.name} and fromExtension is not provided`
    throw new BadInputError('BAD_INPUT_NO_FILE_TYPE', message)
  }
  if (type === PDF_MIME_TYPE && toMimeType === PDF_MIME_TYPE && toExtension === 'pdf') return file
  const title = options.title ?? replaceFileExtension(file.name, { extension: toExtension })
  if (!type.startsWith('image/')) return convertFileOnServer(file, { ...options, title })
  onProgress?.(0)
  const convert = options.sdk?.convertImageToPdf ?? sdkConvertImageToPdf
  const converted = await convert(withKnownType(file), { title })
  onProgress?.(1)
  return converted
}

// ---- to pictures ----

interface PictureOptions extends Progress {
  readonly sdk: OwnWorker['sdk']
  readonly toExtension?: string | undefined
  readonly toMimeType?: string | undefined
}

/** A picture of each page, at 200 dots an inch. */
export async function pdfToImages(
  file: File,
  { sdk, toExtension, toMimeType, onProgress }: PictureOptions,
): Promise<{ files: File[] }> {
  const type = toMimeType ?? mimeTypeForExtension(toExtension ?? '')
  if (!type) throw unsupportedType('Unsupported file type', toExtension ?? '')
  const document = await sdk.getDocumentFromFile(file)
  const files: File[] = []
  const count = await sdk.getPageCount(document)
  for (let index = 0; index < count; index++) {
    const picture = await sdk.encodePage(document, index, type)
    const title = count === 1 ? file.name : `${file.name}-page${index + 1}of${count}`
    const name = replaceFileExtension(title, { extension: toExtension ?? extensionForMimeType(type) })
    files.push(new File([picture], name, { type }))
    onProgress?.(index / count)
  }
  await sdk.disposeDocument(document)
  return { files }
}
