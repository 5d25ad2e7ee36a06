import { useEffect, useRef } from 'react'
import type { Point } from '@/core/geometry/points'
import type { Sides } from '@/core/geometry/rectangles'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { clamp, nearlyEqual } from '@/core/values/numbers'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { cx } from '@/ui/style/class-names'
import { moveInCompositor } from '../graphics/compositor-moves'
import { useViewportEvent } from './viewport-context'
import type { ViewportInstance } from './viewport-instance'

/** Pixels: a thumb of a long document must still be caught. */
const MIN_SHUTTLE_LENGTH = 28
/** The tab's part that counts for its place; the rest may stand over the end. */
const TAB_LENGTH = 34
/** Milliseconds that a bar stays after the last move */
const HIDE_DELAY = 1000
const TAB_HIDE_DELAY = 3000
/** A shorter press on the track is a click. */
const DRAG_DELAY = 80

interface ScrollBarProps {
  readonly viewport: ViewportInstance
  /** Of the element that it moves */
  readonly sceneId: string
  readonly orientation: 'vertical' | 'horizontal'
}

/** The range of the scene along one axis, and where it is in it: from 0 at its start to 1 at its end */
function scrollState(viewport: ViewportInstance, isVertical: boolean) {
  const bounds = viewport.getTranslationBounds()
  const { width, height } = viewport.getContentDimensions()
  const { x, y } = viewport.getTranslation()
  const [low, high] = isVertical ? [bounds.top, bounds.bottom] : [bounds.left, bounds.right]
  const range = nearlyEqual(low, high) ? 0 : high - low
  const length = isVertical ? height : width
  return {
    range,
    part: length / (length + range),
    position: range && clamp((high - (isVertical ? y : x)) / range, 0, 1),
  }
}

/** Written straight to the element: it moves with every move of the view. */
function useShuttle({ viewport, orientation, sceneId }: ScrollBarProps, tabLength?: number) {
  const track = useRef<HTMLDivElement>(null)
  const shuttle = useRef<HTMLDivElement>(null)
  /** Measured when the view changes its size: asking the browser at every move would hold it up. */
  const trackLength = useRef(0)
  const isVertical = orientation === 'vertical'

  /** In pixels along the bar */
  function measure() {
    const { range, part, position } = scrollState(viewport, isVertical)
    const length = tabLength ?? Math.max(part * trackLength.current, MIN_SHUTTLE_LENGTH)
    return { range, length, way: trackLength.current - length, position }
  }

  function place() {
    if (!shuttle.current || !viewport.currentTransformation) return
    const { range, length, way, position } = measure()
    const { style } = shuttle.current
    style.transform = isVertical ? `translateY(${position * way}px)` : `translateX(${position * way}px)`
    if (tabLength === undefined) style[isVertical ? 'height' : 'width'] = `${length}px`
    track.current?.setAttribute('aria-valuenow', `${Math.round(position * 100)}`)
    // A bar that leads nowhere would only cover the page.
    style.display = way < 0 || range === 0 ? 'none' : ''
  }
  function measureTrack() {
    trackLength.current = (isVertical ? track.current?.clientHeight : track.current?.clientWidth) ?? 0
    place()
  }
  useViewportEvent(viewport, 'onTransform', place)
  useViewportEvent(viewport, 'onResize', measureTrack)
  useEffect(measureTrack)
  useEffect(() => moveInCompositor(shuttle.current), [])

  /** The shuttle stays under the pointer. */
  function scroll(along: Point, isAnimated = false) {
    const { range, way } = measure()
    if (way <= 0) return
    const x = isVertical ? 0 : (-along.x / way) * range
    const y = isVertical ? (-along.y / way) * range : 0
    if (isAnimated) viewport.animateTranslate(x, y)
    else viewport.translate(x, y)
  }

  const handlers = {
    onMove: (_moved: Point, step: Point) => scroll(step),
    onStop(event: PointerEvent, moved: Point | undefined) {
      const isOnShuttle = event.target instanceof Node && shuttle.current?.contains(event.target)
      const box = shuttle.current?.getBoundingClientRect()
      if (moved || isOnShuttle || !box || event.type === 'pointercancel') return
      scroll({ x: event.clientX - box.x - box.width / 2, y: event.clientY - box.y - box.height / 2 }, true)
    },
  }
  const label = {
    role: 'scrollbar',
    tabIndex: -1,
    'aria-label': `Viewport ${orientation} scroll bar`,
    'aria-orientation': orientation,
    'aria-controls': sceneId,
    'aria-valuenow': 0,
  }
  return { track, shuttle, handlers, label }
}

/** Shows the bar when the view moves, and for a while after. */
function useFadingBar(viewport: ViewportInstance, delay: number) {
  const bar = useRef<HTMLDivElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useViewportEvent(viewport, 'onTransform', () => {
    if (bar.current) bar.current.dataset.visible = 'true'
    clearTimeout(timer.current)
    timer.current = setTimeout(() => delete bar.current?.dataset.visible, delay)
  })
  useEffect(() => () => clearTimeout(timer.current), [])
  return bar
}

const BAR =
  'group pointer-events-auto absolute opacity-0 transition-opacity duration-200 hover:opacity-100 ' +
  'data-visible:opacity-100 has-data-dragging:opacity-100'

function ScrollBar(props: ScrollBarProps) {
  const { viewport, orientation } = props
  const { track, shuttle, handlers, label } = useShuttle(props)
  const bar = useFadingBar(viewport, HIDE_DELAY)
  const isVertical = orientation === 'vertical'
  return (
    <div
      ref={bar}
      className={cx(
        BAR,
        'hover:bg-shade-100 has-data-dragging:bg-shade-100',
        isVertical ? 'inset-y-0 right-0 w-2.5' : 'inset-x-0 bottom-0 h-2.5',
      )}
    >
      <DragAndDrop
        ref={track}
        stopStartPropagation
        lazyStart={DRAG_DELAY}
        className={cx('absolute cursor-pointer', isVertical ? 'inset-x-0 inset-y-1.5' : 'inset-x-1.5 inset-y-0')}
        {...handlers}
        {...label}
      >
        <div
          ref={shuttle}
          className={cx(
            'absolute rounded-full bg-shade-400 transition-[inset] duration-200',
            isVertical
              ? 'inset-x-[3px] group-hover:inset-x-px group-has-data-dragging:inset-x-px'
              : 'inset-y-[3px] group-hover:inset-y-px group-has-data-dragging:inset-y-px',
          )}
        />
      </DragAndDrop>
    </div>
  )
}

/** The page before the reader, without drawing anything again while the view moves */
function PageNumber({ viewport }: { readonly viewport: ViewportInstance }) {
  const label = useRef<HTMLSpanElement>(null)
  const update = () => {
    if (label.current) label.current.textContent = `${viewport.viewer.getCurrentPage() + 1}`
  }
  useViewportEvent(viewport, 'onTransform', update)
  useEffect(update)
  return (
    <span
      ref={label}
      className="absolute right-8 h-9 min-w-9 rounded-full bg-back-100 px-2.5 text-center text-sm/9 text-fore-100 tabular-nums shadow-md transition-[right] duration-250 group-has-data-dragging:right-20"
    />
  )
}

/** On narrow windows: a tab that a thumb can pull through a long document, with the number of the page */
function TabScrollBar(props: ScrollBarProps) {
  const { viewport } = props
  const { track, shuttle, handlers, label } = useShuttle(props, TAB_LENGTH)
  const bar = useFadingBar(viewport, TAB_HIDE_DELAY)
  return (
    <div ref={bar} className={cx(BAR, 'pointer-events-none inset-y-3 right-0 w-7')}>
      <div ref={track} className="absolute inset-0" {...label}>
        <DragAndDrop
          ref={shuttle}
          stopStartPropagation
          lazyStart={DRAG_DELAY}
          className="absolute right-0 flex h-9 w-7 touch-none items-center justify-center rounded-l-full bg-back-100 text-fore-200 shadow-md group-data-visible:pointer-events-auto"
          {...handlers}
        >
          <svg aria-hidden="true" width="10" height="16" fill="none" stroke="currentColor" strokeWidth="1.5">
            <path d="M1.5 5.5 5 2l3.5 3.5M1.5 10.5 5 14l3.5-3.5" strokeLinecap="round" strokeLinejoin="round" />
          </svg>
          <PageNumber viewport={viewport} />
        </DragAndDrop>
      </div>
    </div>
  )
}

interface ScrollBarsProps extends Omit<ScrollBarProps, 'orientation'> {
  /** What covers the viewport: the bars stand beside it. */
  readonly padding: Sides
}

export function ScrollBars({ padding, ...props }: ScrollBarsProps) {
  const VerticalBar = useBreakpoint('lg') ? ScrollBar : TabScrollBar
  return (
    <div className="pointer-events-none absolute z-[2]" style={{ ...padding }}>
      <VerticalBar {...props} orientation="vertical" />
      <ScrollBar {...props} orientation="horizontal" />
    </div>
  )
}
