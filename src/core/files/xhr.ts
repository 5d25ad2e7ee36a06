import { CancelledError, NetworkRequestError } from '../errors'

export interface XhrOptions {
  signal?: AbortSignal
  /** Of the response being received; uploads report on `request.upload`. */
  onProgress?: (event: ProgressEvent) => void
}

const cancelled = () => new CancelledError('CANCELLED_XHR_REQUEST', 'XHR request was cancelled')

/**
 * Sends an opened request and resolves with it once it has loaded, whatever its status. It rejects only where there is
 * no answer: cancelled, or a failure of the network.
 */
export function sendXhr(
  request: XMLHttpRequest,
  body?: XMLHttpRequestBodyInit | null,
  { signal, onProgress }: XhrOptions = {},
): Promise<XMLHttpRequest> {
  if (signal?.aborted) return Promise.reject(cancelled())
  return new Promise((resolve, reject) => {
    const abort = () => request.abort()
    signal?.addEventListener('abort', abort, { once: true })
    if (onProgress) request.addEventListener('progress', onProgress)
    request.addEventListener('error', () => reject(new NetworkRequestError('NETWORK_ERROR')))
    request.addEventListener('load', () => resolve(request))
    request.addEventListener('abort', () => reject(cancelled()))
    request.addEventListener('loadend', () => signal?.removeEventListener('abort', abort))
    request.send(body)
  })
}
