// The worker's entry. Everything that reads, draws or writes PDF runs in here.

import { serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { loadPdfEngine } from '@/engine/loader'
import { PDF_SERVICE_NAME } from './contract'

addEventListener('unhandledrejection', (event) => console.error('Unhandled rejection:', event.reason))

async function pdfWorkerMain() {
  try {
    // The engine is large: it is on its way while the rest of the worker loads.
    const [{ SERVED_METHODS, toWireError }] = await Promise.all([import('./service'), loadPdfEngine()])
    serveWorkerRpc(SERVED_METHODS, PDF_SERVICE_NAME, { debug: true, onError: toWireError })
  } catch (error) {
    console.error('Error loading pdfsdk:', error)
    // Reaches the page, which waits for this worker and then starts another one.
    reportError(error)
  }
}

void pdfWorkerMain()
