import { useState } from 'react'
import { eventClientPoint } from '@/core/geometry/event-points'
import { type Path, pointsToPath, rectToPath } from '@/core/geometry/path-commands'
import { growRectByFactor, rectFromPoints } from '@/core/geometry/rectangles'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { lastItem } from '@/core/values/lists'
import { canvasBookSelectionClearAll } from '@/documents/annotations/selection'
import { setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { selectionTypeIsLasso } from '../interaction/gestures/selecting'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { useDeskPress } from '../viewport/desk-press'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import { type DragGesture, followClick, followDrag } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { axisDistance, JITTER } from '../viewport/pointer-surface/pointer-surface'
import { DashedGesturePath } from './dashed-gesture-path'
import { Base, type PageTool, type PageToolProps, usePageTool } from './tool-base'

type Points = readonly PlaygroundGestureEvent[]

const { selectionZoomModifiers } = keyboardShortcuts
const LEFT_BUTTON = 0
/** The box of a zoom out, as a multiple of what was dragged */
const ZOOM_OUT = 5

const boxOf = (points: Points) => {
  const [first] = points
  const last = lastItem(points)
  return first && last && rectFromPoints<'page'>(first, last)
}

function selectionShape(points: Points, isLassoSelect: boolean): Path | null {
  const isZoom = hasModifiers(lastItem(points) ?? {}, selectionZoomModifiers)
  if (isLassoSelect || (selectionTypeIsLasso(points) && !isZoom)) return pointsToPath(points, true)
  const box = boxOf(points)
  return box ? rectToPath(box) : null
}

/** To the right, the view goes nearer to what the box holds; to the left, away from it. */
function zoomToBox({ page, viewport }: PageTool, points: Points): void {
  const [first] = points
  const last = lastItem(points)
  const box = boxOf(points)
  if (!first || !last || !box || !viewport) return
  const isToTheLeft = eventClientPoint(first.event).x > eventClientPoint(last.event).x
  viewport.viewer.go({
    index: viewport.viewer.getScenePageIndex(page.viewportIndex),
    box: isToTheLeft ? growRectByFactor(box, ZOOM_OUT - 1) : box,
    noHighlight: true,
    noBoxOffset: true,
  })
}

function finish(used: PageTool, points: Points, isLassoSelect: boolean): void {
  const { page, tool, interaction } = used
  const [first] = points
  if (!first) return
  page.onUsed?.(tool, { pageKey: page.pageId })
  if (hasModifiers(first, selectionZoomModifiers)) return void zoomToBox(used, points)
  interaction.selectAtPoints(points, {
    isLasso: isLassoSelect || undefined,
    annotations: interaction.state.markups.selectableAnnotations().filter(({ isLocked }) => !isLocked),
  })
}

/** A click beside the pages */
function leavePages(): void {
  canvasBookSelectionClearAll()
  setFocusedDocumentPageKey(null)
}

/** Selects by a click, or what a dragged rectangle or lasso touches. */
export function SelectTool({ isLassoSelect = false, ...page }: PageToolProps & { readonly isLassoSelect?: boolean }) {
  const used = usePageTool(page)
  const [selectionPath, setSelectionPath] = useState<Path | null>(null)
  useClickSelect(used.interaction)
  const begin = (start: PlaygroundGestureEvent): DragGesture | undefined => {
    if (!(start.event instanceof PointerEvent) || start.event.button !== LEFT_BUTTON) return undefined
    const pressedAt = eventClientPoint(start.event)
    const points = [start]
    let isClick = true
    return {
      move(at) {
        if (axisDistance(eventClientPoint(at.event), pressedAt) >= JITTER) isClick = false
        points.push(at)
        setSelectionPath(selectionShape(points, isLassoSelect))
      },
      commit() {
        setSelectionPath(null)
        // A slow click is one all the same, and must not select twice.
        if (!isClick) finish(used, points, isLassoSelect)
      },
      cancel: () => setSelectionPath(null),
    }
  }
  useDragAndDrop(used.surface, begin)
  useDeskPress(used.viewport, page.viewportIndex, (press) =>
    used.surface.onPointerDown(press, () => {
      followDrag(used.surface, press, begin, { noBounds: true })
      followClick(used.surface, press, leavePages)
    }),
  )
  return <Base tool={used}>{selectionPath && <DashedGesturePath path={selectionPath} />}</Base>
}
