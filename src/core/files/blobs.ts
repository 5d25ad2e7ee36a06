import { BadInputError, HttpError, NetworkRequestError, NotFoundError } from '../errors'
import { binaryStringToBytes } from '../values/base64'
import { sendXhr } from './xhr'

const missingObjectUrl = () => new NotFoundError('NOT_FOUND_BLOB_URL', 'Client blob url not found')

/** Also of an object URL of this page. */
export async function fetchBlob(url: string): Promise<Blob> {
  const request = new XMLHttpRequest()
  request.open('GET', url)
  request.responseType = 'blob'
  const isObjectUrl = url.startsWith('blob:')
  await sendXhr(request).catch((error: unknown) => {
    // Some browsers answer for a revoked object URL with status 0, others with a network failure.
    throw isObjectUrl && NetworkRequestError.is(error) ? missingObjectUrl() : error
  })
  const body: Blob = request.response
  if (request.status === 200) return body
  if (isObjectUrl && request.status === 0) throw missingObjectUrl()
  throw new HttpError(request.status, request.statusText, await body.text())
}

const bufferToBlob = (bytes: BlobPart, mimeType: string) => new Blob([bytes], { type: mimeType })

export const base64ToBlob = (base64: string, mimeType: string) =>
  bufferToBlob(binaryStringToBytes(atob(base64)), mimeType)

export function dataUriToBlob(dataUri: string): Blob {
  try {
    const [header = '', payload] = dataUri.split(',')
    const mimeType = /:([^;]*)/.exec(header)?.[1]
    if (mimeType === undefined || payload === undefined) throw new Error('No media type or no payload')
    return base64ToBlob(payload, mimeType)
  } catch (cause) {
    throw new BadInputError('BAD_INPUT_DATA_URI', 'Invalid data URI')
      .withData({ dataUri: dataUri.slice(0, 128) })
      .withCause(cause)
  }
}

export function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(String(reader.result)))
    reader.addEventListener('error', () => reject(reader.error))
    reader.readAsDataURL(blob)
  })
}

export const blobToFile = (blob: Blob, name: string, lastModified = new Date()) =>
  new File([blob], name, { type: blob.type, lastModified: lastModified.getTime() })
