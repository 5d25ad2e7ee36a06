import type { DocumentKey } from '@/core/document-keys'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import type { PageRecord, PageResourceReference } from '../pages/page-records'

/** Takes the file that holds a page, the page's index there and in the document, and the page's record, if there is one. */
export type UseResource<R> = (
  file: EngineDocumentRef,
  fileIndex: number,
  index: number,
  page: PageRecord | undefined,
) => R | Promise<R>

/** An open document. Its pages may lie in several files, each of which is held only while it is used. */
export interface DocumentHandle {
  readonly documentKey: DocumentKey
  readonly id: string
  readonly documentId: string
  /** Holds the file of this key while the function runs. */
  withResourceKey<R>(
    key: string,
    use: (file: EngineDocumentRef) => R | Promise<R>,
    resourceReference?: PageResourceReference,
  ): Promise<R>
  /** Holds the file of a page while the function runs. */
  withResource<R>(index: number, use: UseResource<R>): Promise<R>
}
