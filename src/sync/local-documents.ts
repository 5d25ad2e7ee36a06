import { getIsCurrentUserAnonymous, getUserFullName, signinAction } from '@/account/profile'
import { areSettingsLoaded, whenSettingsLoaded } from '@/account/settings-changes'
import { trackEvent } from '@/account/usage-events'
import { delayResolve, retry, serialQueue } from '@/core/async/calls'
import { hashFile } from '@/core/files/file-hash'
import { findFileType } from '@/core/files/file-types'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute } from '@/core/navigation/routes'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { setUnsaved } from '@/core/storage/unsaved-work'
import { dispatch, getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, getUserSettings, type UserRecord } from '@/core/user/current-user'
import { newId } from '@/core/values/ids'
import { convertFileToPdf } from '@/documents/files/file-conversion'
import { findStoredFile, hasStoredDocument, putDocumentFile } from '@/documents/storage/browser-storage'
import {
  type DocumentRecord,
  isCloudDocument,
  isCloudOrVirtual,
  isOfThisDevice,
} from '@/documents/store/document-records'
import {
  addDocument,
  changeDocument,
  changeDocuments,
  findDocument,
  getDocumentById,
  getDocumentEntries,
} from '@/documents/store/documents-slice'
import { getTabs } from '@/documents/store/tabs'
import { setPendingDocumentFile } from '@/documents/worker/open-documents'
import { headDocument } from '@/services/document-requests'
import { getAppDialogs } from '@/ui/app-dialogs'
import { uploadDocument } from './cloud-upload'

type DocumentFields = Partial<DocumentRecord>

const newLocalDocument = (id: string, user: UserRecord, fields: DocumentFields): DocumentRecord => ({
  id,
  isCloud: false,
  role: 'owner',
  createdAt: Date.now(),
  owner: getUserFullName(user),
  ownerId: user.id,
  ...fields,
})

const KEEP_AGAIN_MS = 10_000

/** Whoever has made room on the disk expects the file to be kept then. */
async function keepLater(id: string, pdf: File, title: string): Promise<void> {
  setUnsaved(id, true)
  const keep = async () => {
    await delayResolve(undefined, KEEP_AGAIN_MS)
    const isWanted = getDocumentById(id)(getState()) !== null && !(await hasStoredDocument(id))
    if (isWanted) await putDocumentFile(id, pdf.type, pdf, id, title)
  }
  await retry(keep, { attempts: Infinity })
  setUnsaved(id, false)
  tellSuccess(id)
}

/**
 * Every later opening finds the file there; the first one takes it from memory. Whoever only wants to read a file can do
 * so on a full disk, too, and hears that it won't be there tomorrow.
 */
async function keepFile(id: string, pdf: File, title: string, mustBeStored: boolean): Promise<void> {
  try {
    await putDocumentFile(id, pdf.type, pdf, id, title)
    // Asks the browser not to clear this application's files when space gets short.
    navigator.storage?.persist?.().catch(() => undefined)
  } catch (failure) {
    if (mustBeStored) throw failure
    console.error('Keeping the file of a new document failed', failure)
    tellUser(
      `"${title}" could not be kept on this device. Free some space, or download it before you close this page.`,
      id,
    )
    void keepLater(id, pdf, title)
  }
  setPendingDocumentFile(id, pdf)
}

interface NewFile {
  readonly file: File
  readonly id?: string
  readonly user: UserRecord
  readonly document?: DocumentFields
}

/** The record of a document whose file is kept already. Title and size are those of the picked file. */
async function createLocalDocumentFromFile(
  { file, id = newId(), user, document = {} }: NewFile,
  { storeDocument = false } = {},
): Promise<DocumentRecord> {
  const record = newLocalDocument(id, user, { title: file.name, fileSize: file.size, ...document })
  await keepFile(id, await convertFileToPdf(file), record.title ?? file.name, storeDocument)
  return record
}

/** Back from signing in, the screen of the first finds their ids in the address and uploads them. */
function signInToUpload([id = '', ...others]: readonly string[]): Promise<unknown> {
  const query = new URLSearchParams(window.location.search)
  query.set('uploadToCloud', [id, ...others].join())
  const redirectData = { redirect: { pathname: documentRoute({ documentId: id }), search: `?${query}` } }
  return dispatch(signinAction({ acrValues: { displaymode: 'cloud' }, redirectData }))
}

/** Whoever uploads what the server has lost of somebody else makes it their own. */
async function claimLost(ids: readonly string[]): Promise<void> {
  for (const documentId of ids) {
    const { status } = await headDocument({ documentId })
    if (status === 404) changeDocument(documentId, { lostSince: undefined, role: 'owner' })
  }
}

const isLostOfOthers = ({ lostSince, role }: DocumentRecord) => lostSince !== undefined && role !== 'owner'

/**
 * Brings documents of this device to the user's cloud storage. It is noted of all before the first one goes: whatever happens
 * meanwhile, the others follow. Ends when all are there, and fails with the first that the server refuses.
 */
export async function uploadDocumentsToCloud(ids: readonly string[], onUploaded?: (id: string) => void): Promise<void> {
  if (getIsCurrentUserAnonymous(getState())) {
    await signInToUpload(ids)
    return
  }
  const own = ids.filter((id) => isOfThisDevice(findDocument(id)))
  const lost = own.filter((id) => isLostOfOthers(findDocument(id) as DocumentRecord))
  if (lost.length > 0) await claimLost(lost)
  changeDocuments(Object.fromEntries(own.map((id) => [id, { isUploading: true }])))
  const uploads = await Promise.allSettled(
    own.map(async (id) => {
      await uploadDocument(id)
      if (isCloudDocument(findDocument(id))) onUploaded?.(id)
    }),
  )
  const failed = uploads.find((upload) => upload.status === 'rejected')
  if (failed) throw failed.reason
}

/** As long as the account's settings aren't here, it may be switched off there. */
export function isAutoUploadOn(state: RootState): boolean {
  return !getIsCurrentUserAnonymous(state) && areSettingsLoaded(state) && getUserSettings(state)?.autoSync !== false
}

export interface UploadOptions {
  /** Uploads whatever the user's settings say. */
  readonly forceUpload?: boolean | undefined
  readonly withoutAutoUpload?: boolean | undefined
  /** Lets the user invite others as soon as the document is uploaded. */
  readonly shareDocument?: boolean | undefined
}

interface LocalDocumentOptions extends UploadOptions {
  /** Fails when the device has no room for the file, instead of keeping it in memory. */
  readonly storeDocument?: boolean
  /** Leaves the document out of the list. */
  readonly dryRun?: boolean
  /** Says in the usage counts how the document came about; absent, it isn't counted. */
  readonly trackData?: Readonly<Record<string, unknown>>
  readonly withoutNavigation?: boolean
}

/** The document can be read and marked up meanwhile. */
function startUpload({ id }: DocumentRecord, { shareDocument }: UploadOptions): void {
  const share = () => getAppDialogs().openShareModal?.(id, 'invite')
  uploadDocumentsToCloud([id], shareDocument ? share : undefined).catch((failure) =>
    console.error('Uploading a new document failed', failure),
  )
}

/** Makes a document of this device, from a file or empty, and shows it. */
export async function createLocalDocument(
  { file, id: wantedId, ...fields }: DocumentFields & { readonly file?: File | undefined } = {},
  options: LocalDocumentOptions = {},
): Promise<DocumentRecord> {
  const id = wantedId ?? newId()
  const state = getState()
  const user = getCurrentUser(state)
  const document = file
    ? await createLocalDocumentFromFile({ file, id, user, document: fields }, options)
    : newLocalDocument(id, user, { ...fields, title: fields.title || 'New Document' })

  if (!options.dryRun) {
    addDocument(document)
    // Opened again, after the browser had thrown its file away
    changeDocument(id, document)
  }
  if (options.trackData) trackEvent('QuilloryPDF.CreateDocument', { platform: 'web', ...options.trackData })
  if (getIsCurrentUserAnonymous(state)) trackEvent('activation.localfile.open.anon')
  if (options.forceUpload) startUpload(document, options)
  else if (!options.withoutAutoUpload)
    whenSettingsLoaded(() => isAutoUploadOn(getState()) && startUpload(document, options))
  if (!options.withoutNavigation) setTimeout(() => pushLocation(documentRoute({ documentId: id })))
  return document
}

// ---- files that may be known ----

async function isMadeFrom(document: DocumentRecord, file: File, fileHash: string | undefined): Promise<boolean> {
  // Whoever copies a sheet for each student gives every copy a name: it becomes a document of its own.
  if ((document.fileName ?? document.title) !== file.name) return false
  const stored = await findStoredFile(document.id)
  const known = document.fileHash ?? (stored && (await hashFile(stored)))
  // The browser may throw a file away and leave its document's markups, which belong to whoever opens the file again.
  return known ? known === fileHash : !stored
}

interface OpenOptions extends UploadOptions {
  /** Only a document that is open in a tab is shown again: whoever hands over a blank form wants it blank. */
  readonly newUnlessOpen?: boolean
}

/** Reads the file only if there is a document that it may belong to. */
async function findDocumentOf(file: File, { newUnlessOpen }: OpenOptions): Promise<DocumentRecord | undefined> {
  const open = new Set(getTabs(getState()).map(({ documentId }) => documentId))
  const candidates = Object.values(getDocumentEntries(getState())).filter(
    (document) =>
      !isCloudOrVirtual(document) && document.fileSize === file.size && (!newUnlessOpen || open.has(document.id)),
  )
  if (candidates.length === 0) return undefined
  const fileHash = await hashFile(file)
  for (const document of candidates) if (await isMadeFrom(document, file, fileHash)) return document
  return undefined
}

/** What this device keeps of the file changes with its pages. Nobody has to wait for it. */
async function rememberHash(id: string, file: File): Promise<void> {
  const fileHash = await hashFile(file)
  if (fileHash) changeDocument(id, { fileHash, fileName: file.name })
}

/** Whoever opens the same file twice in a row gets the same document, too. */
const inTurn = serialQueue()

/** The document of a file: the one that was made from it before, with its markups, or a new one. */
export const openLocalFile = inTurn(async (picked: File, options: OpenOptions = {}): Promise<DocumentRecord> => {
  const type = await findFileType(picked)
  const file = type === picked.type ? picked : new File([picked], picked.name, { type })
  const known = await findDocumentOf(file, options)
  if (known && (await hasStoredDocument(known.id))) {
    if (options.forceUpload) startUpload(known, options)
    return known
  }
  const document = await createLocalDocument({ ...known, file }, { ...options, withoutNavigation: true })
  rememberHash(document.id, picked).catch((failure) => console.warn('Hashing a file failed', failure))
  return document
})
