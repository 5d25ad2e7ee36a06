import { delayResolve } from '@/core/async/calls'
import { type PagePoint, pointsNearlyEqual } from '@/core/geometry/points'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getShownLayers } from '@/documents/store/shown-layers'
import { sdkFindPageCorners, sdkSnapToPagePoints } from '@/documents/worker/pdf-worker-client'
import type { DrawnCorners, LayerRenderOptions } from '@/pdf-worker/contract'

type Points = readonly PagePoint[]

/** What a page's own drawing offers to snap to: points to lie level with, and corners. */
export interface ContentTargets extends DrawnCorners {
  readonly points: Points
  /** Where corners were looked for */
  readonly searched: Points
}

export const NO_CONTENT: ContentTargets = { points: [], corners: [], lines: [], searched: [] }

/** What is known of the drawing of one page, around the points that were moved there lately. */
interface KnownContent {
  readonly pageIndex: number
  /** What is hidden later on must catch nobody. */
  readonly layers: LayerRenderOptions | null
  targets: ContentTargets
  search?: Promise<unknown> | undefined
  /** The worker has other things to do, too. */
  pause?: Promise<unknown> | undefined
}

const SEARCH_PAUSE = 100
/** Screen pixels around a point within which what was found is kept. */
const KEPT_DISTANCE = 12
/** Screen pixels between the places around a point where the worker looks. */
const SAMPLE_DISTANCE = 16
/** Screen pixels around a point within which corners are wanted: it goes on before it has them. */
export const CORNER_DISTANCE = 9
/** Points of the page; what the worker finds lies no further away along at least one axis. */
const FOUND_DISTANCE = 12

const knownContent = new WeakMap<DocumentHandle, KnownContent>()

function knownOn(document: DocumentHandle, pageIndex: number): KnownContent {
  const known = knownContent.get(document)
  const layers = getShownLayers(document.id)(getState())
  if (known?.pageIndex === pageIndex && known.layers === layers) return known
  const fresh: KnownContent = { pageIndex, layers, targets: NO_CONTENT }
  knownContent.set(document, fresh)
  return fresh
}

export interface ContentSearch {
  readonly document: DocumentHandle
  readonly pageIndex: number
  /** What is moved, and whatever else content is wanted for. */
  readonly around: Points
  readonly scale: number
  /** Only a single point snaps to corners. */
  readonly isSinglePoint: boolean
}

/** What is known already; it is forgotten as the pointer leaves it behind. */
export function filterSnapPointsNear({ document, pageIndex, around, scale }: ContentSearch): ContentTargets {
  const known = knownOn(document, pageIndex)
  const limit = KEPT_DISTANCE / scale
  const isNear = (point: PagePoint) =>
    around.some(({ x, y }) => Math.min(Math.abs(x - point.x), Math.abs(y - point.y)) < limit)
  const { points } = known.targets
  if (points.length > 0) known.targets = { ...known.targets, points: points.filter(isNear) }
  return known.targets
}

export function forgetContentPoints(document: DocumentHandle): void {
  knownContent.delete(document)
}

const withNew = (points: Points, found: Points): Points => [
  ...points,
  ...found.filter((point) => !points.some((other) => pointsNearlyEqual(point, other))),
]

/** Looks around the points in the page's own drawing. Null when the search was given up or failed. */
export async function discoverContentSnapPoints(
  { document, pageIndex, around, scale, isSinglePoint }: ContentSearch,
  view: EdgeRect<'page'>,
  signal: AbortSignal,
): Promise<ContentTargets | null> {
  try {
    const known = knownOn(document, pageIndex)
    // Whoever started it reports its failure.
    await known.search?.catch(() => undefined)
    await known.pause
    if (signal.aborted) return null
    const page = await document.getPage(pageIndex)
    if (signal.aborted) return null
    const points = around.map(({ x, y }) => ({ x, y }))
    const key = page?.id ?? `${document.id} ${pageIndex}`
    const search = Promise.all([
      sdkSnapToPagePoints(document, pageIndex, points, key, SAMPLE_DISTANCE / scale, view, FOUND_DISTANCE),
      isSinglePoint ? sdkFindPageCorners(document, pageIndex, points, key, CORNER_DISTANCE / scale) : NO_CONTENT,
    ])
    known.search = search
    const [found, corners] = await search
    // Snapping to the drawing was switched off meanwhile, or another page or search took over.
    if (knownContent.get(document)?.search !== search) return null
    known.pause = delayResolve(undefined, SEARCH_PAUSE)
    known.targets = { ...corners, points: withNew(known.targets.points, found), searched: isSinglePoint ? points : [] }
    return known.targets
  } catch (failure) {
    console.warn('document snap error', failure)
    return null
  }
}
