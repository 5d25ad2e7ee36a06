import { createWorkerClient, type RpcClient, serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { PDF_SERVICE_NAME, type PdfSdkHost, type PdfSdkService, type Served } from '@/pdf-worker/contract'
import { CLIENT_OPTIONS, newPdfWorker } from './start-worker'

export interface OwnWorker {
  readonly sdk: RpcClient<PdfSdkService>
  /** Stops it in the middle of its work: what was asked for is never answered. */
  readonly end: () => void
}

/** A PDF worker for long work, beside which open documents stay quick. It makes one file after the other. */
export function startOwnWorker(
  onFileProgress: PdfSdkHost['onFileProgress'] = () => undefined,
  onSignatureEnd: PdfSdkHost['onSignatureEnd'] = () => undefined,
): OwnWorker {
  const worker = newPdfWorker()
  const host: Pick<Served<PdfSdkHost>, 'onFileProgress' | 'onSignatureEnd'> = { onFileProgress, onSignatureEnd }
  const stopHost = serveWorkerRpc(host, PDF_SERVICE_NAME, { interface: worker })
  return {
    sdk: createWorkerClient<PdfSdkService>(worker, PDF_SERVICE_NAME, CLIENT_OPTIONS),
    end() {
      worker.terminate()
      stopHost()
    },
  }
}
