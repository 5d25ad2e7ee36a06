import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { getCloudDocuments } from '@/documents/operations/cloud-documents'
import { setDocumentStatusAction, updateExternalSyncAction } from '@/documents/operations/document-edits'
import { DOCUMENT_STATUS, type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { changeDocument, findDocument } from '@/documents/store/documents-slice'
import { authorizeDrive } from '@/integrations/cloud-drives/authorization'
import { DRIVES, driveKeyOfSource } from '@/integrations/cloud-drives/drives'
import { tellDriveFailure } from '@/integrations/cloud-drives/use-drive'
import { documentExportPath } from '@/services/endpoints'
import { refusalOf } from '@/services/refusals'
import { fileUploadCreate } from '@/services/uploads'
import { withActions } from '@/ui/toasts/toast-actions'
import { forgetMessage, messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import { loadExport } from '../download'
import { tellSignatureEnd } from '../signature-end'

async function disableSync({ id, fileSource }: DocumentRecord): Promise<void> {
  if (fileSource?.syncEnabled) await updateExternalSyncAction({ documentId: id, syncEnabled: false })
}

/** One message tells how a document stands with its drive. */
export const aboutDriveOf = (documentId: string) => ({ messageId: `drive ${documentId}` })

/** Signs in to the drive again, as the person whose file it is; false for anybody else, or nobody. */
export async function reauthorizeFileSource(documentId: string): Promise<boolean> {
  let isDone = false
  await tellDriveFailure(async () => {
    const document = findDocument(documentId)
    const source = document?.fileSource
    const key = driveKeyOfSource(source)
    if (!document || !source || !key) return
    const { drive } = DRIVES[key]
    const { sourceUserId, sourceUserEmail } = source
    const loginHint = { googledrive: sourceUserId, onedrive: sourceUserEmail, dropbox: undefined }[drive]
    const account = await authorizeDrive(drive, { loginHint, mustSignIn: drive === 'dropbox' })
    if (!account) {
      await disableSync(document)
      return
    }
    if (sourceUserId && sourceUserId !== account.providerUserId) {
      setDocumentStatusAction(documentId, DOCUMENT_STATUS.incorrectAccount)
      const text = `You signed in as ${account.email}. Sign in as ${sourceUserEmail ?? 'the owner of the file'}.`
      messageError(text, aboutDriveOf(documentId))
      return
    }
    if (!sourceUserId || !sourceUserEmail) {
      const [userId, email] = [account.providerUserId, account.email]
      await updateExternalSyncAction({ documentId, sourceUserId: userId, sourceUserEmail: email })
    }
    changeDocument(documentId, { status: 0 })
    forgetMessage(aboutDriveOf(documentId).messageId)
    isDone = true
  })
  return isDone
}

type Reaction = (document: DocumentRecord) => unknown

const REACTIONS: Readonly<Record<string, Reaction | undefined>> = {
  // A window that opens long after a click would be blocked. The server doesn't ask again before somebody has signed in.
  NoValidAccessToken: ({ id }) =>
    messageError(
      withActions('Invalid authentication token. Please reauthorize your account and try again.', {
        'Sign in': () => reauthorizeFileSource(id),
      }),
      { ...aboutDriveOf(id), timeout: 'none' },
    ),
  ExternalFileNotFound(document) {
    setDocumentStatusAction(document.id, DOCUMENT_STATUS.notFound)
    messageError(
      'The file you are attempting to sync does not exist in the external storage.',
      aboutDriveOf(document.id),
    )
    return disableSync(document)
  },
  ExternalSyncNotEnabled: ({ id }) =>
    messageError(
      'The external synchronization feature is currently inactive. Please enable it to ensure proper functionality.',
      aboutDriveOf(id),
    ),
  InsufficientPermission(document) {
    setDocumentStatusAction(document.id, DOCUMENT_STATUS.readonly)
    messageError(
      'Sorry, you do not have the necessary permissions to write the file to external storage. Please check and update your permissions to proceed.',
      aboutDriveOf(document.id),
    )
    return disableSync(document)
  },
  ExternalFileUpdated({ id }) {
    setDocumentStatusAction(id, DOCUMENT_STATUS.conflict)
    messageError('The external file has been updated.', aboutDriveOf(id))
  },
}

/** Says what the drive wants, and leads to what can be done. Only the owner can do something. */
export async function handleExternalSyncError(failure: unknown, documentId: string): Promise<void> {
  const document = findDocument(documentId)
  if (!document || document.ownerId !== getCurrentUserId(getState())) return
  const react = REACTIONS[refusalOf(failure) ?? '']
  if (react) await react(document)
  else messageCritical('exporting document', failure)
}

// ---- writing ----

/** Documents whose file in the drive has no signature any more: nobody wants to read so after each change. */
const unsigned = new Set<string>()

function tellUnsigned(documentId: string): void {
  if (!unsigned.has(documentId)) tellSignatureEnd([findDocument(documentId)?.title ?? ''])
  unsigned.add(documentId)
}

interface WriteOptions {
  /** Also over what others have changed in the drive */
  readonly isOverwrite?: boolean
  /** Asked for by the user, whatever the document's settings say */
  readonly isManual?: boolean
}

/** Brings the document back into the drive that its file came from; false when the drive refused and that was said. */
export async function exportDocumentToCloud(
  documentId: string,
  { isOverwrite = false, isManual = false }: WriteOptions = {},
): Promise<boolean> {
  if (!isCloudDocument(findDocument(documentId))) return false
  const end = () => changeDocument(documentId, { isSyncing: false })
  // All windows show it, and this one may be closed before its end.
  window.addEventListener('pagehide', end)
  changeDocument(documentId, { isSyncing: true })
  try {
    // As it was last seen here, it would take back in the drive what others have done since.
    await getCloudDocuments()?.fetchWhole(documentId)
    const { exportDocument } = await loadExport()
    // What is drawn from here on goes into the drive the next time.
    const began = performance.now()
    const file = await exportDocument(documentId, { onSignatureEnd: () => tellUnsigned(documentId) })
    const path = () => {
      const age = Math.round(performance.now() - began)
      return documentExportPath({ documentId }, { overwrite: isOverwrite, manual: isManual, age })
    }
    let lastSyncDate: string | undefined
    await fileUploadCreate(
      { id: documentId, kind: 'exportDocument', path, file },
      { onSuccess: (answer) => ({ lastSyncDate } = JSON.parse(answer)) },
    )
    const fileSource = findDocument(documentId)?.fileSource
    const synced = fileSource && lastSyncDate && { fileSource: { ...fileSource, lastSyncDate } }
    changeDocument(documentId, { isSyncing: false, status: 0, ...synced })
    forgetMessage(aboutDriveOf(documentId).messageId)
    return true
  } catch (failure) {
    end()
    await handleExternalSyncError(failure, documentId)
    return false
  } finally {
    window.removeEventListener('pagehide', end)
  }
}
