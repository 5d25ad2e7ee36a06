import { type RefObject, useEffect, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import type { SelectionFurniture } from '@/canvas/interaction/grippers/furniture'
import { annotationsBoundingBox } from '@/canvas/renderers/annotation-bounds'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { memoizeLast } from '@/core/async/calls'
import { transformPoint } from '@/core/geometry/matrices'
import { type PagePoint, type Point, pointDistance } from '@/core/geometry/points'
import { rectCorners } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import type { PageRecord } from '@/documents/store/page-records'
import { canvasPanelLayoutStore } from '../../panels/panel-layout'
import { placePopoverNearTarget, type WindowRect } from '../../toolbars/popover-placement'

/** The upright rectangle around points, grown on all sides */
function around(points: readonly Point[], reach: number): WindowRect | null {
  if (points.length === 0) return null
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return {
    left: Math.min(...xs) - reach,
    top: Math.min(...ys) - reach,
    right: Math.max(...xs) + reach,
    bottom: Math.max(...ys) + reach,
  }
}

const corners = ({ left, top, right, bottom }: WindowRect): readonly Point[] => [
  { x: left, y: top },
  { x: right, y: bottom },
]

const join = (...areas: readonly (WindowRect | null)[]): WindowRect | null =>
  around(
    areas.flatMap((area) => (area ? corners(area) : [])),
    0,
  )

type ToWindow = (point: PagePoint) => Point | null

/** The buttons beyond the frame lie in a row that turns with it. */
function buttonsOf({ row }: SelectionFurniture, toWindow: ToWindow): WindowRect | null {
  const [side, outward, lateral] = row ? [row.side, row.outwardTip, row.lateralTip].map(toWindow) : []
  if (!row || !side || !outward || !lateral) return null
  const unit = (tip: Point): Point => {
    const length = pointDistance(side, tip) || 1
    return { x: (tip.x - side.x) / length, y: (tip.y - side.y) / length }
  }
  const [out, along] = [unit(outward), unit(lateral)]
  const buttons = row.offsets.map((offset) => ({
    x: side.x + out.x * row.margin + along.x * offset,
    y: side.y + out.y * row.margin + along.y * offset,
  }))
  return around(buttons, row.reach)
}

const furnitureArea = (furniture: SelectionFurniture, toWindow: ToWindow): WindowRect | null =>
  join(
    around(
      furniture.corners.flatMap((corner) => toWindow(corner) ?? []),
      furniture.gripperReach,
    ),
    buttonsOf(furniture, toWindow),
  )

interface MenuPositionOptions {
  readonly bar: RefObject<HTMLElement | null>
  readonly viewport: ViewportInstance | null
  readonly annotations: readonly AnnotationRecord[]
  readonly page: PageRecord | null
  readonly isEnabled: boolean
}

/** A slide of a panel or toolbar lasts at most this long after it was last heard of. */
const SLIDE_MS = 250

/** The view moves far more often than thousands of selected markups do. */
const boxAround = memoizeLast((annotations: readonly AnnotationRecord[]) => annotationsBoundingBox(annotations))

const areaOf = (element: Element): WindowRect => element.getBoundingClientRect()
const isSeen = ({ left, top, right, bottom }: WindowRect) => right > left && bottom > top

interface Surroundings extends Pick<MenuPositionOptions, 'annotations' | 'page'> {
  readonly element: HTMLElement
  readonly viewport: ViewportInstance
  readonly furniture: SelectionFurniture | null
}

/** Beside the selection and its handles, in the part of the view that nothing covers. Null while something isn't drawn */
function findPlace({ element, viewport, annotations, page, furniture }: Surroundings) {
  const container = viewport.getBoundingClientRect()
  const item = page && viewport.getSceneItemLayout(viewport.viewer.getPageSceneIndex(page.index))
  const box = boxAround(annotations)
  if (!container || !item || !page?.dimensions || !box) return null
  const { matrix } = page.dimensions
  const toWindow: ToWindow = (point) => {
    const { x, y } = transformPoint(point, matrix)
    const inView = transformPoint({ x: x + item.left, y: y + item.top }, viewport.getTransformation())
    return { x: inView.x + container.left, y: inView.y + container.top }
  }
  const target = join(
    around(
      rectCorners(box).flatMap((corner) => toWindow(corner) ?? []),
      0,
    ),
    furniture && furnitureArea(furniture, toWindow),
  )
  const size = { width: element.offsetWidth, height: element.offsetHeight }
  if (!target || size.width === 0) return null
  const avoid = viewport.viewer
    .getFloatingControls()
    .filter((control) => !control.contains(element) && !element.contains(control))
    .map(areaOf)
    .filter(isSeen)
  const view = viewport.getViewBox()
  // Open panels lie over the view.
  const { covered } = viewport
  const bounds = {
    left: container.left + view.left + covered.left,
    top: container.top + view.top,
    right: container.left + view.right - covered.right,
    bottom: container.top + view.bottom - covered.bottom,
  }
  return placePopoverNearTarget({ target, bounds, size, avoid })
}

/**
 * Keeps the bar beside the selection while the page zooms and scrolls and everything around it moves. It writes the place
 * straight to the element: nothing is rendered for it. Only the side to which the bar's menus open is a state.
 */
export function useMenuPosition({ bar, viewport, annotations, page, isEnabled }: MenuPositionOptions) {
  const [side, setSide] = useState<'top' | 'bottom'>('top')
  const place = useStableCallback((furniture: SelectionFurniture | null): boolean => {
    const element = bar.current
    const placement = element && viewport && findPlace({ element, viewport, annotations, page, furniture })
    if (!placement) return false
    element.style.left = `${Math.round(placement.left)}px`
    element.style.top = `${Math.round(placement.top)}px`
    setSide(placement.side)
    return true
  })

  useEffect(() => {
    const element = bar.current
    if (!isEnabled || !element || !viewport) return
    const furniture = new Map<string, SelectionFurniture>()
    const stop = new AbortController()
    const { signal } = stop
    let isMoving = false
    let slideEnds = 0
    let frame = 0

    const show = (isShown: boolean) => {
      element.style.opacity = isShown ? '1' : '0'
      element.style.pointerEvents = isShown ? 'auto' : 'none'
    }
    const update = () => {
      if (isMoving) return show(false)
      // A press on it may end the writing of a text: then the frame loses a line, and the view may glide back.
      if (element.style.opacity === '1' && element.matches(':active')) return updateSoon()
      show(place(furniture.get(page?.id ?? '') ?? null))
    }
    const updateSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(update)
    }
    const follow = () => {
      update()
      if (performance.now() >= slideEnds) return
      // A press on the bar has asked for a frame of its own, which would end this.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(follow)
    }
    window.addEventListener(
      'selectionFurniture',
      ({ detail }) => {
        if (detail.furniture) furniture.set(detail.pageId, detail.furniture)
        else furniture.delete(detail.pageId)
        updateSoon()
      },
      { signal },
    )
    window.addEventListener(
      'annotationsTransformation',
      ({ detail }) => {
        isMoving = Boolean(detail)
        if (isMoving) show(false)
        else updateSoon()
      },
      { signal },
    )
    // Panels and toolbars slide in and out beside the pages.
    window.addEventListener(
      'transitionstart',
      ({ target, propertyName }) => {
        const isSlide = propertyName === 'transform' && target instanceof Element && !element.contains(target)
        if (!isSlide || !target.closest('[data-floating-slot], [data-panel-container]')) return
        slideEnds = performance.now() + SLIDE_MS
        cancelAnimationFrame(frame)
        follow()
      },
      { signal },
    )
    const sizes = new ResizeObserver(updateSoon)
    sizes.observe(element)
    const stops = [viewport.onTransform(update), viewport.onResize(updateSoon), viewport.onSceneChangeEvent(updateSoon)]
    window.dispatchEvent(new CustomEvent('selectionFurnitureRequest'))
    update()
    return () => {
      stop.abort()
      sizes.disconnect()
      cancelAnimationFrame(frame)
      for (const end of stops) end()
      show(false)
    }
  }, [isEnabled, bar, viewport, page, place])

  const panels = canvasPanelLayoutStore.useSelector(({ slots }) => slots)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is selected may lie elsewhere now, or below a panel.
  useEffect(() => {
    if (isEnabled) window.dispatchEvent(new CustomEvent('selectionFurnitureRequest'))
  }, [isEnabled, annotations, panels])
  return side
}
