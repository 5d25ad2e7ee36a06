import { SERVER_WORD } from '@/core/platform/server-word'

const FAKE_API = 'https://api.test/v1'

const realFetch = globalThis.fetch

/** As the server itself says it */
export function serverAnswer(response: Response): Response {
  response.headers.set(SERVER_WORD.name, SERVER_WORD.value)
  return response
}

/** A status other than 200 makes the request fail. */
export const refusal = (status: number) => new Response('no', { status })

/**
 * Lets tests answer what the application asks the server. Takes each request as "POST documents/1/pages" with its body.
 * The test must name the server before anything is loaded:
 * `vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))`
 */
export function answerRequests(answer: (request: string, body: unknown) => unknown): void {
  globalThis.fetch = async (input, init = {}) => {
    const { method = 'GET', body } = init
    const path = String(input).replace(`${FAKE_API}/`, '')
    if (path === String(input)) return realFetch(input, init)
    const answered = await answer(`${method} ${path}`, typeof body === 'string' ? JSON.parse(body) : body)
    return serverAnswer(answered instanceof Response ? answered : Response.json(answered ?? null))
  }
}
