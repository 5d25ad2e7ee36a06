import { useEffect, useRef } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import type { PagePoint } from '@/core/geometry/points'
import { useStableCallback } from '@/core/hooks/callbacks'
import { pageIndexAt } from '../viewport/pointer-surface/gesture-events'
import { useStream } from '../viewport/pointer-surface/playground'
import type { MarkupCreation } from './creation'
import type { PageTool } from './tool-base'

type Hang = (at: PagePoint) => readonly AnnotationRecord[] | null

/** What a click would place hangs under the pointer. A finger isn't there before it presses. */
export function useHangingMarkups(
  { surface, page }: PageTool,
  creation: MarkupCreation,
  hang: Hang,
  key: unknown,
): void {
  const isInside = useRef(false)
  const follow = useStableCallback((event = surface.pointerNow()) => {
    if (!event || event.pointerType === 'touch' || surface.dragAndDropInProgress !== false) return
    const isHere = pageIndexAt(event.target) === page.pageIndex
    if (isHere) creation.setCreation(hang(surface.mapMouse(event)))
    else if (isInside.current) creation.setCreation(null)
    isInside.current = isHere
  })
  useStream(surface.move$, follow)
  // Another one was chosen by its key.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names what hangs there
  useEffect(() => follow(), [follow, key])
}
