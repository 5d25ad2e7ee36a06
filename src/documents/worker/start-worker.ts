import { once } from '@/core/async/calls'
import { registerWorkerForReports } from '@/core/diagnostics/crash-reporting'
import { HttpError } from '@/core/errors'
import { FONT_FILES } from '@/core/font-files'
import { type RpcMethods, serveWorkerRpc } from '@/core/worker-rpc'
import { type FallbackFont, PDF_SERVICE_NAME } from '@/pdf-worker/contract'

/** The worker knows the scripts of its fonts by these names. */
const FALLBACK_FONTS = {
  'NotoSansKR-Regular.otf': FONT_FILES.korean,
  'NotoSansHebrew-Regular.ttf': FONT_FILES.hebrew,
  'NotoSansJP-Regular.otf': FONT_FILES.japanese,
  'NotoSans-Regular.ttf': FONT_FILES.regular,
}

async function fetchToMemory(address: string): Promise<string> {
  const response = await fetch(address)
  if (!response.ok) throw await HttpError.fromResponse(response)
  return URL.createObjectURL(await response.blob())
}

/** Fonts for texts whose own font is missing in the file, fetched once in the life of the page. */
export const loadFallbackFontUrls = once((): Promise<FallbackFont[]> => {
  const fonts = Object.entries(FALLBACK_FONTS).map(async ([name, address]) => ({
    name,
    url: await fetchToMemory(address),
  }))
  return Promise.all(fonts)
}) as () => Promise<FallbackFont[]>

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
  // Fetched beside the worker's own code. Whoever waits for the fonts hears of a failure.
  loadFallbackFontUrls().catch(() => undefined)
  const worker = new Worker(new URL('../../pdf-worker/worker.ts', import.meta.url), { type: 'module' })
  worker.addEventListener('error', ({ message }) =>
    console.error('[pdfsdk] worker failed to start', message || '(no message: module graph failed to load)'),
  )
  worker.addEventListener('messageerror', () => console.error('[pdfsdk] worker messageerror'))
  registerWorkerForReports(worker)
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
