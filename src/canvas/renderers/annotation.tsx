import { type ComponentType, type CSSProperties, memo, type ReactNode, useLayoutEffect, useMemo } from 'react'
import { getUserSetting } from '@/account/settings'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { recolorAnnotation } from '@/annotations/recolor'
import type { AnnotationRecord } from '@/annotations/records'
import { memoizeLast } from '@/core/async/calls'
import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { toArray } from '@/core/values/lists'
import {
  type AnnotationMap,
  type Changeset,
  changesOnlyLook,
  EMPTY_CHANGESET,
  getAnnotation,
  getChangeset,
  getPageAnnotationMap,
} from '@/documents/annotations/collection'
import {
  getHighlightLevel,
  getPageSelection,
  HIGHLIGHT_HOVER,
  HIGHLIGHT_NONE,
  type HighlightLevel,
  isAnnotationHidden,
  type VisibilityOptions,
} from '@/documents/annotations/selection'
import { layerIdOf } from '@/documents/store/layers'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { applyEdition } from '@/sync/annotation-edition'
import { Graphics } from '../graphics/graphics'
import { GROUND } from '../graphics/ground'
import { useFocusOpacity } from '../pages/pdf-page/raster-look'
import { useToolsAnnotation } from '../toolbox/edited-annotation'
import { AnnotationRenderer } from './annotation-renderer'
import { type DrawingLevel, drawingLevels } from './drawing-levels'
import { IN_TURNS, MOST_AT_ONCE, useEditionInTurn } from './edition-turns'
import { followRecords, hasOnlyMoved, useTransformPreview } from './transform-preview'

/** What all markups of a page share. */
interface AnnotationListProps extends VisibilityOptions {
  readonly pageKey: PageKey
  readonly dimensions: PageDimensions
  /** Draws everything in one colour. */
  readonly color?: string | ((annotation: AnnotationRecord) => string | null | undefined)
  readonly uniqueColorsOn?: boolean
  readonly userColorMap?: Readonly<Record<string, string>>
  readonly hidden?: boolean
}

interface AnnotationItemProps extends AnnotationListProps {
  readonly id: string
}

/** A text edition goes on inside its box; every other one is seen better without outlines. */
const hidesHighlights = (changeset: Changeset): boolean =>
  changeset !== EMPTY_CHANGESET && Object.keys(changeset).length > 0 && !('text' in changeset)

/** So many outlines take several times as long to paint as the markups, whenever these are lifted or dropped. */
const MANY_OUTLINES = 300

/** The frame around all markups of a page says what is selected. */
const needsNoOutlines = (selectedIds: ReadonlySet<string>, annotations: AnnotationMap | null | undefined): boolean =>
  selectedIds.size >= MANY_OUTLINES && selectedIds.size === Object.keys(annotations ?? {}).length

/** Thousands of markups ask at every change of the store: what they share is looked up once for all. */
const readPage = memoizeLast((state: RootState, pageKey: PageKey) => {
  const changeset = getChangeset(state, pageKey)
  const selectedIds = new Set(getPageSelection(state, pageKey))
  const annotations = getPageAnnotationMap(state, pageKey)
  return {
    annotations,
    selectedIds,
    changeset,
    edition: selectedIds.size > MOST_AT_ONCE && changesOnlyLook(changeset) ? IN_TURNS : changeset,
    isHighlighting: !hidesHighlights(changeset) && !needsNoOutlines(selectedIds, annotations),
    userId: getCurrentUserId(state),
    role: getDocumentRole(pageKey)(state),
  }
})

interface MarkupState {
  readonly annotation: AnnotationRecord | undefined
  readonly isSelected: boolean
  readonly isWritten: boolean
  readonly highlight: HighlightLevel
  /** What is being edited shows on the selected markups before it is written; the others needn't draw again for it. */
  readonly edition: Changeset
}

function readMarkup(state: RootState, pageKey: PageKey, id: string): MarkupState {
  const { annotations, selectedIds, edition, isHighlighting, userId, role } = readPage(state, pageKey)
  const annotation = annotations?.[id]
  if (!selectedIds.has(id)) {
    const highlight = isHighlighting ? getHighlightLevel(state, id) : HIGHLIGHT_NONE
    return { annotation, isSelected: false, isWritten: false, highlight, edition: EMPTY_CHANGESET }
  }
  const isEdited = edition !== EMPTY_CHANGESET && canEditAnnotation(annotation, userId, role, true)
  return {
    annotation,
    isSelected: true,
    isWritten: state.ui.canvasEditTextAnnotation === id,
    highlight: isHighlighting && !annotation?.isLocked ? HIGHLIGHT_HOVER : HIGHLIGHT_NONE,
    edition: isEdited ? edition : EMPTY_CHANGESET,
  }
}

/** What was only moved keeps its drawing, which the list puts elsewhere: a page may have thousands of them. */
function looksAlike(a: MarkupState, b: MarkupState): boolean {
  if (a.isSelected !== b.isSelected || a.highlight !== b.highlight || a.edition !== b.edition) return false
  if (a.isWritten !== b.isWritten) return false
  return a.annotation === b.annotation || (a.edition === EMPTY_CHANGESET && hasOnlyMoved(a.annotation, b.annotation))
}

/** One question for all: each markup of the page asks at every change of the store. */
const useMarkup = (pageKey: PageKey, id: string): MarkupState =>
  useStoreSelector((state) => readMarkup(state, pageKey, id), looksAlike)

/** An edit that fails must not take the whole page away. */
function withEdition(annotation: AnnotationRecord, edition: Changeset, dimensions: PageDimensions): AnnotationRecord {
  try {
    return applyEdition(annotation, edition, dimensions)
  } catch (failure) {
    reportErrorOnce(`edition of ${annotation.id}`, failure)
    return annotation
  }
}

function useDisplayedAnnotation(
  annotation: AnnotationRecord | undefined,
  edition: Changeset,
  list: AnnotationListProps,
) {
  const { dimensions, color, uniqueColorsOn, userColorMap } = list
  return useMemo(() => {
    if (!annotation) return undefined
    const ownColor = typeof color === 'function' ? color(annotation) : color
    const shownColor = ownColor || (uniqueColorsOn && userColorMap?.[annotation.userId])
    const shown = shownColor ? recolorAnnotation(annotation, shownColor) : annotation
    return withEdition(shown, edition, dimensions)
  }, [annotation, edition, dimensions, color, uniqueColorsOn, userColorMap])
}

/** The level around them says how much is left, so that thousands needn't be drawn again while the user pulls the slider. */
const OUT_OF_FOCUS: CSSProperties = { opacity: 'var(--focus-opacity)' }

/** One stored markup with all that happens to it: selection, focus, colours and moves. */
const Annotation = memo(function Annotation({ id, ...list }: AnnotationItemProps) {
  const { pageKey } = list
  const { annotation, isSelected, isWritten, highlight, edition: common } = useMarkup(pageKey, id)
  const edition = useEditionInTurn(pageKey, common)
  const displayed = useDisplayedAnnotation(annotation, edition, list)
  const { preview, ref } = useTransformPreview(id, annotation)

  if (!annotation || list.hidden || isAnnotationHidden(annotation, list)) return null
  const isFocused = !list.isLayerFocusMode || layerIdOf(annotation, list.layers) === list.activeLayerId
  return (
    <g style={isFocused ? undefined : OUT_OF_FOCUS}>
      <g ref={ref}>
        <AnnotationRenderer
          annotation={preview?.annotation ?? displayed}
          // Nothing can be done with a selection that is out of focus.
          withOutline={isSelected && !isFocused ? HIGHLIGHT_NONE : highlight}
          isSelected={isSelected && isFocused}
          isWritten={isWritten}
          isTransforming={Boolean(preview)}
          invalidPoint={preview?.invalidPoint}
          turns={list.dimensions.turns}
        />
      </g>
    </g>
  )
})

/** A markup as it is stored, for thumbnails. */
export function StaticAnnotation({ id, pageKey, ...list }: AnnotationItemProps) {
  const annotation = useStoreSelector((state) => getAnnotation(state, pageKey, id))
  if (!annotation || isAnnotationHidden(annotation, list)) return null
  return <AnnotationRenderer annotation={annotation} turns={list.dimensions.turns} maskIdPrefix="thumbnail" />
}

interface ListBaseProps extends Omit<AnnotationListProps, 'dimensions'> {
  readonly dimensions?: PageDimensions
  readonly annotationComponent?: ComponentType<AnnotationItemProps>
}

interface LevelProps extends Pick<DrawingLevel, 'blendMode'> {
  readonly dimensions: PageDimensions
  readonly children: ReactNode
}

function Level({ children, ...level }: LevelProps) {
  const style = { '--focus-opacity': useFocusOpacity() / 100 } as CSSProperties
  return (
    // The tools lie above. What hears no pointer needs no cursor: thousands of markups would take over each new one.
    <Graphics.Level {...level} of="markups" className="pointer-events-none cursor-auto" style={style}>
      <rect {...GROUND} />
      {children}
    </Graphics.Level>
  )
}

/** All markups of a page, the lowest first. */
export function ListBase({ annotationComponent: Item = Annotation, dimensions, ...list }: ListBaseProps) {
  const annotations = useStoreSelector((state) => getPageAnnotationMap(state, list.pageKey))
  const showAutoGeneratedHyperLinks = useStoreSelector(getUserSetting('showAutoGeneratedHyperLinks'))
  const levels = useMemo(() => drawingLevels(annotations ?? {}), [annotations])
  useLayoutEffect(() => followRecords(annotations ?? {}), [annotations])
  // What is still written in a new text shows there.
  const begun = useToolsAnnotation((unfinished) => toArray(unfinished ?? []).find(({ id }) => annotations?.[id])?.id)
  if (!annotations || !dimensions) return null
  return levels.map(({ blendMode, ids }, level) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a level is its place
    <Level key={level} blendMode={blendMode} dimensions={dimensions}>
      {ids.map((id) => (
        <Item
          key={id}
          {...{ showAutoGeneratedHyperLinks }}
          {...list}
          id={id}
          dimensions={dimensions}
          {...(id === begun && { hidden: true })}
        />
      ))}
    </Level>
  ))
}
