import { loadPart } from '@/core/async/load-part'
import { appConfig } from '@/core/platform/environment'
import { wordsOf } from '@/core/values/text'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { OpenFileRequest } from './open-from-url'

async function open(request: OpenFileRequest): Promise<void> {
  try {
    const { openFileFromUrl } = await loadPart(() => import('./open-from-url'))
    await openFileFromUrl(request)
  } catch (failure) {
    messageCritical('opening document', failure)
  }
}

/** From the start of the application on, lets pages around it hand over files. */
export function listenForOpenFile(): void {
  window.addEventListener('openFile', (event) => void open((event as CustomEvent<OpenFileRequest>).detail))
  window.addEventListener('message', ({ data, origin }: MessageEvent<(OpenFileRequest & { type?: string }) | null>) => {
    if (data?.type !== 'openFile') return
    if (origin === window.location.origin || wordsOf(appConfig.fileLoaderOrigins).includes(origin)) void open(data)
  })
}
