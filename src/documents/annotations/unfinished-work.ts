import type { AnnotationRecord } from '@/annotations/records'
import type { PagePoint } from '@/core/geometry/points'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import { parse } from '@/core/store/stored-records'
import type { RecordChange } from './change-intents'

/** What somebody has half done on pages. */
export interface UnfinishedWork {
  /** What will become of markups, and how they were when it began. Where that is missing, they are new. */
  readonly changes?: readonly RecordChange[]
  /** Set point by point. Its tool goes on with it. */
  readonly shape?: { readonly type: string; readonly pageId: string; readonly points: readonly PagePoint[] }
}

/**
 * It goes into the document when the user has finished it. Until then it is kept here: whoever opens the document after the
 * browser was ended finds it there.
 */
export const unfinishedWork = createKeyValueStore<string>('unfinishedTexts')

/** Nothing for what is damaged. */
export function parseWork(text: string | undefined): UnfinishedWork | undefined {
  const value = parse(text ?? 'null') as UnfinishedWork | AnnotationRecord | null | undefined
  if (!value || typeof value !== 'object') return undefined
  // Earlier versions kept a text alone.
  return 'type' in value ? { changes: [{ after: value }] } : value
}

export const pagesOfWork = ({ changes = [], shape }: UnfinishedWork): readonly string[] => [
  ...changes.flatMap(({ after }) => after?.pageId ?? []),
  ...(shape ? [shape.pageId] : []),
]
