import { shiftCaptionOffset } from '@/annotations/measurement/caption-placement'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, flattenIfReference, unwrapReference } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { transformAnnotation, transformsWithProperties } from '@/annotations/transform'
import { pathBounds, rectToPath } from '@/core/geometry/path-commands'
import { inflateRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { mergeDeep } from '@/core/values/records'
import type { PagesResult, RecordChange } from '@/documents/annotations/change-intents'
import {
  type Changeset,
  clearChangeset,
  type EditedProperties,
  type EditGroup,
  EMPTY_CHANGESET,
  getChangeset,
  getChangesetOrNull,
  setChangeset,
} from '@/documents/annotations/collection'
import type { HistoryOptions } from '@/documents/annotations/history'
import { setPageSelection } from '@/documents/annotations/selection'
import { getPageById } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { canvasBookAnnotationsReplace, canvasBookAnnotationsReplaceNoSelect } from './annotation-intents/book-intents'
import { getEditPropertyGroups, recolorProperties } from './edit-properties'
import { isColored, styleEdits } from './style-edits'

type EditDimensions = Pick<PageDimensions, 'box' | 'inverseMatrix'> | undefined

// ---- one markup with an edition applied ----

type Applier = (annotation: AnnotationRecord, changes: EditedProperties, dimensions: EditDimensions) => AnnotationRecord

const merge = (annotation: AnnotationRecord, changes: EditedProperties): AnnotationRecord => ({
  ...flattenIfReference(annotation),
  ...changes,
})

const fitHeight = (annotation: AnnotationRecord, dimensions: EditDimensions): AnnotationRecord =>
  dimensions ? autosizeTextAnnotation(annotation, dimensions, { heightOnly: true }) : annotation

const applyOutline: Applier = (annotation, changes, dimensions) => {
  const changed = merge(annotation, changes)
  return changed.type === 'callout' && 'tertiarySize' in changes ? fitHeight(changed, dimensions) : changed
}

const applyText: Applier = (annotation, changes, dimensions) => {
  const changed = merge(annotation, changes)
  return 'content' in changes || 'strokeWidth' in changes ? fitHeight(changed, dimensions) : changed
}

/** Up to this version, a rectangle's area counts to the outside of its line, while its path runs along the middle. */
const OLD_RECTANGLE_VERSION = 2

/** A perimeter is measured along the path, which therefore moves to where the area ends. */
function applyMeasure(annotation: AnnotationRecord, changes: EditedProperties): AnnotationRecord {
  const changed = merge(annotation, changes)
  const { type, version = 1, captionSectionVisibility, geometry, strokeWidth = 0 } = changed
  const isOutdated = type === 'rectangleArea' && version <= OLD_RECTANGLE_VERSION
  if (!isOutdated || !captionSectionVisibility?.perimeter || !geometry) return changed
  return { ...changed, geometry: rectToPath(inflateRect(pathBounds(geometry), strokeWidth / 2)), version: 3 }
}

/** A caption that was moved by hand goes along with the line. */
function applyMeasureOffsets(annotation: AnnotationRecord, changes: EditedProperties): AnnotationRecord {
  const { lengthOffset } = changes
  const { captionOffset, lengthOffset: before = 0 } = unwrapReference(annotation) ?? annotation
  if (lengthOffset === undefined || !captionOffset) return merge(annotation, changes)
  return merge(annotation, { captionOffset: shiftCaptionOffset(lengthOffset - before, captionOffset), ...changes })
}

const APPLIERS: Readonly<Record<EditGroup, Applier>> = {
  text: applyText,
  outline: applyOutline,
  measure: applyMeasure,
  measureOffsets: applyMeasureOffsets,
  fill: merge,
  caption: merge,
  color: merge,
  link: merge,
  stamp: merge,
  strokeStyle: merge,
}

function recolor(annotation: AnnotationRecord, { from, to }: NonNullable<Changeset['recolor']>): AnnotationRecord {
  const inner = unwrapReference(annotation)
  if (!from || !to || !inner) return annotation
  const wanted = from.toLowerCase()
  const matching = recolorProperties(annotation).filter((name) => {
    const color = inner[name]
    return typeof color === 'string' && color.toLowerCase() === wanted
  })
  if (matching.length === 0) return annotation
  // The file would go on drawing its own markup in the old colour, so ours takes its place.
  return merge(annotation, Object.fromEntries(matching.map((name) => [name, to])))
}

function applyTransform(
  annotation: AnnotationRecord,
  { matrix, matrices, name, pageId }: NonNullable<Changeset['transform']>,
  dimensions: EditDimensions,
): AnnotationRecord {
  if (pageId && pageId !== annotation.pageId) return annotation
  const ownMatrix = matrices ? matrices[annotation.id] : matrix
  if (!ownMatrix) return annotation
  return transformAnnotation(annotation, ownMatrix, {
    withProperties: transformsWithProperties(annotation, name),
    autoResize: name !== 'translate',
    dimensions,
  })
}

/** The markup as the edition in progress makes it; the same record when nothing of it concerns the markup. */
export function applyEdition(
  annotation: AnnotationRecord,
  edition: Changeset | null | undefined,
  dimensions?: EditDimensions,
): AnnotationRecord {
  if (!edition || edition === EMPTY_CHANGESET) return annotation
  let edited = edition.recolor ? recolor(annotation, edition.recolor) : annotation
  for (const group of getEditPropertyGroups(edited)) {
    const changes = edition[group]
    const inner = unwrapReference(edited) ?? edited
    if (!changes || (group === 'outline' && edition.keepsUnlined && !isColored(inner, group))) continue
    const edits = styleEdits(inner, group, changes)
    // What changes nothing leaves a markup of the file what it is.
    if (Object.keys(edits).length > 0) edited = APPLIERS[group](edited, edits, dimensions)
  }
  return edition.transform ? applyTransform(edited, edition.transform, dimensions) : edited
}

// ---- the edition of a document ----

type PageAnnotations = Readonly<Record<string, readonly AnnotationRecord[]>>

declare module '@/core/store/root-state' {
  interface Intents {
    /** Adds to the edition in progress. Nothing is written until it is applied. */
    canvasAnnotationsChangesetMerge: (documentKey: DocumentKey, changeset: Changeset) => void
    canvasAnnotationsEditionCancel: (documentKey: DocumentKey) => void
    /** Writes the edition, with further changes if some are given, into those of the markups that the user may edit. */
    canvasAnnotationsEditionApply: (
      documentKey: DocumentKey,
      annotationsByPageId: PageAnnotations,
      changeset?: Changeset | null,
      options?: { readonly noSelect?: boolean } & HistoryOptions,
    ) => Promise<PagesResult | undefined>
    canvasAnnotationsEditionStart: (documentKey: DocumentKey) => void
    canvasAnnotationsEditionStartWithAnnotations: (pageKey: PageKey, ids: readonly string[]) => void
    canvasAnnotationsEditionStartWithChangeset: (documentKey: DocumentKey, changeset: Changeset) => void
    canvasSetToolsOpen: (isOpen?: boolean) => void
  }
  interface CentralActions {
    canvasAnnotationsEditionApply: [documentKey: DocumentKey]
  }
}

/** A move replaces the one before it: both start where the markups are stored. */
const mergeChangesets = (edition: Changeset, changeset: Changeset): Changeset => ({
  ...mergeDeep(edition, changeset),
  ...(changeset.transform && { transform: changeset.transform }),
})

function collectEdits(documentKey: DocumentKey, pages: PageAnnotations, edition: Changeset) {
  const state = getState()
  const [userId, role] = [getCurrentUserId(state), getDocumentRole(documentKey)(state)]
  const edits: Record<string, readonly RecordChange[]> = {}
  for (const [pageId, annotations] of Object.entries(pages)) {
    const dimensions = getPageById(pageId)(state)?.dimensions
    const changes = annotations
      .filter((annotation) => canEditAnnotation(annotation, userId, role, true))
      .map((before) => ({ before, after: applyEdition(before, edition, dimensions) }))
      .filter(({ before, after }) => !deepEqual(before, after))
    if (changes.length > 0) edits[pageId] = changes
  }
  return edits
}

async function applyEditionToBook(
  documentKey: DocumentKey,
  annotationsByPageId: PageAnnotations,
  changeset: Changeset | null = null,
  { noSelect = false, ...history }: { readonly noSelect?: boolean } & HistoryOptions = {},
): Promise<PagesResult | undefined> {
  const current = getChangeset(getState(), documentKey)
  const edition = changeset ? mergeChangesets(current, changeset) : current
  if (edition === EMPTY_CHANGESET) return undefined
  const edits = collectEdits(documentKey, annotationsByPageId, edition)
  const replace = noSelect ? canvasBookAnnotationsReplaceNoSelect : canvasBookAnnotationsReplace
  const result = Object.keys(edits).length > 0 ? await replace(documentKey, edits, history) : undefined
  dispatch('canvasAnnotationsEditionApply', documentKey)
  return result
}

const withToolsOpen = (state: RootState, toolsOpen: boolean): RootState => ({
  ...state,
  ui: { ...state.ui, toolsOpen },
})

const startEdition = (state: RootState, documentKey: DocumentKey, changeset: Changeset | null = null): RootState =>
  withToolsOpen(setChangeset(state, documentKey, changeset), true)

const { pair } = intentRegistry

export const canvasAnnotationsChangesetMerge = pair(
  'canvasAnnotationsChangesetMerge',
  undefined,
  (state, documentKey, changeset) =>
    setChangeset(state, documentKey, mergeChangesets(getChangeset(state, documentKey), changeset)),
)

export const canvasAnnotationsEditionCancel = pair('canvasAnnotationsEditionCancel', undefined, clearChangeset)

export const canvasAnnotationsEditionApply = pair(
  'canvasAnnotationsEditionApply',
  applyEditionToBook,
  (state, documentKey) =>
    getChangesetOrNull(state, documentKey) ? setChangeset(state, documentKey, EMPTY_CHANGESET) : state,
)

export const canvasAnnotationsEditionStart = pair('canvasAnnotationsEditionStart', undefined, (state, documentKey) =>
  startEdition(state, documentKey),
)

pair('canvasAnnotationsEditionStartWithAnnotations', undefined, (state, pageKey, ids) =>
  startEdition(setPageSelection(state, pageKey, ids), pageKey),
)

export const canvasAnnotationsEditionStartWithChangeset = pair(
  'canvasAnnotationsEditionStartWithChangeset',
  undefined,
  startEdition,
)

pair('canvasSetToolsOpen', undefined, (state, isOpen = true) => withToolsOpen(state, isOpen))
