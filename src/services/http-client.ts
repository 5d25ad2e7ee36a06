import { HttpError, UnexpectedError } from '@/core/errors'
import { newUuid } from '@/core/ids'

const CORRELATION_HEADER = 'X-CorrelationId'

/** Names one request, so that a failure can be found again in the server's logs. */
export function correlationHeader(): Record<string, string> {
  return { [CORRELATION_HEADER]: newUuid() }
}

/** JSON when the answer says so, else text. */
export async function readResponseBody(response: Response): Promise<unknown> {
  try {
    const isJson = /application\/json/i.test(response.headers.get('Content-Type') ?? '')
    return isJson ? await response.json() : await response.text()
  } catch (failure) {
    console.error('Error reading response:', failure)
    throw new UnexpectedError("Couldn't read response.").withCause(failure).withData({ response })
  }
}

export async function handleResponse(response: Response, callerData?: Record<string, unknown>): Promise<unknown> {
  const body = await readResponseBody(response)
  if (response.ok) return body
  throw new HttpError(response.status, response.statusText, body, {
    ...callerData,
    [CORRELATION_HEADER]: response.headers.get(CORRELATION_HEADER),
  })
}

export function responseHead({ status, headers }: Response) {
  return { status, headers: Object.fromEntries(headers) }
}
