import { UnexpectedError } from '@/core/errors'
import type { SentCall } from '@/core/worker-rpc'
import type { EngineDocumentRef, PdfSdkService } from '@/pdf-worker/contract'

type Method = keyof PdfSdkService

/** They read the drawing of a page, which may have been made to take for ever. */
const READING_PAGES: readonly Method[] = ['drawPage', 'rasterizePage', 'getPageText', 'searchPage', 'snapToPagePoints']
/** Another page stands at the index afterwards. */
const MOVING_PAGES: readonly Method[] = [
  'movePage',
  'deletePage',
  'duplicatePage',
  'addNewPage',
  'duplicateDocumentPage',
  'filterDocumentPages',
]
/** Answered at once, whatever waits in the queues of documents. */
export const SIGN_OF_LIFE = 'getVersions' satisfies Method

export interface WatchOptions {
  readonly askForSign: () => Promise<unknown>
  /** Puts a fresh worker in the place of one that is stuck. */
  readonly replaceWorker: () => void
  /** Checks are counted, not minutes: none happen while the computer sleeps. */
  readonly checkEveryMs?: number
  readonly maxSilentChecks?: number
}

const tookTooLong = () => new UnexpectedError('The PDF worker was busy for too long')

/**
 * The worker does one thing at a time, and nothing can interrupt it. One that gives no sign of life for a minute is given
 * up, with what it was asked for; the page that kept it busy isn't asked for again.
 */
export function createWorkerWatch(options: WatchOptions) {
  const { askForSign, replaceWorker, checkEveryMs = 5000, maxSilentChecks = 12 } = options
  const calls = new Set<SentCall>()
  /** Pages by the id of their file. */
  const endless = new Map<string, Set<number>>()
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
    // Calls of one document are answered in their order: the oldest is the one that never ends.
    const culprit = stuck.find(({ type }) => READING_PAGES.includes(type as Method))
    if (culprit) {
      const [{ id = '' }, pageIndex] = culprit.args as [EngineDocumentRef, number]
      endless.set(id, (endless.get(id) ?? new Set()).add(pageIndex))
    }
    replaceWorker()
    for (const { reject } of stuck) reject(tookTooLong())
  }

  function check() {
    silentChecks++
    if (silentChecks > maxSilentChecks) giveUp()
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
    const type = call.type as Method
    if (type === SIGN_OF_LIFE) return () => undefined
    const [document, pageIndex] = call.args as [EngineDocumentRef | undefined, number]
    const id = document?.id ?? ''
    if (MOVING_PAGES.includes(type)) endless.delete(id)
    if (READING_PAGES.includes(type) && endless.get(id)?.has(pageIndex)) throw tookTooLong()
    calls.add(call)
    timer ??= setInterval(check, checkEveryMs)
    return () => {
      calls.delete(call)
      if (!calls.size) stop()
    }
  }
}
