import { UnexpectedError } from '@/core/errors'
import { type DocumentKey, isBookDocumentKey, type PageKey } from '@/core/values/document-keys'
import {
  annotationsBulkPath,
  pageAnnotationsBatchPath,
  pageAnnotationsHashPath,
  pageAnnotationsIndexPath,
  postAnnotationsBulkPath,
  postPageAnnotationsPath,
} from '@/services/endpoints'
import { httpGet, httpPost } from '@/services/http-client'
import type { IncomingCommand } from './server-annotations/incoming-commands'
import type { AnnotationCommandBatch } from './server-annotations/outgoing-commands'

/** A markup as the server has it. */
export type StoredMarkup = Omit<IncomingCommand, 'commandType'>

/** What became of one command; none for a command means that it was taken. */
export interface AnnotationCommandResult {
  readonly cmdId: string
  readonly isSuccess: boolean
  readonly error?: string
  readonly errorCode?: string
  readonly annotId?: string
  readonly layerId?: string
  /** What stands instead, when somebody else's change came first. */
  readonly stored?: StoredMarkup
}

/** How commands are written; not the version of the document. */
const COMMANDS_VERSION = { apv: 2 }

/** In a combined view each drawing is a document of one page. */
function pageParams(pageKey: PageKey): { documentId: string; pageId: string } {
  const isDrawing = isBookDocumentKey(pageKey) && pageKey.kind === 'drawing'
  UnexpectedError.assertSentry(!isDrawing || pageKey.page === 1, 'command: kind is drawing but target page is not 1', {
    pageKey,
  })
  return { documentId: pageKey.documentId, pageId: pageKey.pageId }
}

const postToPage = httpPost<readonly AnnotationCommandResult[], AnnotationCommandBatch>(postPageAnnotationsPath)
const postToDocument = httpPost<
  Readonly<Record<string, readonly AnnotationCommandResult[]>>,
  Readonly<Record<string, AnnotationCommandBatch>>
>(postAnnotationsBulkPath)

/** Up to 50 commands of one page. */
export const postPageCommands = (pageKey: PageKey, batch: AnnotationCommandBatch) =>
  postToPage(pageParams(pageKey), batch, COMMANDS_VERSION)

/** Up to 300 commands of a document, by the ids of their pages. */
export const postBulkAnnotationCommands = (
  { documentId }: Pick<DocumentKey, 'documentId'>,
  batches: Readonly<Record<string, AnnotationCommandBatch>>,
) => postToDocument({ documentId }, batches, COMMANDS_VERSION)

interface PageIndex {
  readonly hash?: string
  // Older servers call it otherwise.
  readonly clientHash?: string
  readonly changeToken?: string
  readonly annotations: readonly { readonly id: string; readonly revision?: number }[]
}

const getIndex = httpGet<PageIndex>(pageAnnotationsIndexPath)
const getHashCheck = httpGet<{ readonly isUpToDate?: boolean }>(pageAnnotationsHashPath)
const postForMarkups = httpPost<
  { readonly annotations: readonly StoredMarkup[] },
  { readonly batchIds: readonly string[] }
>(pageAnnotationsBatchPath)

/** Which markups a page has, and in which revisions. */
export async function fetchPageIndex(pageKey: PageKey) {
  const { hash, clientHash, changeToken, annotations } = await getIndex(pageParams(pageKey))
  return { hash: hash ?? clientHash ?? changeToken ?? '', annotations }
}

/** Whether nothing has changed since the page had this hash. */
export const fetchPageHashCheck = async (pageKey: PageKey, clientHash: string): Promise<boolean> =>
  (await getHashCheck({ ...pageParams(pageKey), clientHash })).isUpToDate === true

export const fetchPageMarkups = async (pageKey: PageKey, batchIds: readonly string[]) =>
  (await postForMarkups(pageParams(pageKey), { batchIds })).annotations

type MarkupOfPage = StoredMarkup & { readonly pageId: string }

/** Where the next answer goes on */
interface BulkPlace {
  readonly resumeOnPageId?: string | null
  readonly continuationToken?: string | null
}

const postForDocument = httpPost<
  BulkPlace & { readonly annotations: readonly MarkupOfPage[] },
  BulkPlace & { readonly pageIds: null }
>(annotationsBulkPath)

interface Portion {
  readonly markups: readonly MarkupOfPage[]
  readonly isLast: boolean
}

/** All markups of a document, as many at once as the server gives. */
export async function* fetchDocumentMarkups(documentId: string): AsyncGenerator<Portion> {
  let place: BulkPlace = { resumeOnPageId: null, continuationToken: null }
  do {
    const { annotations, ...next } = await postForDocument({ documentId }, { ...place, pageIds: null })
    yield { markups: annotations, isLast: !next.resumeOnPageId && !next.continuationToken }
    place = next
  } while (place.resumeOnPageId || place.continuationToken)
}
