import { HttpError } from '@/core/errors'
import { isPlainObject } from '@/core/values/records'

/** Why the server refused something, in its own words */
export function refusalOf(failure: unknown): string | undefined {
  if (!HttpError.is(failure)) return undefined
  try {
    const body = typeof failure.body === 'string' ? JSON.parse(failure.body) : failure.body
    return isPlainObject(body) && Array.isArray(body.errors) ? body.errors[0]?.errorMessage : undefined
  } catch {
    return undefined
  }
}
