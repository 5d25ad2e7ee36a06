import { flushSync } from 'react-dom'
import { isMeasurementType, isTextType, kindOf } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, flattenIfReference, getAnnotationType, unwrapReference } from '@/annotations/records'
import type { ToolSettings } from '@/annotations/tool-styles'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { eventClientPoint } from '@/core/geometry/event-points'
import { type ClientPoint, ORIGIN, type PagePoint, type Point, subtractPoints } from '@/core/geometry/points'
import { quadContainsPoint } from '@/core/geometry/quads'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { hasEventMark } from '@/core/messaging/event-marks'
import { getState } from '@/core/store/access'
import { registerUiValue, uiSet } from '@/core/store/ui-state'
import type { PageKey } from '@/core/values/document-keys'
import {
  canvasBookSelectionClear,
  canvasBookSelectionClearAll,
  canvasPageSelectionSet,
  getHighlights,
  hasAnySelection,
} from '@/documents/annotations/selection'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { openHyperlinkDestination, parseHyperlinkUrl } from '@/documents/store/page-links'
import { canvasPageAnnotationsReplaceNoSelect } from '@/sync/annotation-intents/page-intents'
import type { PlaygroundGestureEvent } from '../../viewport/pointer-surface/gesture-events'
import { type DragGesture, followClick, followDrag } from '../../viewport/pointer-surface/gestures'
import { JITTER, type PointerSurface } from '../../viewport/pointer-surface/pointer-surface'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { isLastDrawn, setLastDrawn } from '../aside'
import type { CaptionMove } from '../caption-drags'
import type { PointerPoint } from '../gripper-transforms'
import { withGroupMembers } from '../group-rules'
import type { PageMarkups } from '../page-markups'
import { canTransformAll, type GripperName, type TransformKind } from '../selection-geometry'
import type { SelectionTransform } from '../selection-transform'
import type { SnapSurroundings } from '../snapping/compute-snapping'
import {
  askForSelectionMenu,
  type ContextMenuRequest,
  eventInMiddleOf,
  isAskedByKey,
  isOnDocumentText,
} from './context-menu'
import { dragHandle, leaveClick } from './next-markup'
import { findMarkupsAt, operationFor, type SelectionOperation, selectionTypeIsLasso } from './selecting'

type Annotations = readonly AnnotationRecord[]
type Ids = readonly string[]

declare module '@/core/store/ui-state' {
  interface UiState {
    /** The markup whose text is being written */
    canvasEditTextAnnotation?: string | null
  }
}

registerUiValue('canvasEditTextAnnotation', undefined, { persist: false, reach: 'window' })

/** The page, and the tool that works on it */
export interface InteractionHost {
  readonly pageId: PageKey
  readonly pageIndex: number
  readonly dimensions: PageDimensions
  readonly document?: DocumentHandle | null | undefined
  readonly tool: ToolSettings
  /** The document takes markups from this user. */
  readonly canMarkup: boolean
  /** False where nothing can be selected, such as on a signature pad */
  readonly canSelect?: boolean | undefined
  /** Decides instead of the rights that the user has in each selected markup. */
  readonly overrideCanEdit?: boolean | undefined
  /** The page has a drawing of its own. */
  readonly canSnapToContent?: boolean | undefined
  /** The tool selects for the moment, whatever it does else. */
  readonly isSelectMode?: boolean | undefined
  /** The tool has begun a markup. */
  readonly hasCreationPoints?: boolean | undefined
  /** Points that the tool itself offers to snap to */
  readonly snapPoints?: readonly PagePoint[] | undefined
  /** The canvas' own menu; that of the selection belongs to the screen. */
  readonly openContextMenu?: ((request: ContextMenuRequest) => void) | undefined
}

export interface InteractionState extends InteractionHost {
  readonly markups: PageMarkups
  readonly viewport: ViewportInstance | null
  readonly snapping: SnapSurroundings
  /** Its text is being written. */
  readonly editedTextId: string | null
}

export interface SelectOptions {
  /** In place of what the held keys ask for */
  readonly operation?: SelectionOperation | undefined
  /** Begins to write when a text is hit. */
  readonly withTextEdit?: boolean | undefined
  readonly isLasso?: boolean | undefined
  /** What can be selected, the lowest first; by default all that the user may work with */
  readonly annotations?: Annotations | undefined
}

export interface CaptionPress {
  /** Of the caption beside one piece of a polyline */
  readonly segmentIndex?: number | undefined
  /** A click selects what is there: the caption itself is part of its markup, a handle beside it isn't. */
  readonly selects?: boolean
}

const DOUBLE_CLICK_TIME = 300

const {
  alternateSnapKeyModifiers: copyModifiers,
  tapeSelectClickModifiers,
  toggleFromSelectionModifiers,
} = keyboardShortcuts

export const hasText = (annotation: AnnotationRecord): boolean => isTextType(unwrapReference(annotation)?.type)

const onlyOne = (annotations: Annotations) => (annotations.length === 1 ? annotations[0] : undefined)

/** What a pointer does to the markups of one page, whichever tool is in use. */
export class PageInteraction {
  readonly surface: PointerSurface
  readonly transform: SelectionTransform
  readonly #state: { readonly current: InteractionState }
  #lastClickTime = Number.NEGATIVE_INFINITY
  /** The way of the hand that drew the last markup */
  drawnBy: Point = ORIGIN

  constructor(surface: PointerSurface, transform: SelectionTransform, state: { readonly current: InteractionState }) {
    this.surface = surface
    this.transform = transform
    this.#state = state
  }

  get state(): InteractionState {
    return this.#state.current
  }

  // ---- selecting ----

  /** The markups under a point, in a rectangle or in a lasso, each with its group */
  find(
    points: readonly PointerPoint[],
    { isLasso = selectionTypeIsLasso(points), annotations }: SelectOptions = {},
  ): Ids {
    const { markups, viewport } = this.state
    const selectable = annotations ?? markups.selectableAnnotations()
    const hits = findMarkupsAt(points, selectable, { scale: viewport?.getScale() || 1, isLasso })
    return withGroupMembers(hits, selectable).map(({ id }) => id)
  }

  /** Selects what a gesture has touched; the keys that were held at its end say how. Nothing for a cancelled one. */
  selectAtPoints(points: readonly PointerPoint[] | null | undefined, options: SelectOptions = {}): Ids | undefined {
    const last = points?.at(-1)
    if (!points || !last) return undefined
    // Whoever chooses it, too, wants to work on it.
    setLastDrawn(undefined)
    const { pageId, markups } = this.state
    const ids = this.find(points, options)
    const [id, ...others] = ids
    const annotation = id !== undefined && others.length === 0 ? markups.annotations[id] : undefined
    if (options.withTextEdit && annotation && hasText(annotation)) {
      canvasPageSelectionSet(pageId, ids)
      this.editText(annotation.id)
    } else {
      const operation = options.operation ?? operationFor(last)
      operation(pageId, ids)
    }
    return ids
  }

  /** A click on the page */
  clickSelect(at: PlaygroundGestureEvent, { withTextEdit = false } = {}): void {
    const { canSelect = true, isSelectMode = true, markups } = this.state
    const isSecond = this.#isSecondClick(at.event)
    if (!hasModifiers(at, toggleFromSelectionModifiers)) this.#lastClickTime = at.event.timeStamp
    // The tool may have begun a markup with this click.
    if (!canSelect || !isSelectMode) return
    // The frame of what the first one has selected may not be there yet.
    if (isSecond && this.find([at]).some((id) => markups.selection.includes(id)) && this.#openSelected(at)) return
    const chosen = operationFor(at)
    this.selectAtPoints([at], {
      withTextEdit,
      operation: (pageKey, ids) => {
        const only = ids.length === 1 ? markups.annotations[ids[0] ?? ''] : undefined
        const isOpened = !hasModifiers(at, tapeSelectClickModifiers) && this.#open(only, 'click')
        if (!isOpened) chosen(pageKey, ids)
      },
    })
  }

  /** Also what is selected on another page: nothing that is done to the next markup may happen to that. */
  clearSelection(): void {
    if (hasAnySelection(getState())) canvasBookSelectionClear(this.state.pageId)
  }

  /** What was just drawn can be named, coloured and corrected at once. The next one may begin close beside it. */
  selectDrawn(pageKey: PageKey, ids: Ids): void {
    const { currentMouse, lastUpEvent } = this.surface
    if (currentMouse && lastUpEvent) {
      this.drawnBy = subtractPoints(eventClientPoint(lastUpEvent), eventClientPoint(currentMouse.event))
    }
    setLastDrawn(this.isDrawing ? ids[0] : undefined)
    canvasPageSelectionSet(pageKey, ids)
  }

  // ---- opening ----

  /** Peels, writes or follows, if such a click does that to this kind of markup. Whether there was something to do */
  #open(annotation: AnnotationRecord | undefined, by: 'click' | 'secondClick'): boolean {
    const opens = annotation && kindOf(getAnnotationType(annotation))?.opens
    if (!annotation || opens?.by !== by) return false
    if (opens.act === 'peel') return this.#togglePeel(annotation)
    if (opens.act === 'write') this.editText(annotation.id)
    else this.#follow(annotation)
    return true
  }

  #openSelected(at: PlaygroundGestureEvent): boolean {
    const { isLockedSelection, selectedAnnotations } = this.state.markups
    if (isLockedSelection) return false
    return this.#open(onlyOne(selectedAnnotations), 'secondClick') || this.#open(this.#textAt(at), 'secondClick')
  }

  /** Off, or on again. Whether it was the user's to peel */
  #togglePeel(tape: AnnotationRecord): boolean {
    const { pageId, markups } = this.state
    if (!markups.isEditable(tape)) return false
    const after = flattenIfReference(tape)
    canvasPageAnnotationsReplaceNoSelect(pageId, [
      { before: tape, after: { ...after, isPeeled: !after.isPeeled } },
    ]).catch(reportError)
    return true
  }

  /** Within a selection of several markups, a text can be written, too. */
  #textAt(at: PlaygroundGestureEvent): AnnotationRecord | undefined {
    const { markups, viewport } = this.state
    const own = markups.selectableAnnotations().filter(({ id }) => markups.selection.includes(id))
    const [hit] = findMarkupsAt([at], own, { scale: viewport?.getScale() || 1, isLasso: false })
    return hit && hasText(hit) ? hit : undefined
  }

  #follow(annotation: AnnotationRecord): void {
    const uri = unwrapReference(annotation)?.uri
    if (!uri) return
    const destination = parseHyperlinkUrl(uri)
    // Whoever comes back from a website goes on where they were.
    if (destination.type !== 'website') canvasBookSelectionClearAll()
    openHyperlinkDestination(destination, this.state.pageId)
  }

  // ---- the selection box ----

  canTransform(kind: TransformKind): boolean {
    const { canEdit, selectedAnnotations } = this.state.markups
    return canEdit && canTransformAll(selectedAnnotations, kind)
  }

  /** A press begins the next markup. Other tools place what was chosen in their panel, or have a library there. */
  get isDrawing(): boolean {
    return TOOL_TRAITS[this.state.tool.name].panel === 'preview'
  }

  get isMeasuring(): boolean {
    return isMeasurementType(this.state.tool.type)
  }

  /** What is selected was drawn last, and leaves most presses to the next one. */
  get givesWay(): boolean {
    return this.isDrawing && isLastDrawn(onlyOne(this.state.markups.selectedAnnotations)?.id)
  }

  /** A press on the frame moves the selection; with Alt, copies of it. With Shift, it is left to the tool. */
  readonly pressFrame = (press: PointerEvent): boolean => {
    if (press.button !== 0 || press.shiftKey) return false
    const canMove = this.canTransform('translate')
    if (!canMove && !(this.state.canMarkup && hasModifiers(press, copyModifiers))) return false
    this.#drag(press, (at) => this.transform.drag('translate', at, { onlyCopies: !canMove }))
    return true
  }

  /** A finger that sets a corner of the next shape on a handle is never quite still. */
  #slip({ pointerType }: PointerEvent): number {
    return this.isDrawing && pointerType === 'touch' ? 2 * JITTER : JITTER
  }

  /** A gripper's drag begins at its centre, wherever it was touched; at the last markup, where the pointer still rests. */
  readonly pressGripper = (name: GripperName, press: PointerEvent, center: ClientPoint): void => {
    // Nobody should lose a markup beside the page, but its handles may well be there.
    const noBounds = name !== 'translate'
    const atCenter = new MouseEvent('pointerdown', { clientX: center.x, clientY: center.y })
    const initialPoint = this.surface.mapEvent(atCenter, noBounds)
    const begin = (at: PlaygroundGestureEvent) => this.transform.drag(name, this.givesWay ? at : initialPoint)
    if (name === 'translate' || name === 'rotate') return void this.#drag(press, begin, noBounds)
    this.surface.onPointerDown(press, () => {
      // Where a click sets a corner, a slow one isn't a drag.
      const minDelta = this.isMeasuring ? this.#slip(press) : 0
      dragHandle(this, name, press, begin, { noBounds, minDelta })
      if (this.isMeasuring) leaveClick(this, press)
    })
  }

  /** Drags a vertex, or with Alt removes it by a click. */
  readonly pressVertex = (
    annotation: AnnotationRecord,
    points: readonly PagePoint[],
    index: number,
    press: PointerEvent,
  ): void => {
    this.surface.onPointerDown(press, () => {
      const minDelta = this.#slip(press)
      dragHandle(this, 'vertex', press, (at) => this.transform.dragVertex(annotation, points, index, at), { minDelta })
      followClick(this.surface, press, (at) => {
        if (hasModifiers(at, copyModifiers)) this.transform.removeVertex(annotation, points, index)
      })
      leaveClick(this, press)
    })
  }

  readonly pressCaption = (
    move: CaptionMove,
    annotation: AnnotationRecord,
    press: PointerEvent,
    { segmentIndex, selects = false }: CaptionPress = {},
  ): void => {
    this.surface.onPointerDown(press, () => {
      followDrag(this.surface, press, (at) => this.transform.dragCaption(move, annotation, at, segmentIndex), {
        minDelta: JITTER,
      })
      if (selects && this.isDrawing) leaveClick(this, press)
      else if (selects) followClick(this.surface, press, (at) => this.clickSelect(at))
    })
  }

  #drag(press: PointerEvent, begin: (at: PlaygroundGestureEvent) => DragGesture, noBounds = false): void {
    this.surface.onPointerDown(press, () => followDrag(this.surface, press, begin, { noBounds }))
  }

  /** A click on the selection selects what is under it, the second one in a row opens it. */
  readonly releaseSelection = (event: PointerEvent): void => {
    const isOnHandle = event.target instanceof Element && event.target.closest('[data-gripper]')
    // A long press has opened the menu of the selection, which must still be there; two fingers have moved the view.
    const isClick = event.button === 0 && !this.surface.dragAndDropBeyondThreshold && this.surface.isClick
    const press = this.surface.currentMouse?.event
    // The click that closes a popover leaves the selection as it is, too.
    if (!isClick || isOnHandle || (press && hasEventMark(press, 'popoverClosed'))) return
    const isSecond = this.#isSecondClick(event)
    this.#lastClickTime = event.timeStamp
    const at = this.surface.mapMouse(event)
    if (isSecond) return void this.#openSelected(at)
    if (event.shiftKey) return
    if (!this.#open(onlyOne(this.state.markups.selectedAnnotations), 'click')) this.selectAtPoints([at])
  }

  #isSecondClick({ timeStamp }: Event): boolean {
    return timeStamp - this.#lastClickTime <= DOUBLE_CLICK_TIME
  }

  /** Begins to write the text of a markup, by default of the only one that is selected. */
  readonly editText = (id = this.state.markups.selection[0]): void => {
    const { annotations, isEditable } = this.state.markups
    const annotation = id !== undefined && annotations[id]
    // Within the tap that asks for it: else a phone shows no keyboard.
    if (annotation && isEditable(annotation)) flushSync(() => uiSet('canvasEditTextAnnotation', id))
  }

  // ---- the context menu ----

  /** For the page's `Playground` */
  readonly onContextMenu = (
    event: Pick<MouseEvent, 'preventDefault' | 'stopPropagation'> & { nativeEvent: MouseEvent },
  ) => {
    // The focus says nothing about what is meant: the page with the selection answers.
    if (isAskedByKey(event.nativeEvent)) return
    event.preventDefault()
    event.stopPropagation()
    this.requestContextMenu(event.nativeEvent, this.surface.mapMouse(event.nativeEvent))
  }

  /** For a right click or a long press. What is under the pointer is selected first, unless it is already. */
  readonly requestContextMenu = (event: MouseEvent | TouchEvent, at: PlaygroundGestureEvent): void => {
    if (isOnDocumentText(event)) return void this.#openCanvasMenu('text', at)
    const { selection } = this.state.markups
    const ids = this.find([at])
    if (ids.length === 0) {
      if (selection.length > 0 && this.#isOnSelection(event, at)) askForSelectionMenu(event)
      else this.#openCanvasMenu('page', at)
      return
    }
    if (!ids.some((id) => selection.includes(id))) this.selectAtPoints([at])
    askForSelectionMenu(event)
  }

  /** While rooms are measured, the frame itself doesn't hear the pointer. */
  #isOnSelection({ target }: Event, at: PagePoint): boolean {
    const isOnBox = target instanceof Element && target.closest('[data-selection-box]') !== null
    return isOnBox || quadContainsPoint(this.transform.boundsOf(this.state.markups.selectedAnnotations), at)
  }

  /** For the menu key: it asks about the selected markups or words, or else about the page. */
  readonly requestContextMenuByKey = (): void => {
    const inPage = (part = '') => document.querySelector(`[data-page="${this.state.pageIndex}"] ${part}`)
    const [page, box, words] = [inPage(), inPage('[data-selection-box]'), inPage('[data-selected-text]')]
    if (this.state.markups.selectedAnnotations.length > 0 && box) askForSelectionMenu(eventInMiddleOf(box))
    else if (words) this.#openCanvasMenu('text', this.surface.mapMouse(eventInMiddleOf(words)))
    else if (page) this.#openCanvasMenu('page', this.surface.mapMouse(eventInMiddleOf(page)))
  }

  #openCanvasMenu(kind: 'text' | 'page', at: PlaygroundGestureEvent): void {
    const { openContextMenu, pageId: pageKey, markups, canMarkup, document = null } = this.state
    const { x: left, y: top } = eventClientPoint(at.event)
    // A list beside the page highlights markups, too: what lights up is what is meant.
    const highlighted = kind === 'page' ? Object.keys(getHighlights(getState()) ?? {}) : []
    const annotationIds = highlighted.filter((id) => markups.annotations[id])
    openContextMenu?.({
      left,
      top,
      kind: annotationIds.length > 0 ? 'annotations' : kind,
      pageKey,
      pagePoint: { x: at.x, y: at.y },
      annotationIds: annotationIds.length > 0 ? annotationIds : null,
      cannotWrite: !canMarkup,
      pdfDocument: document,
    })
  }
}
