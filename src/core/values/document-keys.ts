import { UnexpectedError } from '../errors'
import { shallowEqualObjects } from './records'

/** A document of the user's own, in the cloud or on this device. */
export interface PdfDocumentKey {
  documentId: string
}

/** A throw-away document that is never stored; at the same time the key of its only page. */
export interface VolatileDocumentKey {
  type: 'volatile'
  documentId: string
  page: 1
  pageId: string
}

export const MULTI_BOOK = 'multi-book'

/** A combined view of several server documents; each of its pages carries the key of the one that it comes from. */
export interface MultiBookDocumentKey {
  type: typeof MULTI_BOOK
  documentId: string
}

/** One file of an upload or conversion. */
export interface FileDocumentKey {
  fileId: string
  documentId: string
}

/** A revision of a server document. */
export interface BookDocumentKey {
  projectId: string
  /** For example "document" or "drawing". */
  kind: string
  bookId: string
  rev: number
  documentId: string
  /** The document is shown as a part of a combined view. */
  fromMultiBook?: boolean
}

/** Says which document is open and in which form; the fields that are present tell the form. */
export type DocumentKey =
  PdfDocumentKey | VolatileDocumentKey | MultiBookDocumentKey | FileDocumentKey | BookDocumentKey

/** A page of a document. Converted to text, it is the page's id, and so it can be the key of an object. */
export type PageKey = DocumentKey & {
  pageId: string
  /** The page number shown to the user, from 1. */
  page: number
}

type MaybeKey = DocumentKey | null | undefined

const hasFields = (key: MaybeKey, ...fields: string[]): boolean =>
  key !== null && key !== undefined && fields.every((field) => field in key)

export const isBookDocumentKey = (key: MaybeKey): key is BookDocumentKey =>
  hasFields(key, 'projectId', 'kind', 'bookId', 'rev', 'documentId')

export const isMultiBookPartKey = (key: MaybeKey): key is BookDocumentKey =>
  isBookDocumentKey(key) && key.fromMultiBook === true

export const isMultiBookDocumentKey = (key: MaybeKey): key is MultiBookDocumentKey =>
  hasFields(key, 'type') && (key as MultiBookDocumentKey).type === MULTI_BOOK

export const isMultiBookKey = (key: MaybeKey): key is BookDocumentKey | MultiBookDocumentKey =>
  isMultiBookPartKey(key) || isMultiBookDocumentKey(key)

export const isFileDocumentKey = (key: MaybeKey): key is FileDocumentKey => hasFields(key, 'fileId', 'documentId')

const isSpecialDocumentKey = (key: MaybeKey): key is FileDocumentKey | MultiBookDocumentKey | BookDocumentKey =>
  isFileDocumentKey(key) || isMultiBookDocumentKey(key) || isBookDocumentKey(key)

/** Also true for a throw-away document. */
export const isPdfDocumentKey = (key: MaybeKey): key is PdfDocumentKey | VolatileDocumentKey =>
  hasFields(key, 'documentId') && !isSpecialDocumentKey(key)

export const isVolatileDocumentKey = (key: MaybeKey): key is VolatileDocumentKey =>
  hasFields(key, 'type') && (key as VolatileDocumentKey).type === 'volatile'

export const isPersistentDocumentKey = (key: MaybeKey): key is PdfDocumentKey | BookDocumentKey =>
  !isVolatileDocumentKey(key) && (isBookDocumentKey(key) || isPdfDocumentKey(key))

export const bookDocumentId = ({ projectId, kind, bookId, rev }: Omit<BookDocumentKey, 'documentId'>): string =>
  [projectId, kind, bookId, rev].join('/')

export const withBookDocumentId = (key: Omit<BookDocumentKey, 'documentId'>): BookDocumentKey => ({
  ...key,
  documentId: bookDocumentId(key),
})

/** Known before the revision was ever opened: markups may go there already. */
export const bookPageId = ({ documentId }: BookDocumentKey, index: number): string => `${documentId}/${index}`

export const volatileDocumentKey = (documentId: string): VolatileDocumentKey => ({
  type: 'volatile',
  documentId,
  page: 1,
  pageId: documentId,
})

interface PagePlace {
  pageId: string
  /** From 0. */
  index?: number | undefined
  pageIndex?: number | undefined
  documentKey: DocumentKey
}

export function makePageKey({ pageId, index, pageIndex, documentKey }: PagePlace): PageKey {
  // In a combined view every drawing is a document of one page.
  const isSinglePage = isMultiBookPartKey(documentKey) && documentKey.kind === 'drawing'
  const page = isSinglePage ? 1 : (index || pageIndex || 0) + 1
  // The conversion is a field of its own, so that a copy of the key keeps it.
  return { ...documentKey, pageId, page, toString: () => pageId } as PageKey
}

export function pageKeyOf(
  documentKey: DocumentKey,
  page: { id: string; index?: number | undefined; documentKey?: DocumentKey | undefined },
): PageKey {
  let key = documentKey
  if (isMultiBookDocumentKey(documentKey)) {
    if (page.documentKey) key = page.documentKey
    else new UnexpectedError('Page missing documentKey in multi-book.').captureInSentry()
  }
  return makePageKey({ pageId: page.id, index: page.index, documentKey: key })
}

export function documentKeyString(key: DocumentKey): string {
  return Object.entries(key)
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([, value]) => value)
    .join('_')
}

export const documentKeysEqual = (a: MaybeKey, b: MaybeKey): boolean => (a && b ? shallowEqualObjects(a, b) : !a && !b)

/** The revision that the address asks for; not-a-number when it names none. @public */
export const getQueryRevision = (): number =>
  Number.parseInt(new URLSearchParams(globalThis.location?.search).get('rev') ?? '', 10)

export const pickRevision = ({ queryRev, latestRev }: { queryRev: number; latestRev: number }): number =>
  queryRev > 0 ? queryRev : latestRev
