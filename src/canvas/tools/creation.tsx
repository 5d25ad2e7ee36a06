import { type ReactNode, useEffect, useState } from 'react'
import { incrementAnalyticsCounter, trackEvent } from '@/account/usage-events'
import { type MeasurementScale, scaleFactor } from '@/annotations/measurement/scales'
import { type AnnotationRecord, isMeasurementAnnotation, normalizeAnnotation } from '@/annotations/records'
import type { ToolSettings } from '@/annotations/tool-styles'
import { createFrameScheduler } from '@/core/async/frame-scheduler'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import type { Path } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { useLatestRef } from '@/core/hooks/values'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { toArray } from '@/core/values/lists'
import { getAnnotation, nextZOrder } from '@/documents/annotations/collection'
import { hasWorkInHand } from '@/documents/annotations/unfinished-work'
import { findDetailScale } from '@/documents/store/page-drawings'
import { getPageScale, getPendingOrDefaultScale, resolveScale } from '@/documents/store/page-scales'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsDelete,
  canvasPageAnnotationsReplaceNoSelect,
} from '@/sync/annotation-intents/page-intents'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { createAnnotationBase, selectTargetLayerId } from '../interaction/new-annotations'
import { abortContentSnapping } from '../interaction/snapping/compute-snapping'
import { isSnapResult, type SnapResult, snapValueOf } from '../interaction/snapping/snap-result'
import { withComputedBounds } from '../renderers/annotation-bounds'
import { AnnotationErrorBoundary } from '../renderers/annotation-error-boundary'
import type { OutlineKind } from '../renderers/annotation-outline'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import { isCustomTool } from '../toolbox/current-tool'
import {
  getToolsAnnotation,
  isOnPage,
  setToolsAnnotation,
  type UnfinishedMarkups,
  useToolsAnnotation,
} from '../toolbox/edited-annotation'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import type { DragGesture } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { Base, type BaseProps, type PageTool, type PageToolProps, usePageTool } from './tool-base'

/** What a gesture makes: at once, or also a better one when the search for snap points has ended */
export type Drawn<Value> = Value | SnapResult<Value>

export interface SaveOptions {
  /** Another page than the tool's */
  readonly pageKey?: PageKey
  readonly noSelect?: boolean
  /** One that was just written: it is selected only after everything else that happens now, and can go on by its id. */
  readonly isWritten?: boolean
}

/** What comes of the value, and of the better one. */
export function mapDrawn<From, To>(drawn: Drawn<From>, make: (value: From) => To): Drawn<To> {
  if (!isSnapResult(drawn)) return make(drawn)
  const made: SnapResult<To> = {
    value: make(drawn.value),
    abort: drawn.abort,
    promise: drawn.promise?.then((refined) => {
      if (refined === null) return null
      made.value = make(refined)
      return made.value
    }),
  }
  return made
}

const USAGE_EVENTS: Readonly<Record<string, string>> = {
  textHighlight: 'QuilloryPDF.UseTextHighlighter',
  highlighter: 'QuilloryPDF.UseFreehandHighlighter',
  note: 'QuilloryPDF.UseNote',
}

function countUse(tool: ToolSettings): void {
  const { name, id = name } = tool
  const event = USAGE_EVENTS[name]
  if (event) trackEvent(event)
  if (name === 'ink' && !isCustomTool({ id, name })) incrementAnalyticsCounter('QuilloryPDF.webDefaultPenCount')
}

/** Makes new markups for a page: first as a preview that follows the pointer, then for good. */
export class MarkupCreation {
  readonly #used: { readonly current: PageTool }
  readonly #frames = createFrameScheduler()
  #latest: Drawn<UnfinishedMarkups> = null
  /** What is on the page already, while the user goes on with it: as it was last put there */
  #begun: AnnotationRecord | null = null

  constructor(used: { readonly current: PageTool }) {
    this.#used = used
  }

  /** The tool is put away, and what it hasn't finished with it. */
  readonly stop = (): void => {
    this.#frames.cancel()
    if (isOnPage(getToolsAnnotation(), this.#used.current.page.pageId)) setToolsAnnotation(null)
  }

  /** Shows an unfinished markup, at most once for each frame. */
  readonly setCreation = (drawn: Drawn<UnfinishedMarkups>): void => {
    // A search that ends later would bring back the guides.
    if (!drawn) abortContentSnapping()
    this.#latest = drawn
    this.#frames.next(this.#show)
  }

  /** What is written shows with the very key that was pressed. */
  readonly setCreationNow = (unfinished: UnfinishedMarkups): void => {
    this.#frames.cancel()
    this.#latest = unfinished
    setToolsAnnotation(unfinished)
  }

  readonly #show = (): void => {
    const drawn = this.#latest
    const { interaction } = this.#used.current
    if (isSnapResult(drawn)) {
      // The guides are those of the new markup now.
      interaction.clearSelection()
      drawn.promise?.then((refined) => {
        if (refined && this.#latest === drawn) setToolsAnnotation(refined)
      })
    } else if (!drawn) {
      interaction.transform.setSnapping(null)
    }
    setToolsAnnotation(snapValueOf(drawn))
  }

  /** A markup of this page with the tool's style; the extra fields count most. */
  readonly createAnnotation = (
    geometry: Path | undefined,
    extra: Partial<AnnotationRecord> = {},
    index = 0,
  ): AnnotationRecord => {
    const { page, tool } = this.#used.current
    const state = getState()
    const base = createAnnotationBase({
      tool,
      pageId: page.pageId,
      userId: getCurrentUserId(state),
      dimensions: page.dimensions,
      getLayerId: () => selectTargetLayerId(page.pageId)(state),
      getAnnotationId: (place) => `toolCreation-${tool.name}-${place}`,
      getPageAnnotationsNewOrder: (pageKey) => nextZOrder(pageKey)(state),
    })(index)
    const type = extra.type ?? base.type
    UnexpectedError.assert(type, 'The tool makes no markups', { tool: tool.name })
    return normalizeAnnotation({ geometry, ...base, ...extra, type })
  }

  get begun(): AnnotationRecord | null {
    return this.#begun
  }

  /**
   * Puts a markup on the page for everybody while the user goes on with it. All that comes of it is one step of the history.
   * Here, its preview is drawn in its place.
   */
  readonly putOnPage = async ({ placeholder, ...markup }: AnnotationRecord): Promise<readonly string[]> => {
    const { pageId: pageKey } = this.#used.current.page
    const before = this.#begun
    const isThere = before !== null && getAnnotation(getState(), pageKey, before.id) !== undefined
    // If somebody has deleted it, what has come since is a new one.
    const after = { ...markup, id: isThere ? before.id : newId() }
    if (before && deepEqual({ ...before, id: after.id }, after)) return isThere ? [after.id] : []
    this.#begun = after
    if (!isThere) this.setCreationNow(placeholder === undefined ? after : { ...after, placeholder })
    const change = isThere
      ? { before: withComputedBounds(before), after: withComputedBounds(after) }
      : { after: withComputedBounds(after), newId: after.id }
    await canvasPageAnnotationsReplaceNoSelect(pageKey, [change], { step: after.id })
    return [after.id]
  }

  /** Takes back what was put there. Nothing of it stays, unless Undo shall bring it back. */
  readonly takeFromPage = (canUndo = false): void => {
    const { pageId: pageKey } = this.#used.current.page
    const begun = this.#begun && getAnnotation(getState(), pageKey, this.#begun.id)
    this.#begun = null
    if (!begun) return
    canvasPageAnnotationsDelete(pageKey, begun, canUndo ? undefined : { step: begun.id }).catch(reportError)
  }

  /** Answers with the ids under which the markups are stored. */
  readonly saveCreation = async (
    drawn: Drawn<AnnotationRecord | readonly AnnotationRecord[]>,
    { pageKey = this.#used.current.page.pageId, noSelect, isWritten = false }: SaveOptions = {},
  ): Promise<readonly string[]> => {
    abortContentSnapping()
    const { page, tool, interaction } = this.#used.current
    const annotations = toArray(snapValueOf(drawn))
    page.onUsed?.(tool, { annotations, pageKey })
    countUse(tool)
    if (noSelect) interaction.clearSelection()
    const ids = await this.#save(annotations, pageKey, isWritten)
    if (ids.length === 0) return ids
    const { canSelect = true } = page
    const select = () => {
      const next = getToolsAnnotation()
      // It may have taken a while, and the user may be at something else by now.
      const isBusy = hasWorkInHand() || document.querySelector('[data-text-annotation-input]') !== null
      if (!isBusy && (!next || isOnPage(next, pageKey))) interaction.selectDrawn(pageKey, ids)
    }
    if (canSelect && !noSelect) {
      if (isWritten) setTimeout(select)
      else select()
    }
    return ids
  }

  async #save(
    annotations: readonly AnnotationRecord[],
    pageKey: PageKey,
    isWritten: boolean,
  ): Promise<readonly string[]> {
    const [first] = annotations
    // Others may have it already, and its font may still be on the way.
    if (first && (this.#begun || isWritten)) {
      const putting = this.putOnPage(first)
      this.#begun = null
      return putting
    }
    const result = await canvasPageAnnotationsCreate(pageKey, annotations.map(withComputedBounds))
    return (result?.changes.add ?? []).map(({ id }) => id)
  }

  /** Ends a gesture: with its markup, or without any when it was cancelled. */
  readonly onAnnotationCreate = async (
    drawn: Drawn<UnfinishedMarkups>,
    options?: SaveOptions,
  ): Promise<readonly string[]> => {
    this.setCreation(null)
    const annotations = snapValueOf(drawn)
    return annotations ? this.saveCreation(annotations, options) : []
  }
}

export function useCreation(used: PageTool): MarkupCreation {
  const latest = useLatestRef(used)
  const [creation] = useState(() => new MarkupCreation(latest))
  useEffect(() => creation.stop, [creation])
  return creation
}

/** What a drag draws: given where it began, a path for every place of the pointer */
export type DragMapper = (
  start: PlaygroundGestureEvent,
  used: PageTool,
) => (at: PlaygroundGestureEvent) => Drawn<Path | null>

/** Pixels along either axis; less is a click. */
export const MIN_DRAG = 6

/** A drag that draws a markup and keeps it at the end. */
export function dragToCreate(
  creation: MarkupCreation,
  map: ReturnType<DragMapper>,
  toMarkup: (path: Path) => AnnotationRecord = creation.createAnnotation,
  options?: SaveOptions,
): DragGesture {
  let drawn: Drawn<AnnotationRecord | null> = null
  return {
    move(at) {
      drawn = mapDrawn(map(at), (path) => path && toMarkup(path))
      creation.setCreation(drawn)
    },
    commit: () => void creation.onAnnotationCreate(drawn, options),
    cancel: () => void creation.onAnnotationCreate(null),
  }
}

/** Drawings on the page may have scales of their own, and the one for its first measurement is chosen before it has any. */
const selectLiveScale =
  (pageKey: PageKey, annotation: AnnotationRecord) =>
  (state: RootState): MeasurementScale | undefined => {
    if (!isMeasurementAnnotation(annotation)) return undefined
    const detail = findDetailScale(state, pageKey.pageId, annotation)
    if (detail) return detail
    const choice = getPageScale(state, pageKey.pageId) ? null : getPendingOrDefaultScale(pageKey)(state)
    if (!choice) return undefined
    if (choice.kind === 'preset') return resolveScale(state, pageKey, choice.presetScaleId)
    const { fromValue = 1, fromUnit = 'pt', toValue = 1, toUnit = 'pt', precision } = choice
    const calibration = { fromValue: Number(fromValue), fromUnit, toValue: Number(toValue), toUnit }
    return { ...choice, factor: scaleFactor(calibration), precision: Number(precision) || 0 }
  }

interface UnfinishedMarkupProps {
  readonly annotation: AnnotationRecord
  readonly pageKey: PageKey
  readonly withOutline?: OutlineKind | undefined
  readonly invalidPoint?: PagePoint | null | undefined
}

function UnfinishedMarkup({ annotation, pageKey, withOutline, invalidPoint }: UnfinishedMarkupProps) {
  const scale = useStoreSelector(selectLiveScale(pageKey, annotation), deepEqual)
  const shown = scale ? { ...annotation, scale } : annotation
  return (
    <g className="pointer-events-none">
      <AnnotationRenderer
        annotation={shown}
        withOutline={withOutline}
        invalidPoint={invalidPoint}
        turns={annotation.turns}
      />
    </g>
  )
}

export interface CreationProps extends BaseProps {
  readonly beforeChildren?: ReactNode
  readonly withOutline?: OutlineKind | undefined
  /** It makes the unfinished shape cross itself. */
  readonly invalidPoint?: PagePoint | null | undefined
}

/** The layer of a tool that makes markups: also shows the one that isn't finished yet */
export function Creation({ beforeChildren, withOutline, invalidPoint, children, ...base }: CreationProps) {
  const pageKey = base.tool.page.pageId
  const unfinished = useToolsAnnotation((annotation) => (isOnPage(annotation, pageKey) ? annotation : null))
  return (
    <Base {...base}>
      {beforeChildren}
      <AnnotationErrorBoundary subject={unfinished}>
        {toArray(unfinished ?? []).map((annotation) => (
          <UnfinishedMarkup key={annotation.id} {...{ annotation, pageKey, withOutline, invalidPoint }} />
        ))}
      </AnnotationErrorBoundary>
      {children}
    </Base>
  )
}

interface DragAndDropToolProps extends PageToolProps {
  readonly mapper: DragMapper
  /** What the markup needs besides its path and the tool's style */
  readonly complete?: (annotation: AnnotationRecord, pageKey: PageKey) => AnnotationRecord
}

const asDrawn = (annotation: AnnotationRecord) => annotation

/** A whole tool: a drag draws a markup, a click selects one. */
export function DragAndDropTool({ mapper, complete = asDrawn, ...page }: DragAndDropToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)
  useClickSelect(used.interaction)
  const toMarkup = (path: Path) => complete(creation.createAnnotation(path), page.pageId)
  useDragAndDrop(used.surface, (start) => dragToCreate(creation, mapper(start, used), toMarkup), { minDelta: MIN_DRAG })
  return <Creation tool={used} />
}
