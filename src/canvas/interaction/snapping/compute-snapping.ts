import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import type { ToolSettings } from '@/annotations/tool-styles'
import { memoizeLast } from '@/core/async/calls'
import type { Radians } from '@/core/geometry/angles'
import { IDENTITY_MATRIX, type Matrix2D, transformPoint, translationFromPoint } from '@/core/geometry/matrices'
import { type PagePoint, subtractPoints } from '@/core/geometry/points'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { isShortcutHeld } from '@/core/keyboard/held-keys'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import type { PointerPoint } from '../gripper-transforms'
import type { TransformationState } from '../transformation'
import { neighboursOf, type VertexEditState } from '../vertex-editing'
import { type Constraint, constrainAngle, constrainToSquare, slideAlong, vertexAnchor } from './constraints'
import {
  type ContentTargets,
  discoverContentSnapPoints,
  filterSnapPointsNear,
  forgetContentPoints,
  NO_CONTENT,
} from './content-points'
import type { Aim } from './nearest-place'
import {
  type AxisSnap,
  linesThrough,
  type SnapTargets,
  snapToPoints,
  targetsOnLines,
  toSnapTargets,
} from './nearest-snap'
import { isAlongAxes, movedByScale, type ScaledFrame, scaledAxes, scaleToSnaps } from './scale-snapping'
import { annotationSnapPoints, type MovingPoint } from './snap-points'
import { mapSnapped, type SnapResult, type SnapValue } from './snap-result'
import { visiblePageBox } from './visible-page-box'

/** The page on which things snap. */
export interface SnapSurroundings {
  readonly document?: DocumentHandle | null | undefined
  readonly viewport?: ViewportInstance | null | undefined
  readonly pageIndex: number
  readonly dimensions: PageDimensions
  /** The markups that things snap to. */
  readonly toAnnotations: () => Iterable<AnnotationRecord>
  /** The page has a drawing of its own. */
  readonly canSnapToContent: boolean
  /** What the user has switched on. */
  readonly isSnappingToContent: boolean
  readonly isSnappingToAnnotations: boolean
}

/** What is moved: one point, one vertex of a markup, or a whole selection. */
export interface SnapRequest extends SnapSurroundings {
  readonly point?: PointerPoint | undefined
  readonly vertex?: VertexEditState | null | undefined
  /** The points of the selection where it was moved to. */
  readonly movingPoints?: readonly MovingPoint[] | undefined
  /** Markups that are no targets, because they are moved or reshaped; give the same set as long as it holds. */
  readonly movingIds?: ReadonlySet<string> | undefined
  readonly transformation?: TransformationState | undefined
  /** Of the selection before it was moved. */
  readonly center?: PagePoint | undefined
  readonly rotation?: Radians | null | undefined
  readonly isRatioKept?: boolean | undefined
  /** Further targets, such as the points that a tool has set already. */
  readonly snapPoints?: readonly PagePoint[] | undefined
  /** From where the shape that is drawn leads to the point */
  readonly starts?: readonly PagePoint[] | undefined
  /** What leads there is a line, which may meet others at right angles. */
  readonly isLine?: boolean | undefined
  /** What is drawn is a box. */
  readonly isBox?: boolean | undefined
  /** What is drawn is an arrow. */
  readonly isArrow?: boolean | undefined
  /** What is drawn is a box that measures nothing. */
  readonly isPlainBox?: boolean | undefined
  /** The page's drawing is searched around them, too. */
  readonly discoveryPoints?: readonly PagePoint[] | undefined
  /** The point keeps to directions from this one that are multiples of 15 degrees. */
  readonly angleTo?: PagePoint | null | undefined
  /** The point spans a square from this one. */
  readonly squareTo?: PagePoint | null | undefined
  /** Answers from what is known and searches nothing. */
  readonly syncOnly?: boolean | undefined
  /** Targets of this type don't count. */
  readonly type?: string | undefined
}

/** Screen pixels within which things snap. */
const ANNOTATION_SNAP_DISTANCE = 6

const { snapToggleModifiers, scalePreservingRatioModifiers } = keyboardShortcuts

/** While its key is held, snapping is off that was on, and the other way round. */
function switches(request: SnapRequest) {
  const { canSnapToContent, isSnappingToAnnotations } = request
  const isSnappingToContent = canSnapToContent && request.isSnappingToContent
  if (!isShortcutHeld(snapToggleModifiers))
    return { toAnnotations: isSnappingToAnnotations, toContent: isSnappingToContent }
  const isOff = !isSnappingToAnnotations && !isSnappingToContent
  return { toAnnotations: isOff, toContent: isOff && canSnapToContent }
}

function canSnap({ point, vertex, transformation, rotation }: SnapRequest): boolean {
  if (point || vertex) return true
  const { name = '', modifiers = {}, matrix } = transformation ?? {}
  if (name === 'translate') return true
  // With the ratio kept by hand, a selection is scaled by feeling.
  if (!matrix?.origin || hasModifiers(modifiers, scalePreservingRatioModifiers)) return false
  return matrix.axis === null || isAlongAxes(rotation ?? 0)
}

const draggedPoint = ({ vertex, point }: SnapRequest): PointerPoint | undefined =>
  point ?? vertex?.point ?? vertex?.points[vertex.index]

function constraintOf(request: SnapRequest, point: PointerPoint): Constraint | undefined {
  const { vertex, squareTo } = request
  const angleTo = vertex ? vertexAnchor(vertex, point) : request.angleTo
  if (angleTo) return constrainAngle(point, angleTo)
  return squareTo ? constrainToSquare(point, squareTo) : undefined
}

/** Where the lines begin that end in the moved point */
function startsOf({ vertex, starts = [], isLine = false }: SnapRequest): Pick<Aim, 'starts' | 'isLine'> {
  return vertex ? { starts: neighboursOf(vertex), isLine: true } : { starts, isLine }
}

/** For a markup and for the tool that draws it. Measured lengths have such ends, too, and mean corners. */
export const isPlainArrow = ({ type, endStyle }: Pick<ToolSettings, 'type' | 'endStyle'>): boolean =>
  type === 'line' && Boolean(endStyle) && endStyle !== 'none'

/** The other corners of a path whose vertex is dragged. */
const otherVertices = ({ points, index, duplicate }: VertexEditState) =>
  duplicate ? points : points.filter((_, other) => other !== index)

/** The same for as long as the markups of the page stay as they are. */
const targetsOf = memoizeLast((annotations: Iterable<AnnotationRecord>, movingIds?: ReadonlySet<string>) =>
  toSnapTargets([...annotations].filter(({ id }) => !movingIds?.has(id)).flatMap(annotationSnapPoints)),
)

function annotationTargets({ toAnnotations, movingIds, vertex, snapPoints = [] }: SnapRequest): SnapTargets[] {
  const own = vertex ? otherVertices(vertex) : []
  return [targetsOf(toAnnotations(), movingIds), toSnapTargets([...own, ...snapPoints])]
}

function scaledFrame({ transformation, center, rotation, isRatioKept = false }: SnapRequest): ScaledFrame | undefined {
  const { origin, axis = null } = transformation?.matrix ?? {}
  return origin && center && { origin, axis, center, rotation: rotation ?? 0, isRatioKept }
}

const NO_SHIFT: Pick<AxisSnap, 'from' | 'to' | 'distance'> = { from: 0, to: 0, distance: Number.POSITIVE_INFINITY }

function shiftOf(snaps: readonly AxisSnap[]) {
  const [x, y] = (['x', 'y'] as const).map((axis) => snaps.find((snap) => snap.axis === axis) ?? NO_SHIFT)
  const [alongX = NO_SHIFT, alongY = NO_SHIFT] = [x, y]
  return {
    dx: alongX.to - alongX.from,
    dy: alongY.to - alongY.from,
    distanceX: alongX.distance,
    distanceY: alongY.distance,
  }
}

/** One look at all targets. */
class Snapping {
  readonly #request: SnapRequest
  readonly #view: EdgeRect<'page'>
  readonly #scale: number
  /** Where the pointer is, if it moves a single point, and where that point may be. */
  readonly #pointer: PointerPoint | undefined
  readonly #constraint: Constraint | undefined
  readonly #frame: ScaledFrame | undefined
  readonly #points: readonly MovingPoint[]

  constructor(request: SnapRequest, view: EdgeRect<'page'>, scale: number) {
    this.#request = request
    this.#view = view
    this.#scale = scale
    this.#pointer = draggedPoint(request)
    this.#constraint = this.#pointer && constraintOf(request, this.#pointer)
    this.#frame = this.#pointer ? undefined : scaledFrame(request)
    const moving = this.#constraint?.point ?? this.#pointer
    const points = moving ? [{ x: moving.x, y: moving.y }] : (request.movingPoints ?? [])
    this.#points = this.#frame ? movedByScale(points, this.#frame) : points
  }

  get contentSearch() {
    const { document, pageIndex, discoveryPoints = [] } = this.#request
    const around = [...this.#points, ...discoveryPoints]
    return document && { document, pageIndex, around, scale: this.#scale, isSinglePoint: Boolean(this.#pointer) }
  }

  snap(toAnnotations: boolean, drawn: ContentTargets): SnapValue {
    const request = this.#request
    const snaps = snapToPoints(toAnnotations ? annotationTargets(request) : [], toSnapTargets(drawn.points), {
      points: this.#points,
      axes: this.#frame ? scaledAxes(this.#frame) : ['x', 'y'],
      view: this.#view,
      limit: ANNOTATION_SNAP_DISTANCE / this.#scale,
      type: request.type,
      isPlainBox: request.isPlainBox,
      // Whoever measures means the corner. A direction that is held leads past it.
      aim: this.#constraint ? undefined : this.#aimAt(drawn),
    })
    const { matrix, fromPointer } = this.#matrices(snaps)
    const snapped = snaps.map((snap) => [...snap.points].map((point) => transformPoint(point, matrix)))
    const lines = snaps.flatMap((snap, index) => linesThrough(snap, snapped[index] ?? []))
    const [x, y] = snaps
    return {
      lines: request.point ? lines : lines.filter(({ min, max }) => min !== max),
      points: snapped.flat(),
      alignPoints: targetsOnLines(snaps, lines),
      snapPoints: drawn.points,
      snapsToPoint: x?.point !== undefined && x.point === y?.point,
      matrix: fromPointer,
      ...(this.#pointer && { point: { ...this.#pointer, ...transformPoint(this.#pointer, fromPointer) } }),
    }
  }

  #aimAt(drawn: ContentTargets): Aim | undefined {
    const { vertex, isBox = false, isArrow = false } = this.#request
    const shape = { ...startsOf(this.#request), isBox, isArrow: vertex ? isPlainArrow(vertex.annotation) : isArrow }
    return this.#pointer && { pointer: this.#pointer, drawn, ...shape, scale: this.#scale }
  }

  /** For the points that were compared, and for the pointer, which may be beside the line that its point must keep to. */
  #matrices(snaps: readonly AxisSnap[]): Record<'matrix' | 'fromPointer', Matrix2D<'page', 'page'>> {
    if (this.#frame) {
      const matrix = scaleToSnaps(snaps, this.#frame)
      return { matrix, fromPointer: matrix }
    }
    const shift = shiftOf(snaps)
    if (this.#constraint && this.#pointer) {
      const end = slideAlong(this.#constraint, shift)
      return {
        matrix: translationFromPoint(subtractPoints(end, this.#constraint.point)),
        fromPointer: translationFromPoint(subtractPoints(end, this.#pointer)),
      }
    }
    const isStill = shift.dx === 0 && shift.dy === 0
    const matrix = isStill ? IDENTITY_MATRIX : translationFromPoint({ x: shift.dx, y: shift.dy })
    return { matrix, fromPointer: matrix }
  }
}

let searching: AbortController | undefined

/** Gives up the search that is under way. */
export function abortContentSnapping(): void {
  searching?.abort()
  searching = undefined
}

function unchanged(request: SnapRequest): SnapValue {
  const point = draggedPoint(request)
  return { matrix: IDENTITY_MATRIX, ...(point && { point }) }
}

/**
 * Where things snap: the answer from the markups and from what is known of the page's own drawing. If that is searched,
 * a better answer may follow.
 */
export function computeSnapping(request: SnapRequest): SnapResult {
  const { viewport, pageIndex, dimensions, document, syncOnly = false } = request
  const { toAnnotations, toContent } = switches(request)
  const view = viewport && canSnap(request) ? visiblePageBox(viewport, pageIndex, dimensions) : null
  if (!viewport || !view) return { value: unchanged(request) }

  const snapping = new Snapping(request, view, viewport.getScale() || 1)
  const { contentSearch } = snapping
  if (!toContent || !contentSearch) {
    if (document) forgetContentPoints(document)
    return { value: snapping.snap(toAnnotations, NO_CONTENT) }
  }
  const value = snapping.snap(toAnnotations, filterSnapPointsNear(contentSearch))
  if (syncOnly) return { value }

  abortContentSnapping()
  const abort = new AbortController()
  searching = abort
  const refine = async () => {
    const drawn = await discoverContentSnapPoints(contentSearch, view, abort.signal)
    return drawn && !abort.signal.aborted ? snapping.snap(toAnnotations, drawn) : null
  }
  const promise = refine().catch((failure) => {
    console.warn('SNAP', failure)
    return null
  })
  return { value, promise, abort }
}

/** Snaps, and makes something of the answer: now, and once more if a better one follows. */
export const snapAndMap =
  <Mapped>(fn: (value: SnapValue, isRefined: boolean) => Mapped) =>
  (request: SnapRequest): SnapResult<Mapped> =>
    mapSnapped(fn)(computeSnapping(request))
