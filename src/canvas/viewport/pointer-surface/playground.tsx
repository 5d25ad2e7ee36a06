import { type ComponentProps, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Observable } from 'rxjs'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '@/ui/style/class-names'
import { type ToolCursorOptions, useToolCursor } from '../../graphics/cursors'
import { Graphics, useGraphics } from '../../graphics/graphics'
import { useViewport, useViewportEvent, useViewportEventDone } from '../viewport-context'
import type { PlaygroundGestureEvent } from './gesture-events'
import { type ClickOptions, type DragGesture, type DragOptions, followClick, followDrag } from './gestures'
import { PointerSurface, type PointerSurfaceProps } from './pointer-surface'

/** The pointer surface of the page around the component. Give it to a `Playground`, which hears the presses. */
export function usePointerSurface(props: PointerSurfaceProps): PointerSurface {
  const graphics = useGraphics()
  const viewport = useViewport()
  const latest = useLatestRef(props)
  const latestGraphics = useLatestRef(graphics)
  const [surface] = useState(() => new PointerSurface(latest, () => latestGraphics.current?.getNode()))
  // On a busy machine, other effects come long after the page is drawn: a stroke in between would be lost.
  useLayoutEffect(() => surface.listen(), [surface])
  useViewportEvent(viewport, 'onTransform', () => {
    if (surface.dragAndDropInProgress !== false) surface.replayMove()
  })
  useViewportEventDone(viewport, 'onTransform', () => surface.replayMove())
  return surface
}

/** Calls back with every value while the component is mounted. */
export function useStream<T>(stream: Observable<T>, callback: (value: T) => void): void {
  const call = useStableCallback(callback)
  useLayoutEffect(() => {
    const subscription = stream.subscribe(call)
    return () => subscription.unsubscribe()
  }, [stream, call])
}

/** Begins a gesture with every press on the page, unless `begin` returns nothing. */
export function useDragAndDrop(
  surface: PointerSurface,
  begin: (at: PlaygroundGestureEvent) => DragGesture | undefined,
  options?: DragOptions,
): void {
  useStream(surface.start$, (press) => followDrag(surface, press, begin, options))
}

/** Calls back when the pointer is pressed and let go at one place. */
export function useQuickClick(
  surface: PointerSurface,
  onClick: (at: PlaygroundGestureEvent) => void,
  options?: ClickOptions,
): void {
  useStream(surface.start$, (press) => followClick(surface, press, onClick, options))
}

interface PlaygroundProps extends Omit<ComponentProps<'g'>, 'ref'>, ToolCursorOptions {
  readonly surface: PointerSurface
  readonly dimensions: PageDimensions
  readonly pageIndex?: number
  /** Shows the tool's picture also while it drags. */
  readonly withStickyIcon?: boolean
  /** What the tool draws takes the cursor's place. */
  readonly noCursorWhileDragging?: boolean
}

/** Keeps the system from writing, scrolling or zooming with a stylus that is meant for the tool. */
function keepStylus(event: TouchEvent) {
  const touch = event.touches[0]
  if (touch && 'touchType' in touch && touch.touchType === 'stylus') event.preventDefault()
}

function useStylus() {
  const layer = useRef<SVGGElement>(null)
  useEffect(() => {
    const { current } = layer
    // React listens passively, which would be too late to prevent anything.
    current?.addEventListener('touchstart', keepStylus, { passive: false })
    return () => current?.removeEventListener('touchstart', keepStylus)
  }, [])
  return layer
}

/** The layer of a page on which its tool works. What the tool draws stands in page space. */
export function Playground({
  surface,
  icon,
  glyph,
  noCustomCursor,
  withStickyIcon = false,
  noCursorWhileDragging = false,
  style,
  className,
  ...rest
}: PlaygroundProps) {
  const [isDragging, setIsDragging] = useState(false)
  useStream(surface.isDragging$, setIsDragging)
  const cursor = useToolCursor({ icon: isDragging && !withStickyIcon ? undefined : icon, glyph, noCustomCursor })
  return (
    <Graphics.Overlay>
      <Graphics.Layer
        data-playground
        tabIndex={-1}
        className={cx('outline-none', className)}
        ref={useStylus()}
        style={{ cursor: isDragging && noCursorWhileDragging ? 'none' : cursor, ...style }}
        onPointerDown={(event) => surface.onPointerDown(event.nativeEvent)}
        {...rest}
      />
    </Graphics.Overlay>
  )
}
