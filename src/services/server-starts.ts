import { NetworkRequestError } from '@/core/errors'
import { SERVER_WORD } from '@/core/platform/server-word'
import { startsPath } from './endpoints'
import { httpHead, readResponseBody } from './http-client'
import { patientFetch, requireServerWord } from './patience'

/** In milliseconds since 1970, by the server's clock */
export interface ServerStart {
  readonly at: number
  /** The last change that the server found in its database: what was done between the two is lost. */
  readonly lastChange: number
}

/** Before anything is heard from it otherwise: whatever it answers tells when it began. */
export const greetServer = (): Promise<unknown> => httpHead(startsPath)(null, { after: String(Date.now()) })

/** Asked by itself: all other answers wait for this one. */
export async function fetchServerStarts(after: number): Promise<readonly ServerStart[]> {
  const response = await patientFetch(startsPath({}, { after: String(after) }), { cache: 'no-store' })
  requireServerWord(response.status, response.headers.get(SERVER_WORD.name))
  if (!response.ok) throw new NetworkRequestError('NO_STARTS')
  return ((await readResponseBody(response)) as { starts: readonly ServerStart[] }).starts
}
