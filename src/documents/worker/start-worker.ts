import { registerWorkerForReports } from '@/core/diagnostics/crash-reporting'
import { deserializeError, isSerializedError } from '@/core/errors'
import { type RpcMethods, serveWorkerRpc, type WorkerClientOptions } from '@/core/messaging/worker-rpc'
import { FALLBACK_FONT_FILES } from '@/core/text/fallback-font-files'
import { type FallbackFont, PDF_SERVICE_NAME } from '@/pdf-worker/contract'

/** The engine knows the fonts by the names of their files. */
const getFallbackFonts = (): FallbackFont[] =>
  Object.entries(FALLBACK_FONT_FILES).map(([path, address]) => ({
    name: path.replace(/.*\//, ''),
    url: new URL(address, document.baseURI).href,
  }))

/** What every client of a PDF worker needs. */
export const CLIENT_OPTIONS = {
  onError: (failure) => (isSerializedError(failure) ? deserializeError(failure) : failure),
  async onReady(worker, call) {
    try {
      await call(worker, 'loadFallbackFonts', [getFallbackFonts()])
    } catch (failure) {
      // Most files bring their fonts along.
      console.error('[pdfsdk] the fallback fonts are missing', failure)
    }
  },
} satisfies WorkerClientOptions

export function newPdfWorker(): Worker {
  const worker = new Worker(new URL('../../pdf-worker/worker.ts', import.meta.url), { type: 'module' })
  worker.addEventListener('messageerror', () => console.error('[pdfsdk] worker messageerror'))
  registerWorkerForReports(worker)
  return worker
}

interface RunningWorker {
  readonly worker: Worker
  /** Stops answering the worker's own requests. */
  readonly stopHost: () => void
}

let running: RunningWorker | undefined

/** What the page does for the worker. The modules that can do it stand above this one and register themselves. */
export const hostMethods: RpcMethods = {}

export function startPdfWorker(): Worker {
  if (running) return running.worker
  const worker = newPdfWorker()
  let isReady = false
  worker.addEventListener('message', () => {
    isReady = true
  })
  worker.addEventListener('error', ({ message }) => {
    console.error('[pdfsdk] worker failed to start', message || '(no message: module graph failed to load)')
    // The network may be back at the next call.
    if (!isReady && running?.worker === worker) stopPdfWorker()
  })
  running = { worker, stopHost: serveWorkerRpc(hostMethods, PDF_SERVICE_NAME, { interface: worker }) }
  return worker
}

/** Ends the worker and every document in it; the next call starts a new one. */
export function stopPdfWorker(): void {
  running?.worker.terminate()
  running?.stopHost()
  running = undefined
}

// A page that the browser keeps for "back" comes to life again with its documents.
globalThis.addEventListener?.('pagehide', ({ persisted }: PageTransitionEvent) => {
  if (!persisted) stopPdfWorker()
})
