import { loadPart } from '@/core/async/load-part'
import type { DocumentRecord } from '@/documents/store/document-records'
import { fileLoaderOrigins, type LoadedFile } from './file-loader'

export interface OpenFileRequest extends LoadedFile {
  /** A file that is here already; then it isn't fetched from anywhere */
  readonly file?: File
  readonly shareDocument?: boolean
}

/** Makes a document of this device from a file that another page has given or named. */
export async function openFileFromUrl(
  { file, shareDocument, ...source }: OpenFileRequest,
  { withoutNavigation = false } = {},
): Promise<DocumentRecord> {
  const { createLocalDocument } = await loadPart(() => import('@/sync/local-documents'))
  const { loadFileThroughLoader } = await import('./file-loader')
  const fields = { file: file ?? (await loadFileThroughLoader(source)), title: source.fileName || 'New document' }
  return createLocalDocument(fields, { withoutAutoUpload: true, shareDocument, withoutNavigation })
}

async function open(request: OpenFileRequest): Promise<void> {
  try {
    await openFileFromUrl(request)
  } catch (failure) {
    const { messageCritical } = await import('@/ui/toasts/toasts-slice')
    messageCritical('opening document', failure)
  }
}

/** Lets pages around this one hand over files; returns what ends that. */
export function listenForOpenFile(): () => void {
  const onEvent = (event: Event) => void open((event as CustomEvent<OpenFileRequest>).detail)
  const onMessage = ({ data, origin }: MessageEvent<(OpenFileRequest & { type?: string }) | null>) => {
    if (data?.type !== 'openFile') return
    if (origin === window.location.origin || fileLoaderOrigins().includes(origin)) void open(data)
  }
  window.addEventListener('openFile', onEvent)
  window.addEventListener('message', onMessage)
  return () => {
    window.removeEventListener('openFile', onEvent)
    window.removeEventListener('message', onMessage)
  }
}
