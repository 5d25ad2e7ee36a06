import { CancelledError, HttpError, NetworkRequestError } from '@/core/errors'
import type { RouteParams } from '@/core/navigation/routes'
import { SERVER_WORD } from '@/core/platform/server-word'
import { authorizationHeader } from './http-client'
import { createPatience, requireServerWord } from './patience'

/** The server may have to read a large file first, or to make another one of it. */
const LONGEST_WORK_MS = 900_000

export interface XhrUploadOptions {
  method?: string
  /** Exactly these are sent; by default, those of a signed-in request. */
  headers?: Readonly<Record<string, string>>
  /** Text by default. */
  responseType?: XMLHttpRequestResponseType
  onSuccess?: (event: ProgressEvent) => void
  /** Given the event of the request, or the error that kept it from being sent. */
  onFail?: (failure: unknown) => void
  /** The part that has been sent, from 0 to 1. */
  onProgress?: (part: number, event: ProgressEvent) => void
  /** Called once at the end, however it went. */
  onLoad?: () => void
}

type Cancel = () => void

const uploadAborted = () => new CancelledError('CANCELLED_UPLOAD', 'Upload aborted')

/** Makes an error of what `onFail` was given. */
export function toUploadError(failure: unknown): Error {
  if (failure instanceof Error) return failure
  const request = (failure as Partial<ProgressEvent> | undefined)?.target
  if (!(request instanceof XMLHttpRequest) || request.status === 0) return new NetworkRequestError('NETWORK_ERROR')
  return new HttpError(request.status, request.statusText, request.responseText)
}

/** Sends one request that reports its progress; returns the function that aborts it. */
export function xhrUpload(url: string, body: XMLHttpRequestBodyInit, options: XhrUploadOptions): Cancel {
  const { method = 'POST', headers, responseType = '', onSuccess, onFail, onProgress, onLoad } = options
  const request = new XMLHttpRequest()
  let isSettled = false

  function settle(report: () => void): void {
    if (isSettled) return
    isSettled = true
    report()
    onLoad?.()
  }
  const patience = createPatience((reason) => {
    settle(() => onFail?.(reason))
    request.abort()
  })
  request.addEventListener('load', (event) => {
    const isGood = request.status >= 200 && request.status <= 299
    settle(() => {
      try {
        requireServerWord(request.status, request.getResponseHeader(SERVER_WORD.name))
      } catch (failure) {
        return onFail?.(failure)
      }
      return isGood ? onSuccess?.(event) : onFail?.(event)
    })
  })
  request.addEventListener('error', (event) => settle(() => onFail?.(event)))
  request.addEventListener('loadend', patience.end)
  request.upload.addEventListener('progress', (event) => {
    patience.hear()
    onProgress?.(event.loaded / event.total, event)
  })
  request.upload.addEventListener('load', () => patience.hear(LONGEST_WORK_MS))

  async function send(): Promise<void> {
    const sent = headers ?? { ...(await authorizationHeader()), Accept: 'application/json' }
    // It may have been aborted while the token was awaited.
    if (isSettled) return
    request.open(method, url)
    request.responseType = responseType
    for (const [name, value] of Object.entries(sent)) request.setRequestHeader(name, value)
    patience.hear()
    request.send(body)
  }
  send().catch((failure) => settle(() => onFail?.(failure)))

  return () => {
    settle(() => onFail?.(uploadAborted()))
    request.abort()
  }
}

/** Absent values are left out; null, 0 and empty texts are not. */
export function buildUploadForm(
  file: File | Blob,
  { data = {} }: { data?: Readonly<Record<string, unknown>> },
): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(data)) if (value !== undefined) form.append(name, String(value))
  form.append('file', file)
  return form
}

/** A starter begins a task, calls `done` when it ends, and returns the function that aborts it. */
type Starter<Args extends unknown[]> = (done: () => void, ...args: Args) => Cancel

/** Starts at most so many tasks at once; each call returns the function that cancels its task. */
export function limitConcurrency<Args extends unknown[]>(start: Starter<Args>, limit = 1): (...args: Args) => Cancel {
  const waiting: (() => void)[] = []
  let running = 0

  return (...args) => {
    let abort: Cancel | undefined
    let isDone = false

    function leave(): void {
      if (isDone) return
      isDone = true
      running--
      waiting.shift()?.()
    }
    function begin(): void {
      running++
      abort = start(leave, ...args)
    }
    if (running < limit) begin()
    else waiting.push(begin)

    return () => {
      if (abort) {
        abort()
        leave()
      } else {
        const position = waiting.indexOf(begin)
        if (position >= 0) waiting.splice(position, 1)
      }
    }
  }
}

export interface UploadFileOptions extends XhrUploadOptions {
  /** Further fields of the form, in front of the file. */
  data?: Readonly<Record<string, unknown>>
}

const startInTurn = limitConcurrency((done, start: (done: () => void) => Cancel) => start(done))

/** Uploads a file as a form, one at a time for the whole page; returns the function that cancels the upload. */
export function uploadFile(
  route: (params: RouteParams) => string,
  params: RouteParams,
  file: File | Blob,
  { data, ...options }: UploadFileOptions = {},
): Cancel {
  let isWaiting = true
  const cancel = startInTurn((done) => {
    isWaiting = false
    const onLoad = () => {
      options.onLoad?.()
      done()
    }
    return xhrUpload(route(params), buildUploadForm(file, data ? { data } : {}), { ...options, onLoad })
  })
  return () => {
    cancel()
    if (isWaiting) options.onFail?.(uploadAborted())
    isWaiting = false
  }
}
