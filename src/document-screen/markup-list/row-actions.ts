import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { editAnnotations, setAnnotationsFlag, setAnnotationsSubject } from '@/canvas/interaction/annotation-flags'
import { RASTER_PRIORITIES, schedulePageAnnotationsLoad } from '@/canvas/pages/rasters/raster-queue'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { dispatch, getState } from '@/core/store/access'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { uniqueValues } from '@/core/values/lists'
import { getAnnotation, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageSelection, selectOnPage } from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { moveAnnotationsToLayerAction } from '@/documents/operations/layer-operations'
import { getPageById } from '@/documents/store/pages-slice'
import { applyEdition } from '@/sync/annotation-edition'
import { messageError } from '@/ui/toasts/toasts-slice'
import type { MarkupRow } from './markup-rows'

export interface ListPlace {
  readonly documentKey: DocumentKey
  readonly document: DocumentHandle
  readonly viewport: ViewportInstance | null
}

type Change = (annotation: AnnotationRecord) => AnnotationRecord
const isSame = (a: string | null | undefined, b: string) => a?.toLowerCase() === b.toLowerCase()

const withOpacity =
  (color: string, opacity: number): Change =>
  (annotation) => {
    const plain = flattenIfReference(annotation)
    return {
      ...plain,
      ...(isSame(plain.fill, color) && { fillOpacity: opacity }),
      ...(isSame(plain.stroke, color) && { strokeOpacity: opacity }),
      ...(isSame(plain.tertiaryColor, color) && { tertiaryOpacity: opacity }),
    }
  }

/** What can be done to the markups of a list's rows, whether their page was ever opened or not */
export function createRowActions({ documentKey, document, viewport }: ListPlace) {
  const view = {}

  /** The markup as the page has it. One that only the file had until now is read first. */
  async function find(row: MarkupRow): Promise<PageKey | null> {
    const page = getPageById(row.pageId)(getState())
    if (!page) return null
    const pageKey = pageKeyOf(documentKey, page)
    if (!getAnnotation(getState(), pageKey, row.id)) {
      const priority = () => RASTER_PRIORITIES.annotations
      await schedulePageAnnotationsLoad(view, { pageKey, document, priority })
    }
    if (getAnnotation(getState(), pageKey, row.id)) return pageKey
    messageError(`"${row.subject}" on page ${row.pageNumber} is no longer there, so it could not be changed.`, {
      messageId: `list ${row.id}`,
    })
    return null
  }

  /** Those that are grouped with it go along. */
  function withGroup(pageKey: PageKey, ids: readonly string[]): readonly string[] {
    const onPage = getPageAnnotationMap(getState(), pageKey) ?? {}
    const groups = new Set(ids.flatMap((id) => onPage[id]?.groupId ?? []))
    if (groups.size === 0) return ids
    const members = Object.values(onPage).flatMap(({ id, groupId }) => (groupId && groups.has(groupId) ? [id] : []))
    return [...new Set([...ids, ...members])]
  }

  /** What was changed of a markup of the file is a new one from then on, which is selected in its place. */
  async function edit(row: MarkupRow, change: Change, isAlone = false): Promise<void> {
    const pageKey = await find(row)
    if (!pageKey) return
    const ids = isAlone ? [row.id] : withGroup(pageKey, [row.id])
    await run(dispatch(editAnnotations(pageKey, ids, change)), row)
  }

  async function run(change: Promise<unknown> | null, row: MarkupRow): Promise<void> {
    if (!change) {
      messageError(`"${row.subject}" is locked or belongs to somebody else, so it stays as it is.`, {
        messageId: `list ${row.id}`,
      })
    }
    await change
  }

  /** All get the flag, or lose it where each has it, on whichever pages they lie. */
  const toggleAll = (flag: 'isLocked' | 'isHidden') => async (rows: readonly MarkupRow[]) => {
    const isSet = !rows.every(({ annotation }) => annotation[flag])
    const pageIds = uniqueValues(rows.map(({ pageId }) => pageId))
    await Promise.all(
      pageIds.map(async (pageId) => {
        const members = rows.filter((row) => row.pageId === pageId)
        const pageKey = members[0] && (await find(members[0]))
        const ids = members.map(({ id }) => id)
        if (pageKey) await dispatch(setAnnotationsFlag(pageKey, withGroup(pageKey, ids), flag, isSet))
      }),
    )
  }

  return {
    toggleLock: toggleAll('isLocked'),
    toggleHidden: toggleAll('isHidden'),
    setContent: (row: MarkupRow, content: string) =>
      edit(row, (annotation) => ({ ...flattenIfReference(annotation), content }), true),
    setLabel: (row: MarkupRow, label: string) =>
      edit(row, (annotation) => ({ ...flattenIfReference(annotation), captionLabel: label || null }), true),
    async setSubject(row: MarkupRow, subject: string) {
      const pageKey = await find(row)
      if (pageKey) await run(dispatch(setAnnotationsSubject(pageKey, withGroup(pageKey, [row.id]), subject)), row)
    },
    setColor: (row: MarkupRow, from: string, to: string) =>
      edit(row, (annotation) => applyEdition(annotation, { recolor: { from, to } })),
    setOpacity: (row: MarkupRow, color: string, opacity: number) => edit(row, withOpacity(color, opacity)),
    async setLayer(row: MarkupRow, layerId: string) {
      const pageKey = await find(row)
      if (!pageKey) return
      const onPage = getPageAnnotationMap(getState(), pageKey)
      const markups = withGroup(pageKey, [row.id]).flatMap((id) => onPage?.[id] ?? [])
      await dispatch(moveAnnotationsToLayerAction(pageKey, markups, layerId))
    },
    /** Selects the markup and shows it. It is brought closer only when it was selected before. */
    async select(row: MarkupRow) {
      const pageKey = await find(row)
      if (!pageKey) return
      const wasSelected = getPageSelection(getState(), pageKey)?.includes(row.id) ?? false
      const ids = withGroup(pageKey, [row.id])
      dispatch(selectOnPage(pageKey, ids))
      const onPage = getPageAnnotationMap(getState(), pageKey)
      const annotations = ids.flatMap((id) => onPage?.[id] ?? [])
      viewport?.viewer.go({ index: pageKey.page - 1, annotations, noHighlight: true, preserveScale: !wasSelected })
    },
  }
}

export type RowActions = ReturnType<typeof createRowActions>
