import { NetworkRequestError } from '@/core/errors'
import { isPageClosed } from '@/core/messaging/leaving'
import { SERVER_WORD } from '@/core/platform/server-word'

/** Whoever finds a request too large does so each time: waiting for another answer would hold up all else. */
const TOO_LARGE = 413

/**
 * Ends whatever isn't the server's own answer as a lost connection, after which nothing is thrown away. What its own proxy
 * says of a server that is away (5xx) passes by itself.
 */
export function requireServerWord(status: number, word: string | null): void {
  if (status < 500 && status !== TOO_LARGE && word !== SERVER_WORD.value)
    throw new NetworkRequestError('NOT_THE_SERVER')
}

/** After so long without a sign of life, nothing will come any more. */
const LONGEST_SILENCE_MS = 60_000
/** Of what is sent, `fetch` tells nothing on the way: this is a very slow line. */
const SLOWEST_BYTES_A_MS = 4

interface Patience {
  /** Something has come, or nothing will for so long. */
  hear(silenceMs?: number): void
  end(): void
}

/** Gives a request up that nobody answers, or whose answer stops in the middle. */
export function createPatience(giveUp: (reason: Error) => void): Patience {
  let patience: ReturnType<typeof setTimeout> | undefined
  const end = () => clearTimeout(patience)
  return {
    end,
    hear(silenceMs = LONGEST_SILENCE_MS) {
      end()
      patience = setTimeout(() => giveUp(new NetworkRequestError('SILENT')), silenceMs)
    },
  }
}

const sizeOf = (body: RequestInit['body']): number => (typeof body === 'string' ? body.length : 0)

/** As `fetch`, but it never waits for ever, and fails alike in all browsers. */
export async function patientFetch(url: string, { signal, ...init }: RequestInit): Promise<Response> {
  const request = new AbortController()
  const patience = createPatience((reason) => request.abort(reason))
  const cancel = () => request.abort(signal?.reason)
  const end = () => {
    patience.end()
    signal?.removeEventListener('abort', cancel)
  }
  if (signal?.aborted) cancel()
  signal?.addEventListener('abort', cancel)
  patience.hear(LONGEST_SILENCE_MS + sizeOf(init.body) / SLOWEST_BYTES_A_MS)
  const response = await fetch(url, { ...init, signal: request.signal, keepalive: isPageClosed() }).catch(
    (failure: unknown) => {
      end()
      // Each browser has its own words for a lost connection, in the user's language. All call it a TypeError.
      throw failure instanceof TypeError ? new NetworkRequestError('FAILED_TO_FETCH').withCause(failure) : failure
    },
  )
  // Chromium gives an answer without content a body, which no copy of it may have.
  if (!response.body || response.status === 204) {
    end()
    return response
  }
  patience.hear()
  const heard = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(part, controller) {
      patience.hear()
      controller.enqueue(part)
    },
    flush: end,
  })
  return new Response(response.body.pipeThrough(heard), response)
}
