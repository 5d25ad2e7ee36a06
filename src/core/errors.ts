/** What kind of failure it is; `uniqueCode` says which one exactly. */
export type ErrorCode =
  | 'UNEXPECTED'
  | 'NOT_FOUND'
  | 'ALREADY_EXISTS'
  | 'BAD_INPUT'
  | 'CANCELLED'
  | 'FORBIDDEN'
  | 'LIMIT_REACHED'
  | 'UNAUTHORIZED'
  | 'PRECONDITION'
  | 'MEMORY'
  | 'INDEXED_DB'
  | 'HTTP'
  | 'NETWORK'

/** An error as plain values, so that it can be posted between threads. */
export interface SerializedError {
  isError: true
  name: string
  message: string
  isQuilloryError?: true
  stack?: string
  code?: string
  uniqueCode?: string
  serializedData?: unknown
  cause?: SerializedError
  statusCode?: number
  statusText?: string
  body?: unknown
  networkErrorType?: string
}

type ErrorReporter = (error: unknown) => void

// Crash reporting builds on this module, so it registers itself here instead of being imported.
let reporter: ErrorReporter | undefined

export function setErrorReporter(report: ErrorReporter | undefined) {
  reporter = report
}

function report(error: unknown) {
  try {
    reporter?.(error)
  } catch (failure) {
    console.error('Reporting an error failed', failure)
  }
}

export abstract class QuilloryError extends Error {
  abstract readonly code: ErrorCode
  readonly isQuilloryError = true
  readonly uniqueCode: string
  override cause?: Error = undefined
  data?: unknown = undefined
  mustCaptureInSentry = false

  constructor(uniqueCode: string, message: string) {
    super(message)
    this.uniqueCode = uniqueCode
    this.name = uniqueCode
  }

  static is<E extends QuilloryError>(this: abstract new (...args: never[]) => E, value: unknown): value is E {
    return value instanceof this
  }

  /** What the constructor takes, read from the wire form. */
  protected static wireArguments(record: SerializedError): unknown[] {
    return [record.uniqueCode ?? '', record.message]
  }

  static fromJson<E extends QuilloryError>(this: new (...args: never[]) => E, record: SerializedError): E {
    const wireArguments = (this as unknown as typeof QuilloryError).wireArguments(record)
    const error = restoreErrorFields(record, new this(...(wireArguments as never[])))
    return record.serializedData === undefined ? error : error.withData(record.serializedData)
  }

  withCause(cause: unknown): this {
    this.cause =
      cause instanceof Error
        ? cause
        : new UnexpectedError(
            'Cause is not an instance of Error.  Check the `errorData` context to see real cause.',
          ).withData({ cause })
    return this
  }

  withData(data: unknown): this {
    this.data = data
    return this
  }

  captureInSentry(): this {
    this.mustCaptureInSentry = true
    report(this)
    return this
  }

  toJson(): SerializedError {
    return {
      isError: true,
      isQuilloryError: true,
      name: this.name || 'QuilloryError',
      message: this.message,
      stack: this.stack,
      code: this.code,
      uniqueCode: this.uniqueCode,
      serializedData: this.data,
      ...serializedCause(this.cause),
    }
  }
}

export class UnexpectedError extends QuilloryError {
  readonly code = 'UNEXPECTED'
  override mustCaptureInSentry = true

  constructor(message: string) {
    super('UNEXPECTED_ERR', message)
  }

  protected static override wireArguments(record: SerializedError): unknown[] {
    return [record.message]
  }

  static assert(condition: unknown, message: string, data?: unknown): asserts condition {
    if (condition) return
    const error = failedAssertion(message, data)
    console.error(error, ...shownData(data))
    throw error
  }

  /** For what should hold but needn't stop the user: reports and goes on. */
  static assertSentry(condition: unknown, message: string, data?: unknown): void {
    if (condition) return
    const error = failedAssertion(message, data)
    report(error)
    console.error(error, ...shownData(data))
  }

  static assertNever(value: never, message = 'Expected never, but got value.'): never {
    throw new UnexpectedError(message).withData({ value })
  }

  static assertProject(actual: string, expected: string, label: string): void {
    UnexpectedError.assertSentry(actual === expected, `${label}: expected ${expected}, got ${actual}`)
  }

  static assertHasKey(obj: object, key: PropertyKey, message?: string): void {
    if (key in obj) return
    UnexpectedError.assertSentry(false, message || `Object is missing key "${String(key)}".`, { obj, key })
  }
}

const shownData = (data: unknown) => (data === undefined ? [] : [data])

function failedAssertion(message: string, data: unknown): UnexpectedError {
  const error = new UnexpectedError(message)
  return data === undefined ? error : error.withData(data)
}

export class NotFoundError extends QuilloryError {
  readonly code = 'NOT_FOUND'
}

export class AlreadyExistsError extends QuilloryError {
  readonly code = 'ALREADY_EXISTS'
}

export class BadInputError extends QuilloryError {
  readonly code = 'BAD_INPUT'
}

export class CancelledError extends QuilloryError {
  readonly code = 'CANCELLED'
}

export class ForbiddenError extends QuilloryError {
  readonly code = 'FORBIDDEN'
}

export class LimitReachedError extends QuilloryError {
  readonly code = 'LIMIT_REACHED'
}

export class UnauthorizedError extends QuilloryError {
  readonly code = 'UNAUTHORIZED'
}

export class PreconditionError extends QuilloryError {
  readonly code = 'PRECONDITION'
}

export class MemoryError extends QuilloryError {
  readonly code = 'MEMORY'
}

export class IndexedDbError extends QuilloryError {
  readonly code = 'INDEXED_DB'
}

export class HttpError extends QuilloryError {
  readonly code = 'HTTP'
  readonly ok = false
  readonly status: number
  readonly statusCode: number
  readonly statusText?: string
  readonly body: unknown
  readonly callerData?: Record<string, unknown>

  constructor(status: number, statusText: string | undefined, body: unknown, callerData?: Record<string, unknown>) {
    if (status >= 200 && status <= 299) {
      throw new UnexpectedError(
        `HTTPError should not be instantiated from a 2xx request. Received ${status} ${statusText}.`,
      )
    }
    super(`HTTP_${status}`, `Http Error ${status}${statusText === undefined ? '' : ` ${statusText}`}.`)
    this.status = status
    this.statusCode = status
    this.statusText = statusText
    this.body = body
    this.callerData = callerData
    this.name = `HTTP_${statusText ?? '???'}`
    this.data = { body, status, statusText, ...callerData }
  }

  protected static override wireArguments(record: SerializedError): unknown[] {
    return [record.statusCode, record.statusText, record.body, record.serializedData]
  }

  static async fromResponse(response: Response): Promise<HttpError> {
    const isJson = response.headers.get('Content-Type')?.includes('application/json')
    const body: unknown = isJson ? await response.json() : await response.text()
    return new HttpError(response.status, response.statusText, body)
  }

  static async fromBlob(
    status: number,
    statusText: string,
    blob: Blob,
    callerData?: Record<string, unknown>,
  ): Promise<HttpError> {
    const responseText = await blob.text()
    let body: unknown
    try {
      body = JSON.parse(responseText)
    } catch (failure) {
      throw new UnexpectedError('Failed to parse body from Blob')
        .withCause(failure)
        .withData({ status, statusText, responseText, ...callerData })
    }
    return new HttpError(status, statusText, body, callerData)
  }

  override toJson(): SerializedError {
    return { ...super.toJson(), statusCode: this.statusCode, statusText: this.statusText, body: this.body }
  }
}

export const hasStatus = (failure: unknown, ...statuses: readonly number[]): boolean =>
  HttpError.is(failure) && statuses.includes(failure.status)

export class NetworkRequestError extends QuilloryError {
  readonly code = 'NETWORK'
  readonly networkErrorType: string

  constructor(networkErrorType: string) {
    super('NETWORK_ERR', `Network error: ${networkErrorType}.`)
    this.networkErrorType = networkErrorType
  }

  protected static override wireArguments(record: SerializedError): unknown[] {
    return [record.networkErrorType]
  }

  /** Browsers report a failed request as a plain error that only its text gives away. */
  static tryFrom(error: unknown): NetworkRequestError | undefined {
    const message = String((error as Partial<Error> | undefined | null)?.message ?? '')
    if (message.includes('Failed to fetch') || message === 'Load failed')
      return new NetworkRequestError('FAILED_TO_FETCH')
    if (message.includes('Network error') || message.includes('NetworkError')) {
      return new NetworkRequestError('NETWORK_ERROR')
    }
    return undefined
  }

  override toJson(): SerializedError {
    return { ...super.toJson(), networkErrorType: this.networkErrorType }
  }
}

const variants: Record<ErrorCode, { fromJson(record: SerializedError): QuilloryError }> = {
  UNEXPECTED: UnexpectedError,
  NOT_FOUND: NotFoundError,
  ALREADY_EXISTS: AlreadyExistsError,
  BAD_INPUT: BadInputError,
  CANCELLED: CancelledError,
  FORBIDDEN: ForbiddenError,
  LIMIT_REACHED: LimitReachedError,
  UNAUTHORIZED: UnauthorizedError,
  PRECONDITION: PreconditionError,
  MEMORY: MemoryError,
  INDEXED_DB: IndexedDbError,
  HTTP: HttpError,
  NETWORK: NetworkRequestError,
}

function serializedCause(cause: unknown): Pick<SerializedError, 'cause'> {
  const serialized = serializeError(cause)
  return serialized ? { cause: serialized } : {}
}

export function serializeError(value: unknown): SerializedError | undefined {
  if (value === undefined || value === null) return undefined
  if (value instanceof QuilloryError) return value.toJson()
  if (!(value instanceof Error)) return { isError: true, name: 'Unknown', message: String(value) }
  return {
    isError: true,
    name: value.name,
    message: value.message || '<<no error.message>>',
    stack: value.stack,
    ...serializedCause(value.cause),
  }
}

/** True for every failure that means "out of memory", also in its form between threads. */
export const isMemoryError = (error: unknown): boolean =>
  (error as Partial<SerializedError> | null | undefined)?.code === 'MEMORY'

export function isSerializedError(value: unknown): value is SerializedError {
  return typeof value === 'object' && value !== null && 'isError' in value
}

export function deserializeError(record: SerializedError): Error {
  if (record.isQuilloryError) {
    const code = record.code ?? ''
    if (Object.hasOwn(variants, code)) return variants[code as ErrorCode].fromJson(record)
    throw new UnexpectedError(`Unknown QuilloryError code "${code}" while deserializing.`)
  }
  if (record.isError) {
    const error = new Error(record.message)
    error.name = record.name || 'Unknown'
    error.stack = record.stack
    if (record.cause) error.cause = deserializeError(record.cause)
    return error
  }
  throw new UnexpectedError(`Unknown error type while deserializing: ${jsonText(record)}`)
}

function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value) ?? 'Unknown'
  } catch {
    return 'Unknown'
  }
}

function restoreErrorFields<E extends Error>(record: SerializedError, error: E): E {
  error.name = record.name || 'Unknown'
  error.message = record.message || 'No message provided'
  error.stack = record.stack
  if (record.cause) error.cause = deserializeError(record.cause)
  return error
}

/** Handlers by unique code, by code, or `'*'` for everything else; the most exact one answers. */
export function matchError<Result>(error: unknown, handlers: Record<string, (error: unknown) => Result>): Result {
  const keys = error instanceof QuilloryError ? [error.uniqueCode, error.code, '*'] : ['*']
  const key = keys.find((candidate) => Object.hasOwn(handlers, candidate))
  const handler = key === undefined ? undefined : handlers[key]
  if (handler) return handler(error)
  if (error instanceof QuilloryError) {
    throw new UnexpectedError('Unhandled QuilloryError variant.')
      .withCause(error)
      .withData({ errorCode: error.code, expectedErrorCodes: Object.keys(handlers) })
  }
  throw new UnexpectedError(`Expected QuilloryError variant but instead found ${String(error)}`).withCause(error)
}

export function* errorCauseChain(value: unknown): Generator<Error> {
  const seen = new Set<unknown>()
  for (let link = value; typeof link === 'object' && link !== null && !seen.has(link); ) {
    seen.add(link)
    if (link instanceof Error) yield link
    link = (link as { cause?: unknown }).cause
  }
}

const isLostConnection = (link: Error) =>
  NetworkRequestError.is(link) || NetworkRequestError.tryFrom(link) !== undefined

/** The server could not be reached. */
export const isConnectionFailure = (failure: unknown): boolean => [...errorCauseChain(failure)].some(isLostConnection)

const PASSING_STATUS = [401, 408, 425, 429]

/** Nothing is wrong with what was asked: the server is away or busy, or the person will sign in again. */
export const isPassingFailure = (failure: unknown): boolean =>
  [...errorCauseChain(failure)].some(
    (cause) =>
      isLostConnection(cause) ||
      UnauthorizedError.is(cause) ||
      hasStatus(cause, ...PASSING_STATUS) ||
      (HttpError.is(cause) && cause.status >= 500),
  )

/** The data of every error in the chain, each under a name of its own, for a report's contexts. */
export function errorDataContexts(error: unknown): Record<string, unknown> {
  const contexts: Record<string, unknown> = {}
  let position = 0
  for (const link of errorCauseChain(error)) {
    if ('data' in link) contexts[`errorData ${position}`] = link.data
    position += 1
  }
  return contexts
}
