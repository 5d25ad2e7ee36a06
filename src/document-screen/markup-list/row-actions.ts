import { type AnnotationRecord, flattenIfReference } from '@/annotations/records'
import { editAnnotations, setAnnotationsFlag } from '@/canvas/interaction/annotation-flags'
import { withGroupMembers } from '@/canvas/interaction/group-rules'
import { RASTER_PRIORITIES, schedulePageAnnotationsLoad } from '@/canvas/pages/rasters/raster-queue'
import type { ScaleChoice } from '@/canvas/viewport/scene'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { dispatch, getState } from '@/core/store/access'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { getAnnotation, getPageAnnotationMap } from '@/documents/annotations/collection'
import { canvasPageSelectionSet, getPageSelection } from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { moveAnnotationsToLayerAction } from '@/documents/operations/layer-operations'
import { getPageById } from '@/documents/store/pages-slice'
import { applyEdition } from '@/sync/annotation-edition'
import { joinWritten, tellWords } from '@/sync/lost-words'
import { messageError } from '@/ui/toasts/toasts-slice'
import { withSubject } from '../selection/selection-subject'
import { isListedAnnotation, type MarkupRow } from './markup-rows'

interface ListPlace {
  readonly documentKey: DocumentKey
  readonly document: DocumentHandle
  readonly viewport: ViewportInstance | null
}

type Change = (annotation: AnnotationRecord) => AnnotationRecord
const isSame = (a: string | null | undefined, b: string) => a?.toLowerCase() === b.toLowerCase()

/** What the list shows as the colours of a markup */
const COLORED_PARTS = [
  { color: 'fill', opacity: 'fillOpacity' },
  { color: 'stroke', opacity: 'strokeOpacity' },
  { color: 'tertiaryColor', opacity: 'tertiaryOpacity' },
] as const

/** Changes each part that has the colour. */
const changeParts =
  (color: string, field: 'color' | 'opacity', value: string | number): Change =>
  (annotation) => {
    const plain = flattenIfReference(annotation)
    const parts = COLORED_PARTS.filter((part) => isSame(plain[part.color], color))
    return { ...plain, ...Object.fromEntries(parts.map((part) => [part[field], value])) }
  }

/** A caption in the same colour goes along. */
const withColor =
  (from: string, to: string): Change =>
  (annotation) =>
    changeParts(from, 'color', to)(applyEdition(annotation, { recolor: { from, to } }))

interface EditOptions {
  /** The markup's group doesn't go along. */
  readonly isAlone?: boolean
  /** What somebody has typed */
  readonly words?: string
  /** All that is done under this name is taken back at once. */
  readonly step?: string
}

function tellUnchanged({ id }: MarkupRow, why: string, words?: string): void {
  if (words) tellWords(`${why}, so it could not get your words`, words)
  else messageError(`${why}, so it stays as it is.`, { messageId: `list ${id}` })
}

const idsOf = (annotations: readonly AnnotationRecord[]) => annotations.map(({ id }) => id)

/** What can be done to the markups of a list's rows, whether their page was ever opened or not */
export function createRowActions({ documentKey, document, viewport }: ListPlace) {
  const view = {}

  /**
   * The markup as the page has it. One that only the file had until now is read first. Where it has gone, the user gets the
   * words that were meant for it.
   */
  async function find(row: MarkupRow, words?: string): Promise<PageKey | null> {
    const page = getPageById(row.pageId)(getState())
    if (!page) return null
    const pageKey = pageKeyOf(documentKey, page)
    if (!getAnnotation(getState(), pageKey, row.id)) {
      const priority = () => RASTER_PRIORITIES.annotations
      await schedulePageAnnotationsLoad(view, { pageKey, document, priority })
    }
    if (getAnnotation(getState(), pageKey, row.id)) return pageKey
    tellUnchanged(row, `"${row.subject}" on page ${row.pageNumber} is no longer there`, words)
    return null
  }

  /** The markups of rows on one page; those that are grouped with them go along. */
  function markupsOf(pageKey: PageKey, rows: readonly MarkupRow[]): readonly AnnotationRecord[] {
    const onPage = getPageAnnotationMap(getState(), pageKey) ?? {}
    return withGroupMembers(
      rows.flatMap(({ id }) => onPage[id] ?? []),
      Object.values(onPage),
    )
  }

  /**
   * What was changed of a markup of the file is a new one from then on, which is selected, for the list shows it elsewhere.
   * The row that it has then comes back.
   */
  async function edit(
    row: MarkupRow,
    change: Change,
    { isAlone = false, words, step }: EditOptions = {},
  ): Promise<MarkupRow> {
    const pageKey = await find(row, words)
    if (!pageKey) return row
    const ids = isAlone ? [row.id] : idsOf(markupsOf(pageKey, [row]))
    const editing = dispatch(editAnnotations(pageKey, ids, change, { step }))
    if (!editing) tellUnchanged(row, `"${row.subject}" is locked or belongs to somebody else`, words)
    const added = (await editing)?.changes.add.filter(isListedAnnotation) ?? []
    const [annotation] = added
    if (!annotation) return row
    canvasPageSelectionSet(pageKey, idsOf(added))
    return { ...row, id: annotation.id, annotation }
  }

  /** All get the flag, or lose it where each has it, on whichever pages they lie. */
  const toggleAll = (flag: 'isLocked' | 'isHidden') => async (rows: readonly MarkupRow[]) => {
    const isSet = !rows.every(({ annotation }) => annotation[flag])
    const pages = groupedBy(rows, ({ pageId }) => pageId).values()
    await Promise.all(
      [...pages].map(async (onPage) => {
        const pageKey = onPage[0] && (await find(onPage[0]))
        if (pageKey) await dispatch(setAnnotationsFlag(pageKey, idsOf(markupsOf(pageKey, onPage)), flag, isSet))
      }),
    )
  }

  return {
    toggleLock: toggleAll('isLocked'),
    toggleHidden: toggleAll('isHidden'),
    /** The box becomes as high as its new text. */
    setContent(row: MarkupRow, words: string, before: string, step: string) {
      const dimensions = getPageById(row.pageId)(getState())?.dimensions
      const write: Change = (annotation) => {
        const content = joinWritten(before, words, flattenIfReference(annotation).content ?? '')
        return applyEdition(annotation, { text: { content } }, dimensions)
      }
      return edit(row, write, { isAlone: true, words, step })
    },
    setLabel(row: MarkupRow, words: string, before: string) {
      const write: Change = (annotation) => {
        const plain = flattenIfReference(annotation)
        return { ...plain, captionLabel: joinWritten(before, words, plain.captionLabel ?? '') || null }
      }
      return edit(row, write, { isAlone: true, words })
    },
    setSubject(row: MarkupRow, words: string, before: string) {
      const rename = withSubject(words, before)
      // What is grouped with it gets the same name, whatever its own was.
      const write: Change = (annotation) =>
        annotation.id === row.id ? rename(annotation) : { ...annotation, subject: words }
      return edit(row, write, { words })
    },
    setColor: (row: MarkupRow, from: string, to: string) => edit(row, withColor(from, to)),
    setOpacity: (row: MarkupRow, color: string, opacity: number) => edit(row, changeParts(color, 'opacity', opacity)),
    async setLayer(row: MarkupRow, layerId: string) {
      const pageKey = await find(row)
      if (pageKey) await dispatch(moveAnnotationsToLayerAction(pageKey, markupsOf(pageKey, [row]), layerId))
    },
    /** Selects the markup and shows all of it. It is brought closer only when it was selected before. */
    async select(row: MarkupRow) {
      const pageKey = await find(row)
      if (!pageKey) return
      const wasSelected = getPageSelection(getState(), pageKey)?.includes(row.id) ?? false
      const annotations = markupsOf(pageKey, [row])
      canvasPageSelectionSet(pageKey, idsOf(annotations))
      if (!viewport) return
      const scale = viewport.getTargetScale()
      const getScale: ScaleChoice = (width, height) => Math.min(width, height, scale)
      const target = {
        index: pageKey.page - 1,
        annotations,
        noHighlight: true,
        // What can be seen as a whole keeps its size.
        ...(!wasSelected && { getScale, boxViewportRatio: 10 }),
      }
      // The card with the properties opens first: what is shown must lie beside it.
      setTimeout(() => viewport.viewer.go(target))
    },
  }
}

export type RowActions = ReturnType<typeof createRowActions>
