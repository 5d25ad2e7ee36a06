import type { Matrix2D } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import type { EdgeRect, Sides } from '@/core/geometry/rectangles'

/** Where the pages of a document lie beside each other, in PDF points at zoom 1. */
export type ScenePoint = Point<'scene'>
export type SceneRect = EdgeRect<'scene'>

/** From the scene to the pixels of the viewport: the scale stands first and fourth, nothing is ever turned or skewed. */
export type SceneMatrix = Matrix2D<'scene', 'view'>

export interface SceneItem extends SceneRect {
  /** Stays with the page when others are added or removed. */
  readonly key: string
  /** Around all items of the item's row. */
  readonly rowBox: SceneRect
  /** Left edge of the empty place before a page that stands alone in its row; `viewRight` is that of a place behind it. */
  readonly viewLeft?: number
  readonly viewRight?: number
}

export interface ViewerScene {
  readonly items: readonly SceneItem[]
  /** A scene without width shows nothing. */
  readonly width?: number
  readonly height?: number
  /** Another key is another document or layout, which is shown from its beginning. */
  readonly key?: unknown
  /** The smallest zoom, as a part of the zoom that fits the scene. */
  readonly minScale?: number
  readonly horizontalLayout?: boolean
  /** What the first view shows. */
  readonly fitMode?: string
  readonly fit?: GoToTarget
  /** Pixels that stay free around whatever is brought into view. */
  readonly paddingScreenSpacePixels?: Sides
  readonly layout?: string
  readonly margin: number
  readonly columns: number
}

/** Receives the scales that fit the target's width and height, and the target's other fields. */
export type ScaleChoice = (widthScale: number, heightScale: number, target: GoToTarget) => number

/** Whether the target stands in the middle of the view, or at its start */
type Centring = boolean | ((scene: ViewerScene) => boolean)

/** What `goTo` brings into view: one of point, item, items and box. */
export interface GoToTarget {
  readonly point?: ScenePoint | undefined
  readonly itemIndex?: number | undefined
  readonly itemIndexes?: readonly number[] | undefined
  readonly box?: SceneRect | undefined
  /** A name in `VIEWPORT_FIT_MODES`; any other changes nothing. */
  readonly fitMode?: string | undefined
  /** Whether an item counts with its whole row. */
  readonly fitTo?: 'row' | 'page' | undefined
  readonly getScale?: ScaleChoice | undefined
  readonly scale?: number | undefined
  readonly preserveScale?: boolean | undefined
  readonly centerX?: Centring | undefined
  readonly centerY?: Centring | undefined
  /** Moves the target's upper left corner, in scene units. */
  readonly left?: number | undefined
  readonly top?: number | undefined
}
