import { serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { loadPdfEngine } from '@/engine/loader'
import { PDF_SERVICE_NAME } from './contract'
import { SERVED_METHODS, toWireError } from './service'

addEventListener('unhandledrejection', (event) => console.error('Unhandled rejection:', event.reason))

export async function serve(engine: WebAssembly.Module): Promise<void> {
  await loadPdfEngine(engine)
  serveWorkerRpc(SERVED_METHODS, PDF_SERVICE_NAME, { debug: true, onError: toWireError })
}
