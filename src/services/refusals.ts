import { HttpError } from '@/core/errors'
import { isPlainObject } from '@/core/values/records'

/** What the server found wrong with a request */
interface ServerError {
  readonly errorCode?: string
  /** For the user, or a word by which the application knows what to say */
  readonly errorMessage?: string
  /** The field or part of the request that it is about */
  readonly propertyName?: string
  readonly customState?: { readonly documentId?: string }
}

/** Answers to uploads come as texts. */
function parseBody(body: unknown): unknown {
  try {
    return typeof body === 'string' ? JSON.parse(body) : body
  } catch {
    return undefined
  }
}

/** Mostly one; none where the server wasn't reached or didn't say more. */
export function serverErrorsOf(failure: unknown): readonly ServerError[] {
  const body = HttpError.is(failure) ? parseBody(failure.body) : undefined
  return isPlainObject(body) && Array.isArray(body.errors) ? body.errors.filter(isPlainObject) : []
}

/** Why the server refused something, in its own words */
export const refusalOf = (failure: unknown): string | undefined => serverErrorsOf(failure)[0]?.errorMessage
