import { useEffect, useMemo, useRef, useState } from 'react'
import type { ViewerTarget } from '@/canvas/viewport/viewer-interface'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { throttle } from '@/core/async/calls'
import { invertMatrix, transformPoint } from '@/core/geometry/matrices'
import { quadToRect } from '@/core/geometry/quads'
import { type EdgeRect, rectCenter, transformRect } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getState, useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import type { HitPlace } from '@/documents/opening/text-search'
import { getPageById } from '@/documents/store/pages-slice'
import type { SearchOptions } from '@/pdf-worker/contract'
import { groupSearchResults, placeAt, positionOf, splitterOfHits } from './grouped-hits'

const STORING_MS = 200

/** Pixels between a hit and the panel beside it */
const BESIDE_PANEL = 24

/**
 * The middle of a hit. A page that is as wide as the view stays where it is and only moves up or down, unless the hit
 * would lie behind an open panel: then it moves out from there.
 */
function placeOf(box: EdgeRect<'page'>, pageIndex: number, viewport: ViewportInstance): ViewerTarget {
  const centre = rectCenter(box)
  const { dimensions } = getPageById(viewport.viewer.getPages()[pageIndex] ?? '')(getState()) ?? {}
  if (!dimensions) return { point: centre }
  const { width, matrix } = dimensions
  const scale = viewport.getTargetScale()
  const view = viewport.getContentDimensions()
  const isWide = width * scale > view.width + 1
  const hit = transformRect(box, matrix)
  const middle = isWide ? (hit.left + hit.right) / 2 : width / 2
  const [start, end] = [hit.left, hit.right].map((x) => view.width / 2 + (x - middle) * scale) as [number, number]
  const { covered } = viewport
  const hidden =
    Math.max(0, covered.left && covered.left + BESIDE_PANEL - start) ||
    Math.min(0, covered.right && view.width - covered.right - BESIDE_PANEL - end)
  const point = isWide ? centre : transformPoint({ ...transformPoint(centre, matrix), x: middle }, invertMatrix(matrix))
  // On phones, the search lies over the upper part of the pages; the list of markups can lie over the lower one.
  return { point, left: -hidden / scale, top: (covered.bottom - covered.top) / 2 / scale }
}

/** Brings a hit into view; with a zoom, also close to the reader. */
function useShowHit() {
  const viewport = useViewport()
  return useStableCallback(({ pageIndex, index }: HitPlace, isClose = false) => {
    const [quad] = getState().ui.canvasSearchResults?.results[pageIndex]?.[index]?.quads ?? []
    if (!quad || !viewport) return
    const box = quadToRect(quad) as EdgeRect<'page'>
    if (isClose) viewport.viewer.go({ index: pageIndex, box, boxViewportRatio: 0.5, noHighlight: true })
    else viewport.viewer.go({ index: pageIndex, ...placeOf(box, pageIndex, viewport) })
  })
}

/** Stores what is typed, but not every letter of a fast hand. */
function useSearchText() {
  const [text, setText] = useState(() => getState().ui.canvasSearch ?? '')
  const [store] = useState(() => throttle((next: string) => uiSet('canvasSearch', next), STORING_MS, { eager: true }))
  useEffect(() => () => void store.cancel(), [store])
  const change = (next: string) => {
    setText(next)
    // It rejects when the panel closes.
    store(next).catch(() => undefined)
  }
  return [text, change] as const
}

/** The search in the open document, which goes on as long as the component is there */
export function useSearch() {
  const [text, setText] = useSearchText()
  const stored = useStoreSelector(selectUiValue('canvasSearch'))
  const options = useStoreSelector(selectUiValue('canvasSearchParams'))
  const results = useStoreSelector(selectUiValue('canvasSearchResults'))
  const isInProgress = useStoreSelector(selectUiValue('canvasSearchInProgress')) ?? false
  const isInVain = useStoreSelector(selectUiValue('canvasSearchIsInVain')) ?? false
  const focused = useStoreSelector(selectUiValue('canvasSearchFocusedResult'))
  const hits = useMemo(() => groupSearchResults(results?.results), [results])
  const split = useMemo(() => splitterOfHits(stored, options), [stored, options])
  const showHit = useShowHit()

  useEffect(() => {
    uiSet('canvasSearching', true)
    return () => uiSet('canvasSearching', false)
  }, [])

  // Each run has its first hit, which may lie anywhere. Who opens the search again stays where they are.
  const isAsked = useRef(false)
  const asked = useRef({ stored, options })
  useEffect(() => {
    const { current: before } = asked
    isAsked.current ||= before.stored !== stored || before.options !== options
    asked.current = { stored, options }
  }, [stored, options])
  useEffect(() => {
    if (!focused || !isAsked.current) return
    isAsked.current = false
    showHit(focused)
  }, [focused, showHit])

  const isFocused = ({ pageIndex, index }: HitPlace) => focused?.pageIndex === pageIndex && focused.index === index
  const focus = (place: HitPlace, isClose = false) => {
    if (!isFocused(place)) uiSet('canvasSearchFocusedResult', place)
    showHit(place, isClose)
  }
  return {
    text,
    setText,
    /** What is being searched; it follows the text. */
    stored,
    options: options ?? {},
    setOptions: (next: SearchOptions) => uiSet('canvasSearchParams', next),
    hits,
    split,
    isInProgress,
    isInVain,
    /** Among all hits, from 0 */
    position: positionOf(hits, focused),
    /** Whoever chooses the same hit again wants to see it closely. */
    select: (place: HitPlace) => focus(place, isFocused(place)),
    /** To the next hit or the one before; behind the last one, the first follows. */
    step(by: 1 | -1) {
      const place = hits.count && placeAt(hits, (positionOf(hits, focused) + by + hits.count) % hits.count)
      if (place) focus(place)
    },
    /** The text stays for the next time. */
    close() {
      uiSet('canvasSearching', false)
      uiSet('canvasSearchResults', null)
      uiSet('canvasSearchInProgress', false)
    },
  }
}

export type Search = ReturnType<typeof useSearch>
