import { useLayoutEffect } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { transformPoint } from '@/core/geometry/matrices'
import { addPoints, type PagePoint } from '@/core/geometry/points'
import { quadToPoints } from '@/core/geometry/quads'
import { useWindowEvent } from '@/core/hooks/effects'
import { type DisplayPoint, type FrameLayout, SATELLITE_DISTANCE, satelliteOffsets } from './frame-layout'

/** What stands around the selection of a page, for whoever wants to keep clear of it */
export interface SelectionFurniture {
  /** Of the frame on the page */
  readonly corners: readonly PagePoint[]
  /** Screen pixels around the corners */
  readonly gripperReach: number
  /** The buttons; null without any */
  readonly row: {
    /** The middle of the frame's side that they stand beyond */
    readonly side: PagePoint
    /** One unit further: away from the selection, and along the row */
    readonly outwardTip: PagePoint
    readonly lateralTip: PagePoint
    /** Screen pixels from the side, along the row, and around each button */
    readonly margin: number
    readonly offsets: readonly number[]
    readonly reach: number
  } | null
}

declare global {
  interface WindowEventMap {
    selectionFurniture: CustomEvent<{ readonly pageId: string; readonly furniture: SelectionFurniture | null }>
    /** Asks for the event above. */
    selectionFurnitureRequest: CustomEvent
  }
}

function furnitureOf(
  { quad, row }: FrameLayout,
  { inverseMatrix }: Pick<PageDimensions, 'inverseMatrix'>,
  buttonCount: number,
): SelectionFurniture {
  const toPage = (point: DisplayPoint) => transformPoint(point, inverseMatrix)
  return {
    corners: quadToPoints(quad).map(toPage),
    gripperReach: 10,
    row:
      buttonCount === 0
        ? null
        : {
            side: toPage(row.point),
            outwardTip: toPage(addPoints(row.point, row.outward)),
            lateralTip: toPage(addPoints(row.point, row.along)),
            margin: SATELLITE_DISTANCE,
            offsets: satelliteOffsets(buttonCount),
            reach: 10.5,
          },
  }
}

function tell(pageId: string, furniture: SelectionFurniture | null): void {
  window.dispatchEvent(new CustomEvent('selectionFurniture', { detail: { pageId, furniture } }))
}

/** Tells where everything is, before it is seen. */
export function useSelectionFurniture(
  pageId: string,
  layout: FrameLayout,
  dimensions: PageDimensions,
  buttonCount: number,
): void {
  const announce = () => tell(pageId, furnitureOf(layout, dimensions, buttonCount))
  useLayoutEffect(announce, [pageId, layout, dimensions, buttonCount])
  useLayoutEffect(() => () => tell(pageId, null), [pageId])
  useWindowEvent('selectionFurnitureRequest', announce)
}
