import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { PageKey } from '@/core/values/document-keys'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import type { LayerRenderOptions } from '@/pdf-worker/contract'
import { RASTER_ZOOM } from '@/pdf-worker/contract'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { isSameLook, type RasterLook } from '../rasters/page-rasters'
import { isFineScreen, type RasterScales } from './raster-scales'
import type { PageReach } from './visible-part'

/** What the page's component knows; given anew whenever something of it changes. */
export interface PageView {
  readonly pageKey: PageKey
  readonly document: DocumentHandle
  readonly dimensions: PageDimensions
  /** Decide how large the pictures are, where they aren't shown at the page's own size. */
  readonly look: RasterLook
  /** The markups that are part of the picture; null for those that the file holds */
  readonly annotations: readonly AnnotationRecord[] | null
  readonly includeReferenceAnnotations: boolean
  readonly layers: LayerRenderOptions | null
  /** Without one the page counts as in view. */
  readonly viewport: ViewportInstance | null
  /** The page's place in the viewport's scene */
  readonly itemIndex: number
  /** Needs neither text nor markups, nor a picture larger than it is shown */
  readonly isThumbnail: boolean
  readonly highResOnly: boolean
  readonly noBackground: boolean
  /** Factor of the scale at which the page is shown */
  readonly scaler: number
  /** The page, or the part of it that is in view, as seen at zoom 1; null where nothing is */
  readonly findPart: (reach: PageReach) => EdgeRect | null
}

/** The raster scale that matches the zoom */
export function scaleInView({ viewport, scaler }: PageView): number {
  const scale = viewport ? viewport.getScale() / RASTER_ZOOM : 1
  return scale * scaler * (isFineScreen() ? 0.75 : 1)
}

export const countPagesInView = ({ viewport }: PageView): number =>
  viewport?.itemViewportDistances.withinViewport.size ?? 1

/** How a page is seen now: in view, needing one of its three pictures, or ever farther from it */
export type Tier = 'sharp' | 'high' | 'low' | 'near' | 'far' | 'away'

const IN_VIEW: readonly Tier[] = ['sharp', 'high', 'low']
export const isInView = (tier: Tier | undefined): boolean => tier !== undefined && IN_VIEW.includes(tier)

/** So few are drawn exactly as large as they are shown: letters of a picture that was made smaller are uneven. */
const MOST_EXACT_PAGES = 12

export function findTier(view: PageView, scales: RasterScales): Tier {
  if (view.isThumbnail) return scaleInView(view) > scales.low ? 'sharp' : 'low'
  const distance = view.viewport?.itemViewportDistances.distanceOf(view.itemIndex) ?? 0
  if (distance >= 4) return 'away'
  if (distance >= 1) return distance < 2 ? 'near' : 'far'
  const scale = scaleInView(view)
  if (scale <= scales.low && !view.highResOnly) return 'low'
  const isExact = !isFineScreen() && countPagesInView(view) <= MOST_EXACT_PAGES
  return scale > scales.high || isExact ? 'sharp' : 'high'
}

/** A picture with exactly the pixels that the screen shows of the page */
export interface SharpPicture {
  readonly look: RasterLook
  readonly scale: number
  /** As seen at zoom 1 */
  readonly part: EdgeRect
}

/** Whether a picture holds all pixels of another one, at the same places of the screen */
export function showsAllOf(picture: SharpPicture | null, wanted: SharpPicture): boolean {
  if (!picture || !isSameLook(picture.look, wanted.look)) return false
  const toPixels = (length: number) => length * wanted.scale * RASTER_ZOOM
  const isNearZero = (pixels: number) => Math.abs(pixels) < 0.05
  if (!isNearZero(toPixels((picture.scale / wanted.scale - 1) * wanted.part.right))) return false
  const [left, top, right, bottom] = (['left', 'top', 'right', 'bottom'] as const).map((edge) =>
    toPixels(wanted.part[edge] - picture.part[edge]),
  ) as [number, number, number, number]
  const isInside = left > -0.05 && top > -0.05 && right < 0.05 && bottom < 0.05
  return isInside && (isFineScreen() || [left, top].every((pixels) => isNearZero(pixels - Math.round(pixels))))
}
