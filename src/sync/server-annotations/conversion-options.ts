import type { AnnotationRecord } from '@/annotations/records'
import type { PageKey } from '@/core/values/document-keys'

export interface WriteOptions {
  /** The page that the markup goes to; its id and number are written. */
  readonly pageKey?: Pick<PageKey, 'pageId' | 'page'>
}

/** Fields of a record that are the same for everything read at once, such as the turns of its page. */
export interface ReadOptions extends Partial<Pick<AnnotationRecord, 'pageId' | 'turns' | 'page' | 'userId'>> {
  /** Where the files lie that markups refer to. */
  readonly resources?: Readonly<Record<string, { readonly uri?: string } | undefined>>
}
