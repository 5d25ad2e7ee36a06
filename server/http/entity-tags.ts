import { createHash } from 'node:crypto'
import { deepEqual } from '@/core/values/deep-equal'
import type { Call } from './call'
import { ApiFailure } from './failures'

/** Names what is stored. It must come from the database, which puts the fields of records in an order of its own. */
export const tagOf = (stored: unknown): string =>
  `"${createHash('sha256')
    .update(JSON.stringify(stored) ?? '')
    .digest('base64url')
    .slice(0, 22)}"`

/**
 * Lists and trees go up whole: `If-Match` tells from which one this was made. It is refused if another is stored by now,
 * but not if that is this one, whose answer was lost.
 */
export function refuseOutdated({ request }: Call, stored: unknown, sent: unknown): void {
  // What packs an answer marks its tag as weak.
  const madeFrom = request.headers.get('If-Match')?.replace(/^W\//, '')
  if (madeFrom && madeFrom !== tagOf(stored) && !deepEqual(stored, sent)) throw new ApiFailure(412)
}

/** The tag stands in the answer, and in its header, too. */
export const answerTagged = (body: object, eTag: string): Response => Response.json(body, { headers: { ETag: eTag } })
