import type { AnnotationRecord } from '@/annotations/records'
import type { PageKey } from '@/core/document-keys'
import { intentRegistry } from '@/core/store/intents'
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
    canvasPageAnnotationsRemove: (pageKey: PageKey, ids: readonly string[]) => void
  }
}

const { pair } = intentRegistry

pair('canvasPageAnnotationSet', undefined, setAnnotation)
pair('canvasPageAnnotationsSet', undefined, setPageAnnotations)

pair('canvasPageAnnotationSetRevisions', undefined, (state, revisions) =>
  revisions.reduce((current, { pageId, id, revision }) => {
    const annotation = getAnnotation(current, pageId, id)
    return annotation ? setAnnotation(current, pageId, { ...annotation, revision }) : current
  }, state),
)

pair('canvasPageAnnotationsRemove', undefined, (state, pageKey, ids) => {
  const removed = new Set(ids)
  const annotations = Object.entries(getPageAnnotationMap(state, pageKey) ?? {}).filter(([id]) => !removed.has(id))
  return unselect(setPageAnnotations(state, pageKey, Object.fromEntries(annotations)), pageKey, ids)
})
