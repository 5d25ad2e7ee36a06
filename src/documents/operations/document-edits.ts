import { getUserFullName } from '@/account/profile'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { isImageMimeType } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser } from '@/core/user/current-user'
import { derivedId, newId } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import {
  createDocumentLink,
  deleteDocumentLink,
  fetchDocumentThumbnails,
  inviteToDocument,
  markDocumentRecent,
  migrateDocument,
  patchDocument,
} from '@/services/document-requests'
import { forgetFiltersOfTags } from '../store/document-filters'
import { type DocumentRecord, isCloudDocument, mapRole, sortTags } from '../store/document-records'
import { wishForTags } from '../store/document-wishes'
import {
  addDocument,
  changeDocument,
  changeDocuments,
  findDocument,
  getDocumentById,
  getDocumentEntries,
  incrementDocumentVersion,
  setDocumentOpenedAt,
} from '../store/documents-slice'
import type { DocumentRole } from '../store/role-permissions'
import { fetchDocumentAction } from './document-fetching'
import { sendOwnChange } from './own-changes'
import { sendDocumentWishes } from './wish-sender'

const sendEdit = (documentId: string, changes: object) =>
  sendOwnChange(documentId, () => patchDocument({ documentId }, changes))

export async function renameDocumentAction(documentId: string, title: string, isByTheUser = false): Promise<void> {
  if (isCloudDocument(findDocument(documentId))) await sendEdit(documentId, { title })
  changeDocument(documentId, { title, ...(isByTheUser && { isRenamed: true }) })
}

export async function markDocumentOpenedAction(documentId: string): Promise<void> {
  const [now, document] = [new Date(), findDocument(documentId)]
  setDocumentOpenedAt(documentId, now.getTime())
  if (!isCloudDocument(document) || document?.accessRevoked) return
  await markDocumentRecent({ documentId }, { dateAccessed: now.toUTCString() })
  incrementDocumentVersion(documentId, document?.version)
}

export const migrateDocumentAction = ({ documentId }: { documentId: string }): Promise<unknown> =>
  migrateDocument({ documentId })

/** They show at once. What the server refuses is taken back, and the caller's to tell. */
export async function updateDocumentTagsAction(
  documentIds: readonly string[],
  added: readonly string[],
  removed: readonly string[],
): Promise<ReadonlyMap<string, unknown>> {
  const message = `Adding ${added.length}, removing ${removed.length} tags.`
  addBreadcrumb({ level: 'info', category: 'documentTags', message, data: { documentIds } })
  // Those of a document of this device go there with it.
  const ofCloud = documentIds.filter((id) => isCloudDocument(findDocument(id)))
  wishForTags(ofCloud, added, removed)
  changeTags(documentIds, added, removed)
  const failures = ofCloud.length > 0 ? await sendDocumentWishes() : new Map<string, unknown>()
  const refused = documentIds.filter((id) => failures.has(id))
  changeTags(refused, removed, added)
  forgetFiltersOfTags(removed)
  return new Map(refused.map((id) => [id, failures.get(id)]))
}

function changeTags(ids: readonly string[], added: readonly string[], removed: readonly string[]): void {
  const tagsOf = (id: string) =>
    sortTags(uniqueValues([...added, ...(findDocument(id)?.tags ?? [])]).filter((tag) => !removed.includes(tag)))
  changeDocuments(Object.fromEntries(ids.map((id) => [id, { tags: tagsOf(id) }])))
}

export async function fetchThumbnailsAction({ documentId }: { documentId: string }): Promise<readonly string[]> {
  const { uris } = await fetchDocumentThumbnails({ documentId })
  changeDocument(documentId, { thumbnails: uris })
  return uris
}

export const setDocumentStatusAction = (documentId: string, status: number): void =>
  changeDocument(documentId, { status })

// ---- the file in a connected drive ----

interface ExternalSync {
  readonly documentId: string
  readonly syncEnabled?: boolean
  readonly sourceUserId?: string
  readonly sourceUserEmail?: string
  readonly syncFrequency?: string
}

const given = (fields: object) => Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))

export async function updateExternalSyncAction({ documentId, ...settings }: ExternalSync): Promise<void> {
  const { syncEnabled, syncFrequency, sourceUserId, sourceUserEmail } = settings
  const patch = {
    externalSyncEnabled: syncEnabled,
    externalSyncFrequency: syncFrequency,
    sourceUserId,
    sourceUserEmail,
  }
  await sendEdit(documentId, given(patch))
  const source = findDocument(documentId)?.fileSource
  if (source) changeDocument(documentId, { fileSource: { ...source, ...given(settings) } })
}

export async function unlinkExternalStorageAction(documentId: string): Promise<void> {
  await sendEdit(documentId, { unlinkExternalStorage: true })
  changeDocument(documentId, { fileSource: null })
}

export const canSyncExternalFile =
  (documentId: string) =>
  (state: RootState): boolean => {
    const document = getDocumentById(documentId)(state)
    const source = document?.fileSource
    if (!isCloudDocument(document) || document?.role !== 'owner' || !source) return false
    const { integrationPlatformType, deleted, name, mimeType = '' } = source
    const isPdfOrPicture = mimeType === 'application/pdf' || isImageMimeType(mimeType)
    return !integrationPlatformType && !deleted && name !== 'Slack' && isPdfOrPicture
  }

// ---- sharing ----

interface LinkTarget {
  readonly documentId: string
  readonly role: DocumentRole
}

const setShareLink = ({ documentId, role }: LinkTarget, link: string | null) =>
  changeDocument(documentId, { shareLinks: { ...findDocument(documentId)?.shareLinks, [role]: link } })

export async function createShareLinkAction(target: LinkTarget, options = { allowAnonymous: true }): Promise<string> {
  const { documentId, role } = target
  const { link } = await createDocumentLink({ documentId, role: mapRole(role) }, options)
  setShareLink(target, link)
  return link
}

/** Deletes the link that is shown: somebody else may have made another one since. */
export async function deleteShareLinkAction(target: LinkTarget): Promise<void> {
  const findLink = () => findDocument(target.documentId)?.shareLinks?.[target.role] as string | null | undefined
  const link = findLink()
  await deleteDocumentLink({ documentId: target.documentId, role: mapRole(target.role) }, { link })
  if (findLink() === link) setShareLink(target, null)
}

/** Names of invitations that were not answered yet: sent again, each is one, with one mail. */
const unanswered = new Map<string, string>()

async function invite(documentId: string, inviteeRole: string, invitee: string): Promise<void> {
  const key = `${documentId} ${inviteeRole} ${invitee}`
  const id = unanswered.get(key) ?? newId()
  unanswered.set(key, id)
  await inviteToDocument({ documentId }, { inviteeRole, invitee, id })
  unanswered.delete(key)
}

/** One outcome for each address, in their order */
export const inviteUsersAction = (
  { documentId }: { documentId: string },
  { role, emails }: { readonly role: DocumentRole; readonly emails: readonly string[] },
): Promise<PromiseSettledResult<unknown>[]> =>
  Promise.allSettled(emails.map((invitee) => invite(documentId, mapRole(role), invitee)))

/** After an upload, the document as the server has it */
export async function refreshUploadedDocumentAction({
  documentId,
  document,
}: {
  readonly documentId: string
  readonly document: { readonly pageCount?: number }
}): Promise<void> {
  await fetchDocumentAction({ documentId, data: document })
}

// ---- the combined view of several documents ----

const COMBINED_DOCUMENT_TITLE = 'Quillory-Combined'

export const getVirtualDocument = (state: RootState): DocumentRecord | undefined =>
  Object.values(getDocumentEntries(state)).find(({ isVirtual }) => isVirtual)

/** There is one at a time, also when two windows ask for it at once. */
export function createVirtualDocumentAction(): string {
  const known = getVirtualDocument(getState())
  if (known) return known.id
  const user = getCurrentUser(getState())
  const id = derivedId(`combined document of ${user.id}`)
  const owner = getUserFullName(user)
  addDocument({ id, isVirtual: true, role: 'owner', ownerId: user.id, owner, title: COMBINED_DOCUMENT_TITLE })
  return id
}

/** The next document that is put together isn't called after this one. */
export const forgetVirtualTitle = (documentId: string): void =>
  changeDocument(documentId, { title: COMBINED_DOCUMENT_TITLE, isRenamed: undefined, servedPageIds: undefined })
