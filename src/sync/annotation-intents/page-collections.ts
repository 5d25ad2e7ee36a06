import type { AnnotationRecord } from '@/annotations/records'
import { intentRegistry } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import {
  type AnnotationMap,
  getAnnotation,
  getPageAnnotationMap,
  setAnnotation,
  setPageAnnotations,
} from '@/documents/annotations/collection'
import { unselect } from '@/documents/annotations/selection'

interface RevisionEntry {
  /** The key of the page. */
  readonly pageId: PageKey
  readonly id: string
  readonly revision: number
}

declare module '@/core/store/root-state' {
  // Straight into the state: nothing is sent, and there is no way back.
  interface Intents {
    canvasPageAnnotationSet: (pageKey: PageKey, annotation: AnnotationRecord) => void
    canvasPageAnnotationsSet: (pageKey: PageKey, annotations: AnnotationMap) => void
    canvasPageAnnotationSetRevisions: (revisions: readonly RevisionEntry[]) => void
    /** The server has these files now; until then whoever shows one sends it along. */
    canvasPageAnnotationsFilesSent: (pageKey: PageKey, resourceKeys: readonly string[]) => void
    canvasPageAnnotationsRemove: (pageKey: PageKey, ids: readonly string[]) => void
  }
}

const mergeIntoPage = (state: RootState, pageKey: PageKey, annotations: AnnotationMap): RootState =>
  setPageAnnotations(state, pageKey, { ...getPageAnnotationMap(state, pageKey), ...annotations })

const { pair } = intentRegistry

pair('canvasPageAnnotationSet', undefined, setAnnotation)
pair('canvasPageAnnotationsSet', undefined, setPageAnnotations)

export const canvasPageAnnotationSetRevisions = pair(
  'canvasPageAnnotationSetRevisions',
  undefined,
  (state, revisions) => {
    const pages = new Map<string, [pageKey: PageKey, changed: Record<string, AnnotationRecord>]>()
    for (const { pageId: pageKey, id, revision } of revisions) {
      const annotation = getAnnotation(state, pageKey, id)
      if (!annotation) continue
      const page = pages.get(pageKey.pageId) ?? [pageKey, {}]
      page[1][id] = { ...annotation, revision }
      pages.set(pageKey.pageId, page)
    }
    return [...pages.values()].reduce((current, [pageKey, changed]) => mergeIntoPage(current, pageKey, changed), state)
  },
)

export const canvasPageAnnotationsFilesSent = pair(
  'canvasPageAnnotationsFilesSent',
  undefined,
  (state, pageKey, resourceKeys) => {
    const sent = new Set(resourceKeys)
    const showing = Object.entries(getPageAnnotationMap(state, pageKey) ?? {}).flatMap(([id, annotation]) => {
      const { resourceReferences } = annotation
      if (!resourceReferences?.some(({ key, isRemote }) => !isRemote && sent.has(key))) return []
      const references = resourceReferences.map((file) => (sent.has(file.key) ? { ...file, isRemote: true } : file))
      return [[id, { ...annotation, resourceReferences: references }] as const]
    })
    return showing.length > 0 ? mergeIntoPage(state, pageKey, Object.fromEntries(showing)) : state
  },
)

export const canvasPageAnnotationsRemove = pair('canvasPageAnnotationsRemove', undefined, (state, pageKey, ids) => {
  const removed = new Set(ids)
  const annotations = Object.entries(getPageAnnotationMap(state, pageKey) ?? {}).filter(([id]) => !removed.has(id))
  return unselect(setPageAnnotations(state, pageKey, Object.fromEntries(annotations)), pageKey, ids)
})
