import { createContext, useContext, useEffect, useLayoutEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { shallowEqualArrays } from '@/core/values/lists'
import type { ItemViewportDistance } from './item-distances'
import type { SceneRect } from './scene'
import type { ViewportInstance } from './viewport-instance'

/** Give it `null` around canvas components that stand outside of a page, such as previews. */
export const ViewportContext = createContext<ViewportInstance | null>(null)

/** The viewport around the component */
export const useViewport = () => useContext(ViewportContext)

type Viewport = ViewportInstance | null | undefined
export type ViewportEventName = 'onTransform' | 'onResize' | 'onIdle' | 'onSceneChangeEvent' | 'onSceneTransformEvent'

/**
 * Follows the view without drawing the component again: write to an element in the callback, or set a state that
 * rarely changes.
 */
export function useViewportEvent<Name extends ViewportEventName>(
  viewport: Viewport,
  eventName: Name,
  callback: Parameters<ViewportInstance[Name]>[0],
): void {
  const call = useStableCallback(callback)
  // Not later: who has read the view in this commit would miss what happens before the browser has painted.
  useLayoutEffect(() => viewport?.[eventName](call), [viewport, eventName, call])
}

/** Calls back some milliseconds after the last event: for what is too costly at every move. */
export function useViewportEventDone(
  viewport: Viewport,
  eventName: ViewportEventName,
  callback: () => void,
  delay = 100,
): void {
  const call = useStableCallback(callback)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = viewport?.[eventName](() => {
      clearTimeout(timer)
      timer = setTimeout(call, delay)
    })
    return () => {
      stop?.()
      clearTimeout(timer)
    }
  }, [viewport, eventName, call, delay])
}

/** Hears whenever an item may lie elsewhere in the view. */
const followItems = (viewport: Viewport) => (listener: () => void) => {
  const stops = viewport && [viewport.onTransform(listener), viewport.onSceneChangeEvent(listener)]
  return () => {
    for (const stop of stops ?? []) stop()
  }
}

/** Calls back at once, too. */
function useItemsMoved(viewport: Viewport, callback: () => void): void {
  const call = useStableCallback(callback)
  useEffect(() => {
    call()
    return followItems(viewport)(call)
  }, [viewport, call])
}

/** Follows how far an item is from the middle of the view. */
export function useItemViewportDistance(
  viewport: Viewport,
  itemIndex: number | null | undefined,
  callback: (distance: ItemViewportDistance | undefined) => void,
): void {
  const tell = useStableCallback(() => callback(viewport?.itemViewportDistances.byItemIndex[itemIndex ?? -1]))
  useItemsMoved(viewport, tell)
  useEffect(() => {
    if (itemIndex !== undefined) tell()
  }, [tell, itemIndex])
}

/**
 * The indices of the items nearer than that many radii of the view. Draws the component again only when items come or
 * go, however long the document is.
 */
export function useNearItems(viewport: Viewport, distance: number): readonly number[] {
  const near = useRef<readonly number[]>([])
  const find = () => {
    const next = viewport?.itemViewportDistances.itemsNearerThan(distance) ?? []
    if (!shallowEqualArrays(near.current, next)) near.current = next
    return near.current
  }
  // A state would be drawn a frame after the items have come into view.
  return useSyncExternalStore(
    useMemo(() => followItems(viewport), [viewport]),
    find,
  )
}

/** While the component is mounted, moves and zooms keep this part of the scene in view, and so many pixels below it. */
export function useKeepInView(viewport: Viewport, box: SceneRect, roomBelow?: number): void {
  const latest = useLatestRef(box)
  useEffect(() => viewport?.keepInView(() => latest.current, roomBelow), [viewport, latest, roomBelow])
  const { left, top, right, bottom } = box
  // biome-ignore lint/correctness/useExhaustiveDependencies: the view makes room when the box has grown or moved
  useEffect(() => void viewport?.adjustTransformation(), [viewport, left, top, right, bottom])
}
