// The worker's entry. Everything that reads, draws or writes PDF runs in here.

import { serveWorkerRpc } from '@/core/worker-rpc'
import { loadPdfEngine } from '@/engine/loader'
import { PDF_SERVICE_NAME } from './contract'
import { SERVED_METHODS, toWireError } from './service'

addEventListener('unhandledrejection', (event) => console.error('Unhandled rejection:', event.reason))

async function pdfWorkerMain() {
  try {
    await loadPdfEngine()
    serveWorkerRpc(SERVED_METHODS, PDF_SERVICE_NAME, { debug: true, onError: toWireError })
  } catch (error) {
    // Without the announcement of a ready service, no request will come.
    console.error('Error loading pdfsdk:', error)
  }
}

void pdfWorkerMain()
