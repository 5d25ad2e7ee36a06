import { useEffect, useMemo, useRef } from 'react'
import {
  type AnnotationRecord,
  flattenIfReference,
  isReferenceAnnotation,
  unwrapReference,
} from '@/annotations/records'
import { getSelectionPalette } from '@/annotations/tool-styles'
import type { AnnotationType } from '@/annotations/vocabulary'
import { useUnfinishedWork } from '@/canvas/interaction/unfinished-work'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { useLeaving } from '@/core/hooks/leaving'
import { useLatestRef } from '@/core/hooks/values'
import { getState, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { EMPTY_ARRAY, uniqueValues } from '@/core/values/lists'
import { isPlainObject, mapValues, mergeDeep } from '@/core/values/records'
import { type EditGroup, getChangeset, getDocumentAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo, getDocumentHistory } from '@/documents/annotations/history'
import {
  applyEdition,
  canvasAnnotationsChangesetMerge,
  canvasAnnotationsEditionApply,
  canvasAnnotationsEditionCancel,
} from '@/sync/annotation-edition'
import { editedField, getStyleGroups } from '@/sync/edit-properties'
import { changedRecords, editedValue, isColored, isSameValue, withColor } from '@/sync/style-edits'
import { MIXED, type PropertyName, type PropertySource } from '../tool-properties/property-source'

type Annotations = readonly AnnotationRecord[]
export type AnnotationsByPage = Readonly<Record<string, Annotations>>

const common = (values: readonly unknown[]): unknown =>
  values.every((value) => isSameValue(value, values[0])) ? values[0] : MIXED

/** What all of them have that a change would reach; `MIXED` where they differ */
function commonValue(records: Annotations, group: EditGroup, name: PropertyName): unknown {
  const values = changedRecords(records, group, name).map((record) => editedValue(record, group, name))
  // What consists of parts, such as the lines of a caption, may differ in some of them.
  if (!values.some(isPlainObject)) return common(values)
  const parts = values.filter(isPlainObject)
  const names = uniqueValues(parts.flatMap(Object.keys))
  const known = (part: string) => parts.map((value) => value[part]).filter((value) => value !== undefined)
  return Object.fromEntries(names.map((part) => [part, common(known(part))]))
}

/** Asked at every change of the store, for each control: all is worked out once for the same markups. */
function createReader(editable: Annotations) {
  const inner = editable.flatMap((annotation) => unwrapReference(annotation) ?? [])
  const byGroup = new Map<EditGroup, AnnotationRecord[]>()
  for (const record of inner) {
    for (const group of getStyleGroups(record)) {
      const members = byGroup.get(group)
      if (members) members.push(record)
      else byGroup.set(group, [record])
    }
  }
  const values = new Map<string, unknown>()
  const recordsOf = (group: EditGroup): Annotations => byGroup.get(group) ?? EMPTY_ARRAY
  return {
    recordsOf,
    hasType: (type: AnnotationType) => inner.some((record) => record.type === type),
    read(group: EditGroup, name: PropertyName): unknown {
      const key = `${group} ${name}`
      if (!values.has(key)) values.set(key, commonValue(recordsOf(group), group, name))
      return values.get(key)
    },
  }
}

/** With the labels that somebody has begun to write over: what others have made of them since is merged. */
const withLabelsOf = (current: AnnotationsByPage, before: Annotations): AnnotationsByPage =>
  mapValues(current, (annotations) =>
    annotations.map((annotation) => {
      const known = before.find(({ id }) => id === annotation.id)
      return known && !isReferenceAnnotation(annotation)
        ? { ...annotation, captionLabel: known.captionLabel ?? null }
        : annotation
    }),
  )

/** Reads and changes those of the selected markups that the user may edit. */
export function useSelectionProperties(
  documentKey: DocumentKey,
  selectedByPage: AnnotationsByPage,
  editable: Annotations,
): PropertySource {
  const latest = useLatestRef(selectedByPage)
  /** The markups as they were before somebody began to type a label or a depth */
  const typedOver = useRef<Annotations>(null)
  /** All that is typed until the field is left: whoever looks at another window meanwhile has made part of it final. */
  const step = useRef<string>(undefined)
  const source = useMemo((): PropertySource => {
    const { recordsOf, hasType, read } = createReader(editable)

    /** As they are now: what was deleted or locked elsewhere while the hand dragged is left out, and the others go on. */
    function currentByPage(): AnnotationsByPage {
      const pages = getDocumentAnnotations(getState(), documentKey)
      return mapValues(latest.current, (annotations, pageId) =>
        annotations.flatMap(({ id }) => pages?.[pageId]?.[id] ?? []),
      )
    }
    return {
      of: 'selection',
      has: (group, name) => recordsOf(group).some((record) => !name || editedField(record, group, name) !== null),
      hasType,
      read(state, group, name) {
        const stored = read(group, name)
        const preview = getChangeset(state, documentKey)[group] ?? {}
        if (!(name in preview)) return stored as never
        return isPlainObject(stored) ? (mergeDeep(stored, preview[name] as object) as never) : preview[name]
      },
      palette: (group) => getSelectionPalette(group === 'fill' ? 'fill' : 'stroke')({ annotations: recordsOf(group) }),
      change(group, changes, isFinal) {
        const edited = recordsOf(group)
        const keepsUnlined = group === 'outline' && edited.some((record) => isColored(record, group))
        const edition = { [group]: withColor(edited, group, changes), ...(keepsUnlined && { keepsUnlined }) }
        const current = currentByPage()
        if (!isFinal) {
          if (group === 'measure') {
            typedOver.current ??= Object.values(current).flat()
            step.current ??= newId()
          }
          return canvasAnnotationsChangesetMerge(documentKey, edition)
        }
        const before = typedOver.current ?? []
        typedOver.current = null
        const options = { step: step.current }
        // A field keeps the focus while its window hasn't got it.
        if (document.activeElement === document.body) step.current = undefined
        // The user has been told what went wrong, and sees it as it was.
        const cancel = () => canvasAnnotationsEditionCancel(documentKey)
        canvasAnnotationsEditionApply(documentKey, withLabelsOf(current, before), edition, options).catch(cancel)
      },
      cancel() {
        typedOver.current = null
        canvasAnnotationsEditionCancel(documentKey)
        const newest = getDocumentHistory(getState(), documentKey).undo?.at(-1)
        if (step.current && newest?.entryId === step.current) canvasHistoryBookUndo(documentKey).catch(reportError)
        step.current = undefined
      },
    }
  }, [documentKey, editable, latest])

  useStoreSelector((state) => getChangeset(state, documentKey).measure !== undefined)
  useUnfinishedWork(() => {
    const { measure } = getChangeset(getState(), documentKey)
    const typed = measure && typedOver.current
    if (!typed) return null
    return {
      changes: typed.map(flattenIfReference).map((before) => ({ before, after: applyEdition(before, { measure }) })),
    }
  })
  useLeaving(() => typedOver.current && source.change('measure', {}, true))
  const latestSource = useLatestRef(source)
  useEffect(
    () => () => {
      // Whoever goes back to another screen with a key has left the field, too.
      if (typedOver.current) latestSource.current.change('measure', {}, true)
      else canvasAnnotationsEditionCancel(documentKey)
    },
    [documentKey, latestSource],
  )
  return source
}
