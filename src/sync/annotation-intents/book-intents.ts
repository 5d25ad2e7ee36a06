import type { AnnotationRecord } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import {
  FOLLOW_SELECTION,
  type PagesCommandsOptions,
  type PagesResult,
  type RecordChange,
} from '@/documents/annotations/change-intents'
import type { AnnotationChange, HistoryOptions } from '@/documents/annotations/history'
import { getPageById } from '@/documents/store/pages-slice'
import {
  commitAnnotationChanges,
  deleteChange,
  duplicateChange,
  type GroupMap,
  moveChange,
  replaceChange,
} from '../annotation-changes'
import { publicKeyOf } from './page-intents'

/** By page id. */
type Pages<Item = AnnotationRecord> = Readonly<Record<string, readonly Item[]>>

declare module '@/core/store/root-state' {
  // Markups on several pages of a document, changed in one step of the history.
  interface Intents {
    canvasBookAnnotationsDelete: (
      documentKey: DocumentKey,
      pages: Pages,
      history?: HistoryOptions,
    ) => Promise<PagesResult>
    canvasBookAnnotationsDuplicate: (
      documentKey: DocumentKey,
      pages: Pages,
      history: HistoryOptions | undefined,
      userId: string,
    ) => Promise<PagesResult>
    canvasBookAnnotationsReplace: (
      documentKey: DocumentKey,
      pages: Pages<RecordChange>,
      history?: HistoryOptions,
    ) => Promise<PagesResult>
    canvasBookAnnotationsReplaceNoSelect: (
      documentKey: DocumentKey,
      pages: Pages<RecordChange>,
      history?: HistoryOptions,
    ) => Promise<PagesResult>
    canvasBookAnnotationsPublish: (documentKey: DocumentKey, pages: Pages) => Promise<PagesResult>
  }
}

/** Pages that are gone have nothing left to change. */
function changesOfPages<Item>(
  documentKey: DocumentKey,
  pages: Pages<Item>,
  changesOfPage: (pageKey: PageKey, items: readonly Item[]) => readonly AnnotationChange[],
): AnnotationChange[] {
  return Object.entries(pages).flatMap(([pageId, items]) => {
    const page = getPageById(pageId)(getState())
    return page ? changesOfPage(pageKeyOf(documentKey, page), items) : []
  })
}

const commit = (
  documentKey: DocumentKey,
  changes: readonly AnnotationChange[],
  withSelect: PagesCommandsOptions['withSelect'],
  history?: HistoryOptions,
) => commitAnnotationChanges(documentKey, changes, { withSelect }, history)

const replaceOnPages =
  (withSelect?: PagesCommandsOptions['withSelect']) =>
  (documentKey: DocumentKey, pages: Pages<RecordChange>, history?: HistoryOptions) => {
    const changes = changesOfPages(documentKey, pages, (pageKey, items) =>
      items.map((change) => replaceChange(pageKey, change)),
    )
    return commit(documentKey, changes, withSelect, history)
  }

const { pair } = intentRegistry

export const canvasBookAnnotationsReplace = pair('canvasBookAnnotationsReplace', replaceOnPages(FOLLOW_SELECTION))
export const canvasBookAnnotationsReplaceNoSelect = pair('canvasBookAnnotationsReplaceNoSelect', replaceOnPages())

export const canvasBookAnnotationsDelete = pair('canvasBookAnnotationsDelete', (documentKey, pages, history) => {
  const changes = changesOfPages(documentKey, pages, (pageKey, annotations) =>
    annotations.map((annotation) => deleteChange(pageKey, annotation)),
  )
  return commit(documentKey, changes, true, history)
})

pair('canvasBookAnnotationsDuplicate', (documentKey, pages, history, userId) => {
  const changes = changesOfPages(documentKey, pages, (pageKey, annotations) => {
    const groups: GroupMap = new Map()
    return annotations.map((annotation) => duplicateChange(pageKey, annotation, userId, groups))
  })
  return commit(documentKey, changes, true, history)
})

pair('canvasBookAnnotationsPublish', (documentKey, pages) => {
  const changes = changesOfPages(documentKey, pages, (pageKey, annotations) =>
    annotations.map((annotation) => moveChange(pageKey, annotation, publicKeyOf(pageKey))),
  )
  return commit(documentKey, changes, undefined)
})
