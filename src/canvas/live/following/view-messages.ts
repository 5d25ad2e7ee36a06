import type { EdgeRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { getViewSetting, type ViewSettings } from '@/documents/store/tabs'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { type PagePlace, toPagePlace } from '../page-places'

export type LayoutSettings = Pick<
  ViewSettings,
  'pageLayout' | 'pageLayoutGridColumns' | 'continuousMode' | 'horizontalLayout'
>

export const readLayout = (state = getState()): LayoutSettings => ({
  pageLayout: getViewSetting('pageLayout')(state),
  pageLayoutGridColumns: getViewSetting('pageLayoutGridColumns')(state),
  continuousMode: getViewSetting('continuousMode')(state),
  horizontalLayout: getViewSetting('horizontalLayout')(state),
})

/** What somebody sees, in words that hold in any window */
export interface ViewEntry {
  readonly box: EdgeRect
  /** The corners of the view, each as a place on the page next to it */
  readonly pageBounds: readonly PagePlace[]
  readonly layout: LayoutSettings['pageLayout']
  readonly pageLayoutGridColumns: LayoutSettings['pageLayoutGridColumns']
  readonly continuousMode: boolean
  readonly horizontalLayout: boolean
  readonly pageIndex: number
  readonly pathname: string
  /** Whom this person follows, and whom those follow: who finds themselves there goes round in a circle. */
  readonly via?: readonly string[]
}

export interface ViewMessage {
  readonly entries: readonly ViewEntry[]
}

export function describeView(
  documentId: string,
  viewport: ViewportInstance,
  via: readonly string[],
): ViewMessage | undefined {
  const area = viewport.getVisibleArea()
  const { left, top, right, bottom } = area
  const corners = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ] as const
  const pageBounds = corners
    .map(([x, y]) => toPagePlace(documentId, viewport, { x, y }))
    .filter((place) => place !== undefined)
  if (pageBounds.length === 0) return undefined
  const { pageLayout: layout, ...settings } = readLayout()
  const pageIndex = viewport.viewer.getCurrentPage()
  const { pathname } = window.location
  return { entries: [{ box: { left, top, right, bottom }, pageBounds, layout, ...settings, pageIndex, pathname, via }] }
}
