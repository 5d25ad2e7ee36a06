import { boundsOfPoints } from '@/core/geometry/rectangles'
import { registerUiValue, uiSet } from '@/core/store/ui-state'
import { deepEqual } from '@/core/values/deep-equal'
import { updateActiveTab } from '@/documents/store/tabs'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { BY_ITSELF } from '../../viewport/viewport-motion'
import { toScenePoint } from '../page-places'
import { readLayout, type ViewEntry } from './view-messages'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** The pages were just laid out as somebody else has them, whom the user follows. */
    canvasShowLayoutInfo?: boolean
  }
}
registerUiValue('canvasShowLayoutInfo', false, { persist: false, reach: 'window' })

/** Milliseconds in which a new layout is laid out */
const LAYOUT_PATIENCE = 1000

function goTo(documentId: string, viewport: ViewportInstance, { pageBounds, pageIndex }: ViewEntry): boolean {
  const corners = pageBounds.map((place) => toScenePoint(documentId, viewport, place))
  const known = corners.filter((corner) => corner !== undefined)
  const { viewer } = viewport
  if (known.length < corners.length) {
    // Its pages aren't laid out: first there, then to the place.
    viewer.go(pageIndex, { duration: 0 }, BY_ITSELF)
    return false
  }
  viewer.go({ viewportBox: boundsOfPoints(known), index: pageIndex }, { duration: 300 }, BY_ITSELF)
  return true
}

/** Shows here what the followed person sees, also in a window of another size. */
export function followedView(documentId: string, viewport: ViewportInstance) {
  let stopWaiting = () => {}
  const goThere = (entry: ViewEntry) => {
    if (!goTo(documentId, viewport, entry)) goTo(documentId, viewport, entry)
  }
  return {
    /** Returns whether the pages are laid out anew. */
    show(entry: ViewEntry): boolean {
      // What waits for another layout would go back to where the followed person was before.
      stopWaiting()
      const { layout: pageLayout, pageLayoutGridColumns, continuousMode, horizontalLayout } = entry
      const wanted = { pageLayout, pageLayoutGridColumns, continuousMode, horizontalLayout }
      if (deepEqual(readLayout(), wanted)) {
        goThere(entry)
        return false
      }
      updateActiveTab(wanted)
      uiSet('canvasShowLayoutInfo', true)
      const finish = () => {
        stopWaiting()
        goThere(entry)
      }
      const stopListening = viewport.onSceneTransformEvent(finish)
      const timer = setTimeout(finish, LAYOUT_PATIENCE)
      stopWaiting = () => {
        clearTimeout(timer)
        stopListening()
      }
      return true
    },
    stop: () => stopWaiting(),
  }
}
