/*
 * Turns files chosen in a drive into documents and shows them. The files are taken one after
 * another: a document whose source has the same id is shown again, otherwise the content is
 * downloaded, stored as a local document and then uploaded. A file that can't be fetched gets its
 * own message and doesn't stop the next one. A failed upload is settled apart from that, because
 * by then the document exists. Once the loop is over, the page may give way to the native
 * application that the address asked for.
 */
import { hasStatus } from '@/core/errors'
import { PDF_AND_IMAGE_MIME_LIST } from '@/core/files/file-types'
import { getHistory, pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { getState } from '@/core/store/access'
import { getDocumentAnnotations } from '@/documents/annotations/collection'
import { deleteDocumentsAction } from '@/documents/operations/trash'
import { type DocumentRecord, type FileSource, isCloudDocument } from '@/documents/store/document-records'
import { findDocument, getDocumentEntries } from '@/documents/store/documents-slice'
import { isFileUnreadable } from '@/documents/worker/open-failure'
import { createLocalDocument, uploadDocumentsToCloud } from '@/sync/local-documents'
import { forgetMessage, messageError, pushMessage } from '@/ui/toasts/toasts-slice'
import { type CloudFile, downloadCloudFile } from './cloud-files'
import type { UsableAccount } from './connected-accounts'
import { DRIVES, type DriveKey } from './drives'
import { getFileSourceInfo } from './file-sources'
import { nativeAppLink } from './native-links'

const OPENING = 'OPEN_EXTERNAL_DOCUMENT'
const NOT_OPENED = 'EXTERNAL_DOCUMENT_FAIL_OPEN'

/**
 * An empty url or driveId is left out altogether, as spreading an empty string or undefined adds
 * no key.
 */
function sourceOf(key: DriveKey, account: UsableAccount, file: CloudFile): FileSource {
  const { id, url, driveId, mimeType, sourceName } = file
  return {
    name: sourceName ?? DRIVES[key].sourceName,
    id,
    mimeType,
    sourceUserId: account.providerUserId,
    sourceUserEmail: account.email.toLowerCase(),
    lastSyncDate: new Date().toISOString(),
    syncEnabled: PDF_AND_IMAGE_MIME_LIST.includes(mimeType),
    ...(url && { url }),
    ...(driveId && { driveId }),
  }
}

/**
 * The file's id alone decides; neither the drive nor the account is compared.
 */
const findDocumentOf = ({ id }: CloudFile): DocumentRecord | undefined =>
  Object.values(getDocumentEntries(getState())).find(({ fileSource }) => fileSource?.id === id)

/**
 * A page counts once it holds an entry: { 0: {} } gives false, { 0: {}, 1: { a: … } } gives true.
 * A document without any annotations in the store gives false.
 */
const hasMarkups = (documentId: string) =>
  Object.values(getDocumentAnnotations(getState(), { documentId }) ?? {}).some((page) => Object.keys(page).length > 0)

/** The file is to blame: the server refuses in other words when it is busy, or somebody isn't signed in. */
const isUseless = (failure: unknown) => hasStatus(failure, 400, 413, 415, 422) || isFileUnreadable(failure)

/** What was drawn since is worth more than a tidy list. */
async function afterFailedUpload({ id, title }: DocumentRecord, failure: unknown): Promise<void> {
  // A 503 keeps the document whatever is in it. A 415 keeps it if something was drawn on it, and
  // otherwise goes on to the deletion below.
  if (!isUseless(failure) || hasMarkups(id)) {
    const reason = `"${title}" is open, but could not be uploaded. Until it is, changes stay on this device.`
    messageError(reason, { messageId: NOT_OPENED })
    return
  }
  await deleteDocumentsAction([id])
  // Somebody may have gone on to another document.
  if (getHistory().location.pathname === documentRoute({ documentId: id })) pushLocation('/')
  const reason = `The file "${title}" is invalid or not supported. Please choose another file.`
  messageError(reason, { messageId: NOT_OPENED, timeout: 'none' })
}

async function openCloudFile(key: DriveKey, account: UsableAccount, file: CloudFile): Promise<DocumentRecord> {
  const known = findDocumentOf(file)
  if (known) {
    pushLocation(documentRoute({ documentId: known.id }))
    return known
  }
  const fileSource = sourceOf(key, account, file)
  // This comes before the document is created, so a failed download leaves nothing behind and is
  // reported by the loop in openCloudFiles.
  const content = await downloadCloudFile(DRIVES[key].drive, account, file)
  // The upload is started by hand below, where its failure can be caught.
  const options = { withoutAutoUpload: true }
  const document = await createLocalDocument({ file: content, fileSource, title: file.name }, options)
  // Without this catch a refused upload would reach the caller's loop, which would tell the user
  // that the file could not be fetched.
  await uploadDocumentsToCloud([document.id]).catch((failure) => afterFailedUpload(document, failure))
  return document
}

/** Makes documents of files in a drive, each tied to its place there. One that was opened before is shown again. */
export async function openCloudFiles(
  key: DriveKey,
  account: UsableAccount,
  files: readonly CloudFile[],
): Promise<readonly DocumentRecord[]> {
  // Opening leaves this address.
  const platform = new URLSearchParams(getHistory().location.search).get('openInPlatform')
  const { name } = getFileSourceInfo({ name: DRIVES[key].sourceName })
  const opening = { type: 'info', children: `Opening file from ${name}...` } as const
  pushMessage(opening, { messageId: OPENING, timeout: 'none' })
  const documents: DocumentRecord[] = []
  try {
    for (const file of files) {
      try {
        documents.push(await openCloudFile(key, account, file))
      } catch (failure) {
        console.error('Opening a file of a drive failed', failure)
        messageError(`"${file.name}" could not be fetched from ${name}. Check your connection, then try again.`)
      }
    }
  } finally {
    // The notice has no timeout, so it has to be taken away here, however the loop ends.
    forgetMessage(OPENING)
  }
  // The records in the list date from before their upload, so each is looked up again in the
  // store. The first that is in the cloud by now is the one handed over.
  const shared = documents.find(({ id }) => isCloudDocument(findDocument(id)))
  const link = shared && nativeAppLink(platform, shared.id)
  if (link) window.location.replace(link)
  return documents
}
