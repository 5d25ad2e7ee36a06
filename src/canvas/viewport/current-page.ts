import { useEffect, useState } from 'react'
import { throttle } from '@/core/async/calls'
import { rectArea } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import type { ViewportInstance } from './viewport-instance'

type Viewport = ViewportInstance | null | undefined

const READ_INTERVAL_MS = 150

/** What something reads off the view. The component is drawn again a few times a second at most, and only for news. */
function useViewportReading<T extends number | boolean>(
  viewport: Viewport,
  read: (viewport: ViewportInstance) => T,
  start: T,
): T {
  const readNow = useStableCallback(() => (viewport ? read(viewport) : start))
  const [value, setValue] = useState(readNow)
  useEffect(() => {
    const update = () => setValue(readNow())
    const updateSoon = throttle(update, READ_INTERVAL_MS, { eager: true })
    const listener = () => void updateSoon().catch(() => undefined)
    const stops = viewport && [viewport.onTransform(listener), viewport.onSceneChangeEvent(listener)]
    update()
    return () => {
      for (const stop of stops ?? []) stop()
      updateSoon.cancel()
    }
  }, [viewport, readNow])
  return value
}

/** From 0 */
export const useCurrentPageIndex = (viewport: Viewport): number =>
  useViewportReading(viewport, ({ viewer }) => viewer.getCurrentPage(), 0)

export const useThrottledViewportScale = (viewport: Viewport): number =>
  useViewportReading(viewport, (instance) => instance.getScale(), 1)

/** Whether two pages are seen about equally well: the better one is the nearest, but not by more than the ratio. */
export function usePagesShareView(viewport: Viewport, ratio = 2.65): boolean {
  return useViewportReading(viewport, (instance) => arePagesAlike(instance, ratio), false)
}

function arePagesAlike(viewport: ViewportInstance, ratio: number): boolean {
  const areas = viewport
    .getVisibleItemIndices()
    .flatMap((index) => {
      const box = viewport.getSceneItemVisibleBox(index)
      return box ? { index, area: rectArea(box) } : []
    })
    .sort((a, b) => b.area - a.area)
  const [largest, second] = areas
  if (!largest || !second?.area) return false
  return largest.index === viewport.itemViewportDistances.nearest && largest.area / second.area < ratio
}
