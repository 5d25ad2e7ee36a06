import { createKeyValueStore } from '@/core/storage/key-value-store'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { parse } from '@/core/store/stored-records'
import type { DocumentKey } from '@/core/values/document-keys'
import { mapValues, recordsById } from '@/core/values/records'
import { collectAnnotationData, type DocumentAnnotationData } from '../annotations/document-state'
import { type BookmarkRecord, bookmarksForOffload } from '../store/bookmarks'
import type { PageRecord } from '../store/page-records'
import { type PageScale, scalesOfPages } from '../store/page-scales'
import { getDocumentPageIds, getDocumentPages, getPageAtIndex } from '../store/pages-slice'

const DOCUMENT_DATA_VERSION = 2

type ById<T> = Readonly<Record<string, T>>

/**
 * What the store holds of a document's pages, for the time while another document is on the screen. All by id: so what
 * several windows have done can be joined.
 */
export interface DocumentDataRecord extends DocumentAnnotationData {
  readonly version: typeof DOCUMENT_DATA_VERSION
  readonly pages: ById<PageRecord>
  /** Absent as long as nobody knows them. */
  readonly bookmarks?: ById<BookmarkRecord>
  readonly calibrations: ById<PageScale>
}

/** The inner `data` is the JSON text of a `DocumentDataRecord`. */
export const documentDataStore = createKeyValueStore<{ data: { documentId: string; data: string } }>(
  'documentDataStore',
)
if (typeof window === 'object') Object.assign(window, { getDocumentsDataStore: () => documentDataStore })

export const collectDocumentData = ({ documentId }: DocumentKey, state: RootState): DocumentDataRecord => ({
  version: DOCUMENT_DATA_VERSION,
  pages: recordsById(getDocumentPages(documentId)(state)),
  ...collectAnnotationData({ documentId }, state),
  ...bookmarksForOffload(documentId, state),
  calibrations: scalesOfPages(getDocumentPageIds(documentId)(state))(state),
})

/** An interrupted reading of a file's markups starts again. */
const withoutInterruptedRead = (page: PageRecord): PageRecord =>
  page.documentAnnotationsStatus === 'inProgress' ? { ...page, documentAnnotationsStatus: undefined } : page

const toText = (data: DocumentDataRecord): string =>
  JSON.stringify({ ...data, pages: mapValues(data.pages, withoutInterruptedRead) })

export const writeDocumentData = (documentId: string, data: DocumentDataRecord): Promise<unknown> =>
  documentDataStore.set(documentId, { data: { documentId, data: toText(data) } })

/** Earlier versions wrote lists, and the first page stayed in memory alone. */
interface ListedData extends DocumentAnnotationData {
  readonly version: 1
  readonly pages: readonly PageRecord[]
  readonly bookmarks?: readonly BookmarkRecord[]
  readonly calibrations?: readonly (PageScale | null)[]
}

function byId(documentId: string, { bookmarks, calibrations = [], ...data }: ListedData): DocumentDataRecord {
  // Damage may have taken it: without its size, the file tells of it again.
  const first = getPageAtIndex(documentId, 0)(getState()) ?? { id: `${documentId}/0`, index: 0, order: -1 }
  return {
    ...data,
    version: DOCUMENT_DATA_VERSION,
    pages: recordsById([first, ...data.pages]),
    ...(bookmarks && { bookmarks: recordsById(bookmarks) }),
    calibrations: Object.fromEntries(calibrations.flatMap((scale) => (scale ? [[scale.pageId, scale]] : []))),
  }
}

/** A damaged one is as good as none: it would keep the document closed for ever. */
export async function readDocumentData(documentId: string): Promise<DocumentDataRecord | undefined> {
  const stored = await documentDataStore.get(documentId)
  const data = parse(stored?.val.data.data) as DocumentDataRecord | ListedData | undefined
  return data?.version === 1 ? byId(documentId, data) : data
}
