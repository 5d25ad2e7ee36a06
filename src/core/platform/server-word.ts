/** On all answers of the server, and on nobody else's: a proxy also answers 404, and the sign-in page of a network 200. */
export const SERVER_WORD = { name: 'X-Answered-By', value: 'quillory-pdf' } as const

/** Beside it: when the server began anew on its database, which may have been set back to a backup meanwhile */
export const SERVER_START = 'X-Started'

/** So begins the id of a command that several people's devices may send: whoever is first has done it for all. */
export const SHARED_COMMAND = 'shared-'
