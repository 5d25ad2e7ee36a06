import { createRpcClient, type RpcEndpoint } from '@/core/messaging/worker-rpc'
import { PDF_SERVICE_NAME, type PdfSdkHost } from './contract'

type CleanUp = () => unknown
export type Defer = (cleanUp: CleanUp) => void

/** The last registered goes first: pages before the document that they belong to. */
function runAll(cleanUps: CleanUp[]) {
  for (const cleanUp of cleanUps.reverse()) {
    try {
      void Promise.resolve(cleanUp()).catch((error) => console.error('Cleaning up failed', error))
    } catch (error) {
      console.error('Cleaning up failed', error)
    }
  }
}

/** Runs the body, then whatever it registered, also when it fails. */
export async function deferScopeAsync<T>(body: (defer: Defer) => Promise<T>): Promise<T> {
  const cleanUps: CleanUp[] = []
  try {
    return await body((cleanUp) => cleanUps.push(cleanUp))
  } finally {
    runAll(cleanUps)
  }
}

/** What the page does for the worker: other documents, stored pictures, news of a download. */
export const pdfHost = createRpcClient<PdfSdkHost>(() => globalThis as unknown as RpcEndpoint, PDF_SERVICE_NAME)

const REPORT_EVERY_MS = 100
let lastReport = 0

/** Tells whoever waits for a new file how much of it is made, from 0 to 1. */
export function reportProgress(part: number): void {
  const now = performance.now()
  if (now - lastReport < REPORT_EVERY_MS) return
  lastReport = now
  pdfHost.onFileProgress(part).catch(() => undefined)
}
