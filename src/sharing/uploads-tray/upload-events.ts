import { useMemo } from 'react'
import { HttpError } from '@/core/errors'
import { useStoreSelector } from '@/core/store/access'
import { DOCUMENT_STATUS, type DocumentRecord, isUploadWanted } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { explainTooLarge, type FileUpload, getFileUploads } from '@/services/uploads'
import { translate } from '@/ui/messages/lookup'

type UploadState = 'waiting' | 'sending' | 'syncing' | 'done' | 'failed'

export interface UploadEvent {
  readonly upload: FileUpload
  readonly title: string
  readonly state: UploadState
  /** What went wrong, for the user */
  readonly reason?: string
}

export interface UploadGroup {
  readonly kind: 'cloudDocument' | 'documentTemplate'
  readonly events: readonly UploadEvent[]
  readonly state: 'failed' | 'running' | 'done'
  /** From 0 to 1, of all that go well */
  readonly progress: number
}

/** The server names what is wrong with a file. */
const REASONS = ['invalidPDF', 'passwordRequired', 'processingFailed'] as const

const { uploadCutOff, uploadWithoutRoom, uploadOnFullDevice, uploadFailed } = DOCUMENT_STATUS

const IS_SAFE = 'The document is whole on this device, and its upload goes on by itself.'

/** What an upload waits for */
const WAITING = new Map<unknown, string>([
  [uploadCutOff, `The server can’t be reached now. ${IS_SAFE}`],
  [uploadWithoutRoom, `The server has no room left. Tell whoever runs it. ${IS_SAFE}`],
  // Its file may be in the memory of this page alone.
  [
    uploadOnFullDevice,
    'This device has no space left. Free some and keep this page open: the upload goes on by itself.',
  ],
])

function explain({ error }: FileUpload, document: DocumentRecord | undefined): string {
  const tooLarge = explainTooLarge(error)
  if (tooLarge) return `${tooLarge} It stays on this device.`
  const answer = HttpError.is(error) ? String(error.body) : String(JSON.stringify(error))
  const reason = REASONS.find((type) => answer.includes(`"type":"${type}"`))
  if (reason) return translate(`uploads.${reason}`)
  // Between two waits, nothing has failed for good: over a slow line, the next try takes its time.
  const isGoingOn = isUploadWanted(document)
  return WAITING.get(document?.status) ?? (isGoingOn ? 'It is tried again now.' : translate('uploads.genericError'))
}

/** The file is there before what stands on its pages. */
function stateOf(upload: FileUpload, document: DocumentRecord | undefined): UploadState {
  if (upload.status === 'failed' || WAITING.has(document?.status) || document?.status === uploadFailed) return 'failed'
  if (upload.status === 'queueing') return 'waiting'
  if (upload.status === 'inProgress') return 'sending'
  return document && !document.isCloud ? 'syncing' : 'done'
}

function toGroup(kind: UploadGroup['kind'], events: readonly UploadEvent[]): UploadGroup {
  const good = events.filter(({ state }) => state !== 'failed')
  const progress = good.reduce((sum, { upload }) => sum + upload.progress, 0) / Math.max(1, good.length)
  const isDone = events.every(({ state }) => state === 'done')
  return { kind, events, progress, state: good.length < events.length ? 'failed' : isDone ? 'done' : 'running' }
}

/** What is being uploaded, and what was, until the user has seen it */
export function useUploadGroups(): readonly UploadGroup[] {
  const uploads = useStoreSelector(getFileUploads)
  const documents = useStoreSelector(getDocumentEntries)
  return useMemo(() => {
    const eventsOf = (kind: UploadGroup['kind']) =>
      Object.values(uploads).flatMap((upload): UploadEvent[] => {
        const document = kind === 'cloudDocument' ? documents[upload.id] : undefined
        // What is kept in step with a drive is uploaded again and again.
        if (upload.kind !== kind || document?.fileSource) return []
        const state = stateOf(upload, document)
        const title = document?.title || upload.fileName || 'Document'
        return [{ upload, title, state, ...(state === 'failed' && { reason: explain(upload, document) }) }]
      })
    return (['cloudDocument', 'documentTemplate'] as const)
      .map((kind) => toGroup(kind, eventsOf(kind)))
      .filter(({ events }) => events.length > 0)
  }, [uploads, documents])
}

/** Documents that others have taken back */
export function useRevokedDocuments(): readonly DocumentRecord[] {
  const documents = useStoreSelector(getDocumentEntries)
  return useMemo(() => Object.values(documents).filter(({ accessRevoked }) => accessRevoked), [documents])
}
