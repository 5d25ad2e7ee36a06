import type { AppRoute, RouteQuery } from '@/core/navigation/routes'
import {
  deletedDocumentsEmptyPath,
  deletedDocumentsPath,
  documentAccessApprovePath,
  documentAccessRejectPath,
  documentAccessRequestPath,
  documentAnonymousAccessPath,
  documentInviteDetailsPath,
  documentInvitesAcceptPath,
  documentInvitesPath,
  documentLinkConsumePath,
  documentLinksRolePath,
  documentMigratePath,
  documentPath,
  documentRecentPath,
  documentRestorePath,
  documentsPath,
  documentsV2Path,
  documentTagPath,
  documentThumbnailsPath,
  documentUriPath,
  documentUserPath,
} from './endpoints'
import {
  httpDelete,
  httpGet,
  httpGetWith,
  httpHead,
  httpPatch,
  httpPost,
  httpPostBodyOnly,
  httpPostNoBody,
  httpPostWith,
  httpPutNoBody,
  jsonHeaders,
} from './http-client'

// ---- lists ----

type Paged<Field extends string, Item> = Partial<Record<Field, readonly Item[]>> & {
  readonly continuationToken?: string | null
}

/** Asks for one page of a list after the other. */
async function fetchAllPages<Field extends string, Item>(
  field: Field,
  fetchPage: (token?: string) => Promise<Paged<Field, Item>>,
): Promise<Item[]> {
  const items: Item[] = []
  for (let token: string | null | undefined; ; ) {
    const page = await fetchPage(token ?? undefined)
    for (const item of page[field] ?? []) items.push(item)
    token = page.continuationToken
    if (!token) return items
  }
}

const pagedGet = <Item>(route: AppRoute) => {
  const fetchPage = httpGet<Paged<'documents', Item>>(route)
  return (query: RouteQuery = {}) =>
    fetchAllPages('documents', (token) =>
      fetchPage(null, { ...(query as object), ...(token && { continuationToken: token }) }),
    )
}

/** Own documents and those of others, without the trash */
export const fetchAllDocuments = <Item>(query?: RouteQuery) => pagedGet<Item>(documentsPath)(query)
export const fetchAllDeletedDocuments = <Item>(query?: RouteQuery) => pagedGet<Item>(deletedDocumentsPath)(query)

// ---- one document ----

/** Where the file of a document can be downloaded for a while. */
export const fetchDocumentUri = httpGet<{ uri?: string }>(documentUriPath)
/** The document with its pages, as the server keeps it. */
export const fetchDocument = httpGet<{ document?: { apv?: number | null } }>(documentPath)
/** Its header "x-document-version" says whether there is something new. */
export const headDocument = httpHead<{ status: number; headers: Readonly<Record<string, string>> }>(documentPath)
export const fetchDocumentThumbnails = httpGet<{ uris: readonly string[] }>(documentThumbnailsPath)
export const createDocumentRequest = httpPostBodyOnly<{ documentId?: string } | null>(documentsV2Path)
export const patchDocument = httpPatch(documentPath)
export const migrateDocument = httpPatch(documentMigratePath)
export const setDocumentTags = httpPost<unknown, { AddTags: readonly string[]; RemoveTags: readonly string[] }>(
  documentTagPath,
)
/** `dateAccessed` goes into the query. */
export const markDocumentRecent = httpPutNoBody(documentRecentPath)

export const deleteDocument = httpDelete(documentPath)
export const restoreDocument = httpPostNoBody(documentRestorePath)
/** Of these, only what is still in the trash */
export const emptyDeletedDocuments = httpPostBodyOnly<unknown, { documentIds: readonly string[] }>(
  deletedDocumentsEmptyPath,
)

// ---- people ----

/** One request for each person */
export const inviteToDocument = httpPost<unknown, { inviteeRole: string; invitee: string; id: string }>(
  documentInvitesPath,
)
export const acceptDocumentInvitation = httpPostNoBody<{ documentId: string }>(documentInvitesAcceptPath)

export interface InvitationDetails {
  readonly title?: string
  readonly thumbnail?: string
  readonly owner?: string
  readonly ownerAvatar?: string
  readonly creator?: string
  readonly creatorAvatar?: string
  readonly role?: string
}

/** Whoever was invited may have no account yet. */
const withoutToken = { headers: jsonHeaders }
export const fetchInvitationDetails = httpGetWith(withoutToken)<{ result: InvitationDetails }>(
  documentInviteDetailsPath,
)

export const fetchDocumentLink = httpGet<{ documentId: string }>(documentLinkConsumePath)
export const createDocumentLink = httpPost<{ link: string }, { allowAnonymous: boolean }>(documentLinksRolePath)
export const deleteDocumentLink = httpDelete(documentLinksRolePath)

/** The account that may open the document, and what signs it in */
interface LinkAnswer {
  readonly userId: string
  readonly documentId: string
  readonly secret: string
}
export const consumeLinkSignedIn = httpPost<LinkAnswer, { clientId: string }>(documentAnonymousAccessPath)
export const consumeLinkAnonymously = httpPostWith(withoutToken)<LinkAnswer, { clientId: string }>(
  documentAnonymousAccessPath,
)

export const setDocumentUserRole = httpPost<unknown, { role: string }>(documentUserPath)
export const removeDocumentUser = httpDelete(documentUserPath)

export const requestDocumentAccess = httpPost(documentAccessRequestPath)
export const approveDocumentAccess = httpPostNoBody(documentAccessApprovePath)
export const rejectDocumentAccess = httpPostNoBody(documentAccessRejectPath)
