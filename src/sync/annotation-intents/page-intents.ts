import { withoutMeasuredText } from '@/annotations/measurement/measured-texts'
import { type AnnotationRecord, asFollower, flattenIfReference, followsPageScale } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import type { PageKey } from '@/core/values/document-keys'
import { toArray } from '@/core/values/lists'
import {
  FOLLOW_SELECTION,
  type PageResult,
  type PagesCommandsOptions,
  type RecordChange,
} from '@/documents/annotations/change-intents'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import type { AnnotationChange, HistoryOptions } from '@/documents/annotations/history'
import { getPageById } from '@/documents/store/pages-slice'
import {
  applyPasteProps,
  assignPasteGroup,
  commitAnnotationChanges,
  createChange,
  deleteChange,
  duplicateChange,
  type GroupMap,
  moveChange,
  replaceChange,
} from '../annotation-changes'
import { needsScaleFirst, openScaleBanner, runScaleBannerHandler, scaleBannerPage } from './scale-banner'

type OneOrMore = AnnotationRecord | readonly AnnotationRecord[]
type Result = Promise<PageResult | undefined>

declare module '@/core/store/root-state' {
  // Each of these is one step of the history. They answer nothing when there was nothing to do.
  interface Intents {
    /** A first measurement waits until its page has a scale; then nothing is added yet. */
    canvasPageAnnotationsCreate: (pageKey: PageKey, annotations: OneOrMore, userId?: string) => Result
    /** Adds copies of markups from elsewhere; they belong to whoever pastes them. */
    canvasPageAnnotationsPaste: (pageKey: PageKey, annotations: OneOrMore, userId: string) => Result
    /** Adds copies beside their originals, and selects them. */
    canvasPageAnnotationsDuplicate: (pageKey: PageKey, annotations: OneOrMore, userId: string) => Result
    canvasPageAnnotationsDelete: (pageKey: PageKey, annotations: OneOrMore, history?: HistoryOptions) => Result
    canvasPageAnnotationsDeleteAll: (pageKey: PageKey) => Result
    canvasPageAnnotationsPublish: (pageKey: PageKey, annotations: OneOrMore) => Result
  }
}

async function commit(
  pageKey: PageKey,
  changes: readonly AnnotationChange[],
  withSelect?: PagesCommandsOptions['withSelect'],
  history?: HistoryOptions,
): Result {
  const [page] = Object.values(await commitAnnotationChanges(pageKey, changes, { withSelect }, history))
  return page
}

const changesOf = (
  pageKey: PageKey,
  annotations: OneOrMore,
  makeChange: (pageKey: PageKey, annotation: AnnotationRecord) => AnnotationChange,
) => toArray(annotations).map((annotation) => makeChange(pageKey, annotation))

/** With its publicity, for whoever looks at where a markup went. */
export const publicKeyOf = (pageKey: PageKey): PageKey & { readonly layer: 'public' } => ({
  ...pageKey,
  layer: 'public',
})

const { pair } = intentRegistry

async function createAnnotations(pageKey: PageKey, annotations: OneOrMore, userId?: string): Result {
  const records = toArray(annotations)
  if (needsScaleFirst(pageKey, records)) {
    if (scaleBannerPage.bannerPageKey?.pageId !== pageKey.pageId) {
      openScaleBanner({
        pageId: pageKey.pageId,
        pendingCreations: { pageKey, annotations: records, userId },
      })
      return { pageKey, changes: { add: [], update: [], del: [] } }
    }
    runScaleBannerHandler(pageKey).catch(reportError)
  }
  return commit(pageKey, changesOf(pageKey, records, createChange))
}

export const canvasPageAnnotationsCreate = pair('canvasPageAnnotationsCreate', createAnnotations)

export const canvasPageAnnotationsPaste = pair('canvasPageAnnotationsPaste', (pageKey, annotations, userId) => {
  const groups: GroupMap = new Map()
  const pasted = toArray(annotations).map((annotation) =>
    assignPasteGroup(flattenIfReference(applyPasteProps(annotation, { userId })), groups),
  )
  return createAnnotations(pageKey, pasted, userId)
})

export const canvasPageAnnotationsDuplicate = pair('canvasPageAnnotationsDuplicate', (pageKey, annotations, userId) => {
  const groups: GroupMap = new Map()
  const changes = changesOf(pageKey, annotations, (key, annotation) => duplicateChange(key, annotation, userId, groups))
  return commit(pageKey, changes, true)
})

const replaceOnPage =
  (withSelect?: PagesCommandsOptions['withSelect']) =>
  (pageKey: PageKey, changes: readonly RecordChange[], history?: HistoryOptions): Result =>
    commit(
      pageKey,
      changes.map((change) => replaceChange(pageKey, change)),
      withSelect,
      history,
    )

export const canvasPageAnnotationsReplace = pair('canvasPageAnnotationsReplace', replaceOnPage(FOLLOW_SELECTION))
export const canvasPageAnnotationsReplaceNoSelect = pair('canvasPageAnnotationsReplaceNoSelect', replaceOnPage())

export const canvasPageAnnotationsDelete = pair('canvasPageAnnotationsDelete', (pageKey, annotations, history) =>
  commit(pageKey, changesOf(pageKey, annotations, deleteChange), true, history),
)

export const canvasPageAnnotationsDeleteAll = pair('canvasPageAnnotationsDeleteAll', (pageKey) =>
  commit(pageKey, changesOf(pageKey, Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}), deleteChange)),
)

pair('canvasPageAnnotationsPublish', (pageKey, annotations) =>
  commit(
    pageKey,
    changesOf(pageKey, annotations, (key, annotation) => moveChange(key, annotation, publicKeyOf(key))),
    true,
  ),
)

/** For what somebody goes on working with, and for measurements that had to wait until their page had a scale */
export const createAnnotationsWithSelection = (pageKey: PageKey, annotations: OneOrMore): Result =>
  commit(pageKey, changesOf(pageKey, annotations, createChange), true)

/** The file's own measurements bring their scales along. Once the page has one, they follow it like all others. */
export async function clearAnnotationScales(pageKey: PageKey): Result {
  const measurements = Object.values(getPageAnnotationMap(getState(), pageKey) ?? {}).filter(followsPageScale)
  if (measurements.length === 0) return undefined
  const { pointsPerUnit } = getPageById(pageKey.pageId)(getState())?.dimensions ?? {}
  const changes = measurements.map((before) => {
    // Earlier versions kept the measured text of other programs with the markup.
    return replaceChange(pageKey, { before, after: withoutMeasuredText(asFollower(before), pointsPerUnit) })
  })
  return commit(pageKey, changes, undefined, { skipHistory: true })
}
