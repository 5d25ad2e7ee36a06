interface ApiError {
  readonly errorCode?: string
  readonly errorMessage?: string
  readonly propertyName?: string
  readonly customState?: object
}

type Status = 400 | 401 | 403 | 404 | 409 | 412 | 413 | 422 | 429 | 503 | 507

/** An answer that says what was wrong. Whoever throws it has decided what the caller may know. */
export class ApiFailure extends Error {
  constructor(
    readonly status: Status,
    readonly error: ApiError = {},
    readonly options: { readonly type?: string; readonly retryAfter?: number } = {},
  ) {
    super(error.errorMessage ?? error.errorCode ?? String(status))
  }

  toResponse(): Response {
    const { type, retryAfter } = this.options
    const message = this.status === 400 ? 'ValidationError' : this.message
    const errors = Object.keys(this.error).length > 0 ? [this.error] : []
    const headers = new Headers({ 'Cache-Control': 'no-store' })
    if (retryAfter) headers.set('Retry-After', String(Math.ceil(retryAfter)))
    return Response.json({ message, ...(type && { type }), errors }, { status: this.status, headers })
  }
}

export const invalid = (errorMessage: string, more: ApiError = {}) => new ApiFailure(400, { errorMessage, ...more })
export const notFound = (error: ApiError = {}) => new ApiFailure(404, error)
export const forbidden = () => new ApiFailure(403)

/** Of a full disk, as the system and the database say it */
const NO_ROOM = ['ENOSPC', 'EDQUOT', '53100']

/** Whether there was no room on a disk: it isn't the fault of what was sent. Programs only have words for it. */
export function isNoRoom(failure: unknown): boolean {
  const { code, message } = Object(failure) as { code?: unknown; message?: unknown }
  return NO_ROOM.includes(String(code)) || String(message).includes('No space left on device')
}
