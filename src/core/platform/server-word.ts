import { NetworkRequestError } from '../errors'

/** On all answers of the server, and on nobody else's: a proxy also answers 404, and the sign-in page of a network 200. */
export const SERVER_WORD = { name: 'X-Answered-By', value: 'quillory-pdf' } as const

/**
 * Ends whatever isn't the server's own answer as a lost connection, after which nothing is thrown away. What its own proxy
 * says of a server that is away (5xx) passes by itself.
 */
export function requireServerWord(status: number, word: string | null): void {
  if (status < 500 && word !== SERVER_WORD.value) throw new NetworkRequestError('NOT_THE_SERVER')
}
