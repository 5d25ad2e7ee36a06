import { getUserFullName } from '@/account/profile'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import type { PdfDocumentKey } from '@/core/values/document-keys'
import { type PageApiRecord, type PageRecord, pageFromApi } from './page-records'
import type { DocumentRole } from './role-permissions'

/** The file in a cloud drive that a document was made from. */
export interface FileSource {
  /** The drive's name, for example "GoogleDrive". */
  readonly name?: string
  readonly deleted?: boolean
  readonly mimeType?: string
  readonly integrationPlatformType?: string | null
  readonly syncEnabled?: boolean
  readonly sourceUserId?: string
  readonly sourceUserEmail?: string
  readonly syncFrequency?: string
  readonly lastSyncDate?: string
  readonly [field: string]: unknown
}

export interface DocumentUser {
  readonly id: string
  readonly role?: DocumentRole
  readonly firstName?: string | null
  readonly lastName?: string | null
  readonly email?: string | null
  readonly avatar?: string | null
  readonly [field: string]: unknown
}

export interface SentDetails {
  readonly title: string
  readonly tags: readonly string[]
}

type ById<T> = Readonly<Record<string, T>>

/** Times are milliseconds since 1970. */
export interface DocumentRecord {
  readonly id: string
  readonly title?: string
  /** "guest" for a document that nobody was signed in for. */
  readonly ownerId?: string
  /** The owner's name. */
  readonly owner?: string
  /** What the current user may do. */
  readonly role?: DocumentRole
  /** Kept by the server; all others live on this device. */
  readonly isCloud?: boolean
  /** The combined view of several documents. */
  readonly isVirtual?: boolean
  readonly isReady?: boolean
  /** It is to go to the user's cloud storage, and isn't there yet. */
  readonly isUploading?: boolean
  /** While the file of a cloud drive is brought up to date. */
  readonly isSyncing?: boolean
  /** Of the pages that are here. */
  readonly version?: number
  /** The newest that the server has told of. */
  readonly cloudVersion?: number
  /** Version of the server's protocol for markups. */
  readonly apv?: number
  readonly users?: ById<DocumentUser>
  readonly userIds?: readonly string[]
  readonly userCount?: number
  /** Who was active lately. */
  readonly usersSample?: ById<DocumentUser>
  readonly userSampleIds?: readonly string[]
  /** By role; null once the link was deleted. */
  readonly shareLinks?: Readonly<Partial<Record<DocumentRole, unknown>>>
  readonly tags?: readonly string[]
  /** In bytes. */
  readonly fileSize?: number
  /** Of the file that a document of this device was made from, whatever has become of it since. */
  readonly fileHash?: string | undefined
  readonly fileName?: string
  readonly pageCount?: number
  readonly thumbnail?: unknown
  readonly thumbnails?: unknown
  readonly fileSource?: FileSource | null
  readonly metadata?: unknown
  readonly createdAt?: number
  readonly updatedAt?: number
  readonly updatedByMeAt?: number
  readonly openedAt?: number
  /** Present while the document is in the trash. */
  readonly deletedAt?: number
  /** Present until the server's list confirms a deletion made here. */
  readonly locallyDeletedAt?: number
  readonly accessRevoked?: boolean
  /** Fetched together with its pages. */
  readonly hasRemoteResources?: boolean
  /** The pages were read from the document's own file. */
  readonly hasRetrievedDataFromDocument?: boolean
  /** Those that a link opens together */
  readonly batchId?: string | undefined
  /** The user changed the title since the application was loaded. */
  readonly isRenamed?: boolean
  /** Of a combined document: the user has what was made of them, and the next one begins without them. */
  readonly servedPageIds?: readonly string[] | undefined
  /** One of `DOCUMENT_STATUS`. */
  readonly status?: number
  /**
   * The pages that the server was given, or will be in a moment, while a document of this device is on its way there. From
   * then on its own file stays as it is, and each page names the file that holds it.
   */
  readonly sentPageIds?: readonly string[]
  /** The name and tags that the server was given then: what others have made of them since stays. */
  readonly sentDetails?: SentDetails
  /** The bookmarks and layers that it was given then: what others have added since stays. */
  readonly sentPartIds?: readonly string[]
  /** An earlier version has sent a file by the document's name, which the server keeps. The pages may have changed since. */
  readonly uploadedHash?: string
  /** The server was set back to what it had then, and may lack what was done since. It is here, and goes there anew. */
  readonly lostSince?: number
  /** Where the file can be downloaded, for a document that the server doesn't keep. */
  readonly url?: string
  /** What the document's pages hold is not in memory. */
  readonly offloaded?: boolean
  /** It was written to this device's database instead. */
  readonly dataOffloaded?: boolean
}

export const DOCUMENT_STATUS = {
  readonly: 1,
  conflict: 2,
  notFound: 3,
  incorrectAccount: 4,
  uploadFailed: 5,
  /** The server can't be reached: it goes on by itself. */
  uploadCutOff: 6,
  /** The server's disk is full: it goes on by itself, too. */
  uploadWithoutRoom: 7,
  /** This device has no room for what belongs to an upload: as soon as there is some, it goes on. */
  uploadOnFullDevice: 8,
} as const

type MaybeDocument = DocumentRecord | null | undefined

export const isCloudDocument = (document: MaybeDocument): boolean => document?.isCloud === true
/**
 * Until the server has all of a document, it belongs to the device that sends it: nothing that comes from there changes it.
 * Whatever takes in news of the server asks this.
 */
export const isOfThisDevice = (document: MaybeDocument): boolean => Boolean(document) && !isCloudDocument(document)
export const isUploadWanted = (document: MaybeDocument): boolean =>
  isOfThisDevice(document) && document?.isUploading === true && !document.deletedAt
export const isCloudOrVirtual = (document: MaybeDocument): boolean =>
  Boolean(document?.isCloud) || Boolean(document?.isVirtual)
/** Each page names the file that holds it; else they all lie in the document's own one. */
export const hasPageFiles = (document: MaybeDocument): boolean =>
  isCloudOrVirtual(document) || document?.sentPageIds !== undefined
/** A document without a title is still on its way. */
export const isListable = ({ id, title, isVirtual, accessRevoked }: DocumentRecord): boolean =>
  Boolean(id && title) && !isVirtual && !accessRevoked

export const isDocumentDeleted = (document: MaybeDocument): boolean => Boolean(document?.deletedAt)
export const isLocallyDeleted = (document: MaybeDocument): boolean =>
  isDocumentDeleted(document) && Boolean(document?.locallyDeletedAt)

const isOwnCloudDocument = (document: MaybeDocument, userId: string): boolean =>
  isCloudDocument(document) && document?.ownerId === userId

/** Deleted, these go to the trash; all others are removed outright. */
export const isTrashable = (document: MaybeDocument, userId: string): boolean =>
  isOwnCloudDocument(document, userId) && !document?.fileSource
export const isSharedWithMe = (document: MaybeDocument, userId: string): boolean =>
  isCloudDocument(document) && document?.ownerId !== userId

/** Who works on what was made without an account reads their own name, as they do beside its markups. */
export const getOwnerName =
  ({ ownerId = '', owner }: DocumentRecord) =>
  (state: RootState): string | undefined =>
    isGuestUserId(ownerId) ? getUserFullName(getCurrentUser(state)) : owner

// ---- the server's form ----

const API_ROLES = { owner: 'Owner', admin: 'Admin', collaborator: 'Collaborator', reader: 'Reader' } as const

export type ApiRole = (typeof API_ROLES)[DocumentRole]

const OTHER_FORM = new Map<unknown, string>(
  Object.entries(API_ROLES).flatMap(([role, apiRole]) => [
    [role, apiRole],
    [apiRole, role],
  ]),
)

/** From the server's name of a role to ours, and back. */
export function mapRole(role: DocumentRole): ApiRole
export function mapRole(role: ApiRole): DocumentRole
export function mapRole(role: string | null | undefined): string | undefined
export function mapRole(role: string | null | undefined): string | undefined {
  return OTHER_FORM.get(role)
}

const roleFromApi = (role: string | null | undefined) => mapRole(role) as DocumentRole | undefined

function toTimestamp(date: string | null | undefined): number | null {
  const time = date ? Date.parse(date) : Number.NaN
  return Number.isNaN(time) ? null : time
}

type Maybe<T> = T | null | undefined

interface DocumentUserApiRecord {
  readonly id: string
  readonly role?: Maybe<string>
  readonly firstName?: Maybe<string>
  readonly lastName?: Maybe<string>
  readonly lastAccessedUtc?: Maybe<string>
  readonly avatar?: Maybe<string>
  readonly [field: string]: unknown
}

export interface DocumentApiRecord {
  readonly id: string | number
  readonly apv?: Maybe<number>
  readonly title?: Maybe<string>
  readonly ownerId?: Maybe<string>
  readonly ownerFirstName?: Maybe<string>
  readonly ownerLastName?: Maybe<string>
  readonly role?: Maybe<string>
  readonly version?: Maybe<number>
  readonly thumbnail?: unknown
  readonly thumbnails?: unknown
  readonly fileSize?: Maybe<number>
  readonly pageCount?: Maybe<number>
  readonly metadata?: unknown
  readonly users?: Maybe<readonly DocumentUserApiRecord[]>
  readonly recentUserActivityFrom?: Maybe<readonly DocumentUserApiRecord[]>
  readonly userCount?: Maybe<number>
  readonly uploadDate?: Maybe<string>
  readonly deletedUtc?: Maybe<string>
  readonly lastAccessedUtc?: Maybe<string>
  readonly lastModifiedUtc?: Maybe<string>
  /** One time, or one for each user. */
  readonly userLastModifiedUtc?: Maybe<string | ById<string>>
  readonly shareLinks?: Maybe<ById<unknown>>
  readonly tags?: Maybe<readonly string[]>
  readonly source?: Maybe<FileSource>
}

export interface DocumentWithPagesApiRecord {
  readonly document: DocumentApiRecord & { readonly pages: readonly PageApiRecord[] }
}

function usersFromApi(users: Maybe<readonly DocumentUserApiRecord[]>) {
  if (!users) return { ids: null, byId: null }
  const byId: ById<DocumentUser> = Object.fromEntries(
    users.map((user) => [user.id, { ...user, role: roleFromApi(user.role) }]),
  )
  return { ids: users.map(({ id }) => id), byId }
}

function shareLinksFromApi(links: Maybe<ById<unknown>>): DocumentRecord['shareLinks'] | null {
  if (!links) return null
  return Object.fromEntries(
    Object.entries(links).flatMap(([apiRole, link]) => {
      const role = mapRole(apiRole)
      return role ? [[role, link]] : []
    }),
  )
}

function ownerNameOf({ users, ownerId, ownerFirstName, ownerLastName }: DocumentApiRecord): string {
  const owner = users ? users.find(({ id }) => id === ownerId) : { firstName: ownerFirstName, lastName: ownerLastName }
  return getUserFullName(owner ?? {})
}

// "a9" comes before "a10".
const byText = new Intl.Collator(undefined, { numeric: true }).compare
export const sortTags = (tags: readonly string[]): readonly string[] => tags.toSorted(byText)

/** Fields that the server leaves empty are absent from the record, so that "has a value" is one question. */
export const documentFromApi =
  (currentUserId: string, extraFields: Partial<DocumentRecord> = {}) =>
  (document: DocumentApiRecord): DocumentRecord => {
    const { version, userLastModifiedUtc } = document
    const users = usersFromApi(document.users)
    const activeUsers = usersFromApi(document.recentUserActivityFrom)
    const ownModification =
      typeof userLastModifiedUtc === 'object' ? userLastModifiedUtc?.[currentUserId] : userLastModifiedUtc
    const fields: { [Field in keyof DocumentRecord]: DocumentRecord[Field] | null } = {
      id: String(document.id),
      apv: document.apv,
      title: document.title,
      ownerId: document.ownerId,
      owner: ownerNameOf(document),
      role: roleFromApi(document.role ?? document.users?.find(({ id }) => id === currentUserId)?.role),
      isCloud: true,
      isReady: true,
      isUploading: false,
      version,
      cloudVersion: version,
      users: users.byId,
      userIds: users.ids,
      userCount: document.userCount || document.users?.length || 0,
      usersSample: activeUsers.byId,
      userSampleIds: activeUsers.ids,
      shareLinks: shareLinksFromApi(document.shareLinks),
      tags: sortTags(document.tags ?? []),
      fileSize: document.fileSize,
      pageCount: document.pageCount,
      thumbnail: document.thumbnail,
      thumbnails: document.thumbnails,
      metadata: document.metadata,
      createdAt: toTimestamp(document.uploadDate),
      updatedAt: toTimestamp(document.lastModifiedUtc),
      updatedByMeAt: toTimestamp(ownModification),
      openedAt: toTimestamp(document.lastAccessedUtc),
      deletedAt: toTimestamp(document.deletedUtc),
      ...extraFields,
    }
    const present = Object.entries(fields).filter(([, value]) => value !== null && value !== undefined)
    return {
      ...Object.fromEntries(present),
      fileSource: extraFields.fileSource ?? document.source ?? null,
    } as DocumentRecord
  }

/** In the order of the document; ids decide between pages of one index, for older servers counted them. */
function pagesFromApi(pages: readonly PageApiRecord[], { id }: Pick<DocumentApiRecord, 'id'>): PageRecord[] {
  const documentKey: PdfDocumentKey = { documentId: String(id) }
  return pages
    .toSorted((a, b) => (a.index ?? 0) - (b.index ?? 0) || Number(a.id) - Number(b.id) || 0)
    .map(pageFromApi(documentKey))
}

export const documentWithPagesFromApi =
  (currentUserId: string, { pageCount }: { readonly pageCount?: number } = {}) =>
  ({ document }: DocumentWithPagesApiRecord): { document: DocumentRecord; pages: PageRecord[] } => {
    const { pages, ...fields } = document
    const currentUser = fields.users?.find(({ id }) => id === currentUserId)
    const lastAccessedUtc = currentUser ? currentUser.lastAccessedUtc : fields.lastAccessedUtc
    const extraFields = { hasRemoteResources: true, pageCount: pageCount ?? pages.length }
    return {
      document: documentFromApi(currentUserId, extraFields)({ ...fields, lastAccessedUtc }),
      pages: pagesFromApi(pages, fields),
    }
  }
