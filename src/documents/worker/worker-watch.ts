import { UnexpectedError } from '@/core/errors'
import type { SentCall } from '@/core/messaging/worker-rpc'
import type { PdfSdkService } from '@/pdf-worker/contract'

/** Answered at once, whatever waits in the queues of documents. */
export const SIGN_OF_LIFE = 'getVersions' satisfies keyof PdfSdkService

export interface WatchOptions {
  readonly askForSign: () => Promise<unknown>
  /** Puts a fresh worker in the place of one that is stuck. */
  readonly replaceWorker: () => void
}

/** Checks are counted, not minutes: none happen while the computer sleeps. */
const CHECK_EVERY_MS = 5000
const MAX_SILENT_CHECKS = 12

/**
 * The worker does one thing at a time. It gives up pages that take too long; should it get stuck all the same and give no
 * sign of life for a minute, it is given up itself, with all that it was asked for.
 */
export function createWorkerWatch({ askForSign, replaceWorker }: WatchOptions) {
  const calls = new Set<SentCall>()
  let timer: ReturnType<typeof setInterval> | undefined
  let silentChecks = 0

  function stop() {
    clearInterval(timer)
    timer = undefined
    silentChecks = 0
  }

  function giveUp() {
    const stuck = [...calls]
    calls.clear()
    stop()
    replaceWorker()
    for (const { reject } of stuck) reject(new UnexpectedError('The PDF worker was busy for too long'))
  }

  function check() {
    silentChecks++
    if (silentChecks > MAX_SILENT_CHECKS) giveUp()
    else {
      askForSign().then(
        () => {
          silentChecks = 0
        },
        () => undefined,
      )
    }
  }

  /** For the client's `onCall`. */
  return (call: SentCall): (() => void) => {
    if (call.type === SIGN_OF_LIFE) return () => undefined
    calls.add(call)
    timer ??= setInterval(check, CHECK_EVERY_MS)
    return () => {
      calls.delete(call)
      if (!calls.size) stop()
    }
  }
}
