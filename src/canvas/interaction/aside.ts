import { useEffect } from 'react'
import { mouseClientPoint } from '@/core/geometry/event-points'
import { inflateRect, rectContainsPoint, unionRectList } from '@/core/geometry/rectangles'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { annotationBlocks, openPopovers } from '@/ui/kit/annotation-blocks'
import { axisDistance, JITTER } from '../viewport/pointer-surface/pointer-surface'
import type { PageInteraction } from './gestures/page-interaction'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** The selected markup whose bar and buttons are out of the way */
    canvasAsideSelection?: string | null
  }
}

registerUiValue('canvasAsideSelection', null, { persist: false, reach: 'window' })

const selectAside = selectUiValue('canvasAsideSelection')

/** Whether the bar and the buttons of a selection are out of the way, by its first markup */
export const isPutAside =
  (id: string | undefined) =>
  (state: RootState): boolean =>
    id !== undefined && selectAside(state) === id

/** The selection of this markup gives way, or none does. */
export function putAside(id: string | null | undefined): void {
  if ((id ?? null) !== (selectAside(getState()) ?? null)) uiSet('canvasAsideSelection', id ?? null)
}

/** Until somebody chooses it on the page: then it no longer gives way. Pages share it: a hand draws on one at a time. */
let lastDrawn: string | undefined

export const isLastDrawn = (id: string | undefined): boolean => id !== undefined && id === lastDrawn

/** It gives way to the next one, which may begin close beside it. */
export function setLastDrawn(id: string | undefined): void {
  lastDrawn = id
  putAside(id)
}

/** A pointer that rests so long looks at what lies there. */
const REST_MS = 300
/** Whoever draws one thing after the other has begun the next one by then; whoever waits so long misses the bar. */
const PATIENCE_MS = 1500
/** People write down what they have measured before they go on. */
const MEASURING_FACTOR = 2

/** Screen pixels around the frame, and around all that stands beside it. The bar is missed where it will be. */
const REACH = 12
const WAITING_REACH = 100
const FRAME = '[data-selection-outline]'
const SURROUNDINGS = `${FRAME}, [data-selection-box] [data-gripper], [data-selection-menu="insitu"]`

/** At the selection, or on the way to what stands beside it */
function isPointedAt(event: MouseEvent, parts: string, reach: number): boolean {
  if (openPopovers.isBlocked() || annotationBlocks.isBlocked()) return true
  const areas = [...document.querySelectorAll(parts)].map((part) => part.getBoundingClientRect())
  return rectContainsPoint(inflateRect(unionRectList(areas), reach), mouseClientPoint(event))
}

/**
 * The bar and the buttons beside a selection float over what lies next to it, where the next markup often begins. While the
 * tool in hand draws, they are there when the pointer rests at the selection, and gone when it rests elsewhere.
 */
export function useAside({ isDrawing, isMeasuring, state, surface }: PageInteraction): boolean {
  const [id] = state.markups.selection
  const isPut = useStoreSelector(isPutAside(id))
  useEffect(() => {
    // Whoever has taken another tool has finished it by that.
    if (!isDrawing && isPut) putAside(null)
  }, [isDrawing, isPut])
  useEffect(() => {
    if (id === undefined || !isDrawing) return
    const isAside = () => isPutAside(id)(getState())
    const factor = isMeasuring ? MEASURING_FACTOR : 1
    let timer: ReturnType<typeof setTimeout> | undefined
    const wait = (delay: number, then: () => void) => {
      clearTimeout(timer)
      timer = setTimeout(then, delay)
    }
    /** After a rest already, if an event tells where */
    const lookLater = (event?: MouseEvent) =>
      wait((event ? PATIENCE_MS - REST_MS : PATIENCE_MS) * factor, () => {
        if (!event || isPointedAt(event, FRAME, WAITING_REACH)) putAside(null)
      })
    const look = (event: MouseEvent) => {
      if (!isAside()) return wait(REST_MS, () => isPointedAt(event, SURROUNDINGS, REACH) || putAside(id))
      wait(REST_MS * factor, () => {
        if (isPointedAt(event, FRAME, REACH)) putAside(null)
        else lookLater(event)
      })
    }
    const follow = (event: MouseEvent) => {
      // What is lifted then points at nothing: no finger could bring the bar back.
      const isTouching = event instanceof PointerEvent && event.pointerType !== 'mouse' && event.buttons > 0
      if (isTouching) return lookLater()
      const { lastUpEvent } = surface
      // The hand that has just drawn it is never quite still.
      const isStill = lastUpEvent && axisDistance(mouseClientPoint(lastUpEvent), mouseClientPoint(event)) <= JITTER
      if (!isStill || !isAside()) look(event)
    }
    lookLater()
    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    document.addEventListener('pointermove', follow, options)
    document.addEventListener('wheel', follow, options)
    // By the keys
    document.addEventListener(
      'focusin',
      ({ target }) => target instanceof Element && target.closest('[data-selection-menu]') && putAside(null),
      options,
    )
    return () => {
      end.abort()
      clearTimeout(timer)
      if (isAside()) putAside(null)
    }
  }, [isDrawing, isMeasuring, id, surface])
  return isPut
}
